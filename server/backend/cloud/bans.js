// Who may not enter a player's sessions, or a world.
const {MASTER, signedIn, isAdmin, refuse} = require('./checks');
const {define, perMinute} = require('./rights');
const {Id, Words, Count} = require('./forms');
const {find, findAll, sortedBy} = require('./records');

const MINUTE = 60 * 1000, MOST_MINUTES = 366 * 24 * 60;
const BAN = {userObjectId: Id, reason: Words(500), durationMinutes: Count(MOST_MINUTES)};

// A scope is "sessions USER" or "world WORLD".
const bansIn = scopes => find('Ban', 'WHERE scope = ANY($1)', [scopes], 'user', 'by');
const living = async scopes => (await bansIn(scopes)).filter(ban => ban.get('user') && !(ban.get('until') <= Date.now()));

async function ban(scope, request) {
  const {userObjectId: userId, durationMinutes: minutes, reason} = request.params;
  const user = await new Parse.Query(Parse.User).get(userId, MASTER);
  await lift([scope], userId);
  await new Parse.Object('Ban').save({
    scope, user, by: request.user, reason,
    ...(minutes && {until: new Date(Date.now() + minutes * MINUTE)}),  // without it, the ban has no end
  }, MASTER);
}

const lift = async (scopes, userId) => Parse.Object.destroyAll((await bansIn(scopes)).filter(one => one.get('user')?.id === userId), MASTER);
const isBanned = async (scopes, user) => (await living(scopes)).some(one => one.get('user').id === user.id);

// A player bans from their own sessions, an administrator from anybody's.
function sessionsOwner(request) {
  const owner = request.params.ownerObjectId;
  return owner === signedIn(request).id || isAdmin(request) ? owner : refuse('These are not your sessions.');
}
// The game bans from the world and from all sessions of its owner at once, and has one list for both.
async function placesOf(owner) {
  const worlds = await findAll('BuildWorld', {Owner: Parse.User.createWithoutData(owner)});
  return [`sessions ${owner}`, ...worlds.map(world => `world ${world.id}`)];
}

define('mp_ban', sessionsOwner, perMinute(60), {ownerObjectId: Id, ...BAN}, (request, owner) => ban(`sessions ${owner}`, request));
define('mp_unban', sessionsOwner, perMinute(60), {ownerObjectId: Id, userObjectId: Id}, async (request, owner) => { await lift(await placesOf(owner), request.params.userObjectId); });
define('mp_listBans', sessionsOwner, perMinute(60), {ownerObjectId: Id}, async (request, owner) => {
  const bans = new Map(sortedBy(await living(await placesOf(owner)), one => -(one.get('until') ?? Infinity)).map(one => [one.get('user').id, one]));
  return [...bans.values()].map(one => ({
    userObjectId: one.get('user').id, username: one.get('user').get('username'), reason: one.get('reason'), bannedBy: one.get('by')?.get('username') ?? '',
    expiresInMinutes: one.get('until') ? Math.max(1, Math.ceil((one.get('until') - Date.now()) / MINUTE)) : 0,
  }));
});

module.exports = {BAN, ban, isBanned};
