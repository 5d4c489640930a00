// Who may not enter a player's sessions, or a world.
const {MASTER, signedIn, text, optionalText, whole, isAdmin, refuse} = require('./checks');
const {define, perMinute} = require('./rights');
const {findAll} = require('./records');

const MINUTE = 60 * 1000, MOST_MINUTES = 366 * 24 * 60;

const runs = ban => !ban.get('until') || ban.get('until') > Date.now();
const living = async scope => (await findAll('Ban', {scope}, 'user', 'by')).filter(runs);

async function ban(scope, request) {
  const userId = text(request, 'userObjectId', 40), minutes = whole(request, 'durationMinutes', 0, MOST_MINUTES);
  const user = await new Parse.Query(Parse.User).get(userId, MASTER);
  await lift(scope, userId);
  await new Parse.Object('Ban').save({
    scope, user, by: request.user, reason: optionalText(request, 'reason', 500),
    ...(minutes && {until: new Date(Date.now() + minutes * MINUTE)}),  // none: for good
  }, MASTER);
}

const lift = async (scope, userId) => Parse.Object.destroyAll((await findAll('Ban', {scope})).filter(one => one.get('user').id === userId), MASTER);
const isBanned = async (scope, user) => (await living(scope)).some(one => one.get('user')?.id === user.id);

// A player bans from their own sessions, an administrator from anybody's.
function sessionsOwner(request) {
  const owner = text(request, 'ownerObjectId', 40);
  return owner === signedIn(request).id || isAdmin(request) ? `sessions ${owner}` : refuse('These are not your sessions.');
}

define('mp_ban', sessionsOwner, perMinute(60), (request, scope) => ban(scope, request));
define('mp_unban', sessionsOwner, perMinute(60), async (request, scope) => { await lift(scope, text(request, 'userObjectId', 40)); });
define('mp_listBans', sessionsOwner, perMinute(60), async (request, scope) => (await living(scope)).filter(one => one.get('user')).map(one => ({
  userObjectId: one.get('user').id, username: one.get('user').get('username'), reason: one.get('reason'), bannedBy: one.get('by')?.get('username') ?? '',
  expiresInMinutes: one.get('until') ? Math.max(1, Math.ceil((one.get('until') - Date.now()) / MINUTE)) : 0,
})));

module.exports = {ban, isBanned};
