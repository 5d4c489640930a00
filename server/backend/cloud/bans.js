// Who may not enter a player's sessions, or a world.
const {MASTER, signedIn, text, optionalText, whole, isAdmin, refuse} = require('./checks');
const {findAll} = require('./records');

const MINUTE = 60 * 1000, MOST_MINUTES = 366 * 24 * 60;

const runs = ban => !ban.get('until') || ban.get('until') > Date.now();
const living = async scope => (await findAll('Ban', {scope}, 'user', 'by')).filter(runs);

async function ban(scope, request) {
  const userId = text(request, 'userObjectId', 40), minutes = whole(request, 'durationMinutes', 0, MOST_MINUTES);
  const user = await new Parse.Query(Parse.User).get(userId, MASTER);
  await lift(scope, userId);
  await new Parse.Object('Ban').save({
    scope, user, by: signedIn(request), reason: optionalText(request, 'reason', 500),
    ...(minutes && {until: new Date(Date.now() + minutes * MINUTE)}),  // none: for good
  }, MASTER);
}

const lift = async (scope, userId) => Parse.Object.destroyAll((await findAll('Ban', {scope})).filter(one => one.get('user').id === userId), MASTER);
const isBanned = async (scope, user) => (await living(scope)).some(one => one.get('user')?.id === user.id);

// A player bans from his own sessions, an administrator from anybody's.
function sessionsOf(request) {
  const owner = text(request, 'ownerObjectId', 40);
  return owner === signedIn(request).id || isAdmin(request) ? `sessions ${owner}` : refuse('These are not your sessions.');
}

Parse.Cloud.define('mp_ban', request => ban(sessionsOf(request), request));
Parse.Cloud.define('mp_unban', async request => { await lift(sessionsOf(request), text(request, 'userObjectId', 40)); });
Parse.Cloud.define('mp_listBans', async request => (await living(`sessions ${text(request, 'ownerObjectId', 40)}`)).filter(one => one.get('user')).map(one => ({
  userObjectId: one.get('user').id, username: one.get('user').get('username'), reason: one.get('reason'), bannedBy: one.get('by')?.get('username') ?? '',
  expiresInMinutes: one.get('until') ? Math.max(1, Math.ceil((one.get('until') - Date.now()) / MINUTE)) : 0,
})));

module.exports = {ban, isBanned};
