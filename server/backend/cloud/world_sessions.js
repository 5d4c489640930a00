// Which session of a world runs, and who is in it. In memory: all of it is told again within a minute.
const {MASTER, text, optionalText, whole} = require('./checks');
const {define, anybody, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Flag, PAGE} = require('./forms');
const {findByIds, page} = require('./records');
const {ENTRY, VISIT, anyWorld, guestOf, roleIn, manages, writes, needsPassword, isClosed, worldsFor, describe} = require('./worlds');

const READY_WITHIN = 30_000;  // ms for whoever may host, or another one may
const SILENT_AFTER = 60_000;  // of a host, who gives a sign of life every 10 s. Players who find the session gone say so earlier
const GONE_AFTER = 100_000;   // two missed announcements of a player
const SURELY_DEAD = 15_000;   // a session that a player cannot find, after the last sign of life
const SUCCEEDED_AFTER = 21_000;  // a host by another player in the same session: one lost sign of life must not be enough
const RETRY = 1500;

// ---- Hosts

const claims = new Map();  // by world: {host, builds, key, region, version, ready, heard}

function claimOf(world) {
  const claim = claims.get(world.id);
  if (claim && Date.now() - claim.heard > (claim.ready ? SILENT_AFTER : READY_WITHIN)) claims.delete(world.id);
  return claims.get(world.id);
}
const hosts = (request, world) => claimOf(world)?.host === request.user.id;

define('buildworld_acquireSession_v2', guestOf('objectId'), perMinute(120), {...ENTRY, networkVersion: Text(64), roomGone: Flag}, async (request, world) => {
  const version = text(request, 'networkVersion', 64);
  let claim = claimOf(world);
  const isOwn = hosts(request, world);  // from another machine, maybe: there is never a second copy of a world
  // The owner is believed at once. Otherwise anybody could keep them out by reporting a session that isn't there.
  const isBelieved = isOwn || manages(request, world) || Date.now() - claim?.heard > SURELY_DEAD;
  if (claim?.ready && request.params.roomGone === true && isBelieved) claims.delete(world.id), claim = undefined;
  // Nor by naming a version that they don't have. Visitors can't save the world, so the copy in which they drive on harms nobody.
  if (claim && !claim.builds && claim.version !== version && manages(request, world)) claims.delete(world.id), claim = undefined;
  const answer = role => ({role, sessionKey: claim.key, region: claim.region, retryMs: RETRY, liveNetworkVersion: claim.version});
  if (claim) return answer(!claim.ready ? 'wait' : claim.version === version ? 'join' : 'version');
  // Another session each time: the one before may still be closing.
  claim = {host: request.user.id, builds: writes(request, world), key: `world_${world.id}_${Date.now().toString(36)}`, region: '', version, ready: false, heard: Date.now()};
  claims.set(world.id, claim);
  return answer('host');
});

// A session that nobody here remembers, after a restart or a bad line, is taken up again: else the next player would open a
// second one.
function takeUp(request, world, key) {
  if (!claimOf(world) && key.startsWith(`world_${world.id}`)) claims.set(world.id, {host: request.user.id, key});
}

// A host who leaves has a successor, who then speaks for the session.
define('buildworld_markSessionReady_v2', guestOf('objectId'), perMinute(60), {...ENTRY, networkVersion: Text(64), sessionKey: Words(80), region: Words(32)}, async (request, world) => {
  const key = optionalText(request, 'sessionKey', 80);
  takeUp(request, world, key);
  const claim = claimOf(world);
  if (!claim || (key && key !== claim.key)) return {ok: false};
  if (claim.host !== request.user.id && !(inside(world).has(request.user.id) && Date.now() - claim.heard > SUCCEEDED_AFTER)) return {ok: false};
  Object.assign(claim, {host: request.user.id, builds: writes(request, world), region: optionalText(request, 'region', 32), version: text(request, 'networkVersion', 64), ready: true, heard: Date.now()});
  return {ok: true};
});

define('buildworld_releaseSession', anyWorld('objectId'), perMinute(60), {objectId: Id}, (request, world) => {
  if (hosts(request, world)) claims.delete(world.id);
});

// ---- Players

const rosters = new Map();  // by world, then by user: {fusionId, username, role, heard, hour}

function inside(world) {
  const roster = rosters.get(world.id) ?? new Map();
  for (const [user, one] of roster) if (Date.now() - one.heard > GONE_AFTER) roster.delete(user);
  if (!roster.size) rosters.delete(world.id);
  return roster;
}

// How often those who build everywhere were there, for each hour of the week from Sunday 0:00 UTC.
async function countPresence(world, last) {
  const now = new Date(), hour = now.getUTCDay() * 24 + now.getUTCHours();
  if (last?.hour === hour) return hour;
  const presence = Array.from({length: 168}, (_, index) => (world.get('presence')[index] ?? 0) + (index === hour ? 1 : 0));
  await world.save({presence}, MASTER);
  return hour;
}

define('buildworld_announce_v2', guestOf('worldId'), perMinute(60), {...VISIT, fusionId: Whole}, async (request, world) => {
  const {user} = request, role = roleIn(request, world), roster = inside(world), last = roster.get(user.id);
  roster.set(user.id, {fusionId: whole(request, 'fusionId'), username: user.get('username'), role, heard: Date.now(), hour: last?.hour});
  rosters.set(world.id, roster);
  if (writes(request, world)) roster.get(user.id).hour = await countPresence(world, last);
  return {role, restores: world.get('restores') ?? 0};
});

define('buildworld_roster_v2', guestOf('worldId'), perMinute(120), VISIT, (request, world) =>
  [...inside(world)].map(([userId, {fusionId, username, role}]) => ({fusionId, userId, username, role})));
define('buildworld_leaveRoster', anyWorld('worldId'), perMinute(60), {worldId: Id}, (request, world) => { inside(world).delete(request.user.id); });
define('buildworld_trustedSchedule', guestOf('worldId'), perMinute(60), VISIT, (request, world) => ({presence: world.get('presence')}));

// Those with players come first.
define('buildworld_list_v2', anybody, perMinute(120), PAGE, async request => {
  const players = new Map((await worldsFor(request.user)).map(id => [id, inside({id}).size]));
  const {worlds: ids, ...answer} = page(request, [...players.keys()].sort((a, b) => players.get(b) - players.get(a)), 'worlds', id => id);
  const worlds = new Map((await findByIds('BuildWorld', ids, 'Owner')).map(world => [world.id, world]));
  return {...answer, worlds: ids.map(id => worlds.get(id)).filter(Boolean).map(world => ({
    ...describe(world), hasPassword: needsPassword(request, world), ownerName: world.get('Owner')?.get('username') ?? '',
    screenshotUrl: world.get('screenshot')?.url() ?? '', players: players.get(world.id), listed: world.get('listed'), closed: isClosed(world),
  }))};
});

const playersInWorlds = () => [...rosters.keys()].reduce((sum, id) => sum + inside({id}).size, 0);

module.exports = {playersInWorlds};
