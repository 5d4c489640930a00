// Keeps track of each world's running session and the players in it. Nothing of this is stored for good, since the games
// report again within a minute.
const {MASTER} = require('./checks');
const {define, anybody, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Flag, PAGE} = require('./forms');
const {findByIds, firstOf, inTurn} = require('./records');
const {nameSession, isSessionOf} = require('./session_names');
const {ENTRY, VISIT, anyWorld, guestOf, roleIn, manages, writes, needsPassword, isClosed, worldsFor, describe} = require('./worlds');
const {addressOf} = require('../senders');
const {Shared} = require('../shared');
const {sql} = require('../sql');

const READY_WITHIN = 30_000;  // ms in which a new host must open the world. After that, another player may host
// Ms without a report from the host, who reports every 10 s, until the session counts as gone. Players who can't find the
// session tell earlier.
const SILENT_AFTER = 60_000;
const GONE_AFTER = 100_000;   // ms: a player may miss two reports
const SURELY_DEAD = 15_000;   // ms since the last report, after which any player who can't find the session is believed
// Ms without a report from the host, after which another player in the session may take over. One missed report must not be
// enough.
const SUCCEEDED_AFTER = 21_000;
const RETRY = 1500;
const MOST_TRIED = 30;  // sessions
const MOST_LIVELY = 300;  // worlds in one answer

// ---- Hosts

const claims = new Shared('hosts', SILENT_AFTER);  // by world: {host, address, builds, key, region, version, ready, since, heard}

async function claimOf(world) {
  const claim = await claims.get(world.id);
  return claim && Date.now() - claim.heard <= (claim.ready ? SILENT_AFTER : READY_WITHIN) ? claim : undefined;
}
// Each claim gets a new session, since the last one may still be closing.
const newClaim = (request, world, version) => ({
  host: request.user.id, address: addressOf(request), builds: writes(request, world), key: nameSession(world), region: '', version, ready: false, since: Date.now(), heard: Date.now(),
});
// Whether a third player, at another address, is in the visitor's session. Otherwise only the visitor says that it exists.
const isVouchedFor = async (world, {host, address}, asker) => (await inside(world)).some(visit => ![host, asker].includes(visit.userId) && visit.address !== address);

// ms that players wait for a visitor who is opening the world. Without this limit, a visitor who never opens it could block
// it for ever.
const PATIENCE = 10_000, waits = new Shared('waits for visitors', 2 * PATIENCE);  // by world and user: since when
async function hasWaited(request, world) {
  const since = await waits.get(playerIn(request, world));
  if (!since) await waits.set(playerIn(request, world), Date.now());
  return Date.now() - since > PATIENCE;
}

// A visitor's session can't be trusted: the visitor may shut others out, or fill it. One person can also seem to be two, by
// using two addresses. But visitors who really drive there shouldn't lose their session because a stranger says that it is
// shut. So players who can't get in meet in another copy of the world. If they can't enter that one either, they try the
// next, the oldest first, and open a new one after the last.
const apart = new Shared('sessions apart', SILENT_AFTER);  // the claims of these copies, by world and key
// By world and user: the keys of sessions that the player couldn't enter. Forgotten once the player gets in somewhere.
const shut = new Shared('shut out', SILENT_AFTER);
async function shutOutOfAll(request, world, key) {
  if (!key) return [];
  const all = [...new Set([...await shut.get(playerIn(request, world)) ?? [], key])].slice(-MOST_TRIED);
  await shut.set(playerIn(request, world), all);
  return all;
}
// A copy that this player hasn't tried yet. Undefined: there is none.
async function copyFor(request, world, version, tried) {
  const all = (await apart.entries(`${world.id} `)).map(([, claim]) => claim).toSorted((a, b) => a.since - b.since);
  const open = all.filter(one => one.version === version && !tried.includes(one.key)), ready = open.find(one => one.ready);
  return ready ?? (open.length && !await hasWaited(request, world) ? open[0] : undefined);
}
// Each address can have only one copy open. Otherwise somebody could open so many that players never come to the last one.
async function openCopy(request, world, version) {
  const own = newClaim(request, world, version);
  for (const [key, {address}] of await apart.entries(`${world.id} `)) if (address === own.address) await apart.delete(key);
  await apart.set(`${world.id} ${own.key}`, own);
  return own;
}

const answer = (role, {key, region, version}) => ({role, sessionKey: key, region, retryMs: RETRY, liveNetworkVersion: version});

// If two players come at the same moment, only one may host.
const inTurnFor = work => (request, world) => inTurn(`host ${world.id}`, () => work(request, world));

define('buildworld_acquireSession_v2', guestOf('objectId'), perMinute(120), {...ENTRY, networkVersion: Text(64), roomGone: Flag, shutOutOf: Words(80)}, inTurnFor(async (request, world) => {
  const {networkVersion: version, roomGone, shutOutOf} = request.params, tried = await shutOutOfAll(request, world, shutOutOf);
  let claim = await claimOf(world);
  // The host may be the same player on another machine. Then this machine joins, so there is never a second copy of the
  // world.
  const isOwn = claim?.host === request.user.id;
  // Visitors can't save the world, so it does no harm if they drive on in a copy of it.
  const mayEnd = claim && !claim.builds && writes(request, world);
  // Whether the player is believed that the session is gone. The owner always is, and so is anybody if only one visitor
  // claims that the session exists. Otherwise visitors could keep others out by reporting a session that isn't there, or a
  // version that others don't have.
  const isBelieved = async () => isOwn || mayEnd || manages(request, world) || Date.now() - claim.heard > SURELY_DEAD || (!claim.builds && !await isVouchedFor(world, claim));
  // Only the session that this player couldn't find is gone. Another player may have opened a new one since.
  const isGone = roomGone && (!shutOutOf || shutOutOf === claim?.key);
  if (claim?.ready && isGone && await isBelieved()) claim = undefined;
  // A player who may build always gets in, however a visitor has opened the world: if need be, by starting a new session. So
  // does everybody else, unless others are already in the visitor's session.
  const isUnfit = async () => claim.version !== version || tried.includes(claim.key) || (!claim.ready && !isOwn && await hasWaited(request, world));
  if (claim && !claim.builds && await isUnfit()) {
    if (mayEnd || !await isVouchedFor(world, claim, request.user.id)) claim = undefined;
    else if (!(claim = await copyFor(request, world, version, tried))) return answer('host', await openCopy(request, world, version));
  }
  if (claim) return answer(!claim.ready ? 'wait' : claim.version === version ? 'join' : 'version', claim);
  claim = newClaim(request, world, version);
  await claims.set(world.id, claim);
  return answer('host', claim);
}));

// When the host leaves, another player in the session takes over and reports for it. If the server has forgotten the
// session, after a restart or a broken connection, the report restores it. Otherwise the next player would open a second
// one.
define('buildworld_markSessionReady_v2', guestOf('objectId'), perMinute(60), {...ENTRY, networkVersion: Text(64), sessionKey: Words(80), region: Words(32)}, inTurnFor(async (request, world) => {
  const {sessionKey: key, region, networkVersion: version} = request.params, other = key && await apart.get(`${world.id} ${key}`);
  const claim = other || (await claimOf(world) ?? (isSessionOf(world, key) ? {host: request.user.id, key} : undefined));
  if (!claim || (key && key !== claim.key)) return {ok: false};
  if (claim.host !== request.user.id && !((await inside(world)).some(visit => visit.userId === request.user.id) && Date.now() - claim.heard > SUCCEEDED_AFTER)) return {ok: false};
  const news = {...claim, host: request.user.id, address: addressOf(request), builds: writes(request, world), region, version: claim.version ?? version, ready: true, heard: Date.now()};
  await (other ? apart.set(`${world.id} ${key}`, news) : claims.set(world.id, news));
  return {ok: true};
}));

// A host who leaves first saves, which may take half a minute. By then the same player may have opened the next session.
define('buildworld_releaseSession', anyWorld('objectId'), perMinute(60), {objectId: Id, sessionKey: Words(80)}, inTurnFor(async (request, world) => {
  const claim = await claimOf(world), {sessionKey} = request.params;
  if (claim?.host === request.user.id && (!sessionKey || sessionKey === claim.key)) await claims.delete(world.id);
}));

// ---- Players

// By world, user, and place in the session: {fusionId, username, role, hour, address}. Somebody may be there from two machines,
// and both count: the others believe their host only as long as they know that place.
const visits = new Shared('visits', GONE_AFTER);
const playerIn = (request, world) => `${world.id} ${request.user.id}`;
const visitOf = (request, world) => `${playerIn(request, world)} ${request.params.fusionId}`;

const visitsBy = async prefix => (await visits.entries(`${prefix} `)).map(([key, visit]) => ({userId: key.split(' ')[1], key, ...visit}));
const inside = world => visitsBy(world.id);
const isInside = async (world, userId) => (await visitsBy(`${world.id} ${userId}`)).length > 0;

// Counts how often players who may build everywhere were in the world, for each hour of the week from Sunday 0:00 UTC.
async function countPresence(world, last) {
  const now = new Date(), hour = now.getUTCDay() * 24 + now.getUTCHours();
  if (last?.hour === hour) return hour;
  const presence = Array.from({length: 168}, (_, index) => (world.get('presence')[index] ?? 0) + (index === hour ? 1 : 0));
  await world.save({presence}, MASTER).catch(() => {});  // a full disk keeps nobody from building
  return hour;
}

define('buildworld_announce_v2', guestOf('worldId'), perMinute(60), {...VISIT, fusionId: Whole}, async (request, world) => {
  const {user} = request, role = roleIn(request, world), last = (await visitsBy(playerIn(request, world))).at(-1);
  const hour = writes(request, world) ? await countPresence(world, last) : last?.hour;
  if (!last) await sql('UPDATE "BuildPlot" SET visited = true WHERE "worldId" = $1 AND assigned = $2 AND NOT visited', [world.id, user.id]);
  await visits.set(visitOf(request, world), {fusionId: request.params.fusionId, username: user.get('username'), role, hour, address: addressOf(request)});
  return {role, closed: isClosed(world), restores: world.get('restores') ?? 0};
});

define('buildworld_roster_v2', guestOf('worldId'), perMinute(120), VISIT, async (request, world) =>
  (await inside(world)).map(({fusionId, userId, username, role}) => ({fusionId, userId, username, role})));
// Older games don't say which place they leave. If there are two, it is forgotten when nothing more is heard from there.
define('buildworld_leaveRoster', anyWorld('worldId'), perMinute(60), {worldId: Id, fusionId: Whole}, async (request, world) => {
  const own = await visitsBy(playerIn(request, world)), {fusionId} = request.params;
  for (const visit of own) if (fusionId ? visit.fusionId === fusionId : own.length === 1) await visits.delete(visit.key);
});
define('buildworld_trustedSchedule', guestOf('worldId'), perMinute(60), VISIT, (request, world) => ({presence: world.get('presence')}));

// The number of players in each world, by its id.
const playersByWorld = () => visits.countByWords();

// Those of these worlds where the player has a plot. Their game reads all that stands there, so it must be theirs to choose: a
// plot counts once they have been there.
const withPlotOf = async (user, ids) => new Set(!user ? [] : (await sql(
  'SELECT DISTINCT "worldId" AS id FROM "BuildPlot" WHERE "worldId" = ANY($1) AND assigned = $2 AND "deletedAt" IS NULL AND visited IS NOT false', [ids, user.id])).map(one => one.id));

define('buildworld_list_v2', anybody, perMinute(120), PAGE, async request => {
  const players = await playersByWorld(), first = firstOf(request), count = request.params.returnCount;
  const found = await worldsFor(request.user, players, first, count + 1), ids = found.slice(0, count).map(one => one.id);
  const worlds = new Map((await findByIds('BuildWorld', ids, 'Owner')).map(world => [world.id, world])), withPlot = await withPlotOf(request.user, ids);
  return {next_page: found.length > count ? String(first + count) : null, worlds: ids.map(id => worlds.get(id)).filter(Boolean).map(world => ({
    ...describe(world), hasPassword: needsPassword(request, world), ownerName: world.get('Owner')?.get('username') ?? '',
    screenshotUrl: world.get('screenshot')?.url() ?? '', players: isClosed(world) ? 0 : players.get(world.id) ?? 0, listed: world.get('listed'), closed: isClosed(world),
    isBuilder: writes(request, world) || withPlot.has(world.id),
  }))};
});

// The worlds with players inside that this player may see.
async function livelyWorlds(user) {
  const players = await playersByWorld();
  if (!players.size) return {};
  const seen = await worldsFor(user, players, 0, Math.min(players.size, MOST_LIVELY)), regions = new Map((await claims.entries()).map(([id, {region}]) => [id, region]));
  return Object.fromEntries(seen.filter(({id}) => players.has(id)).map(({id}) => [id, {players: players.get(id), region: regions.get(id) ?? ''}]));
}

const playersInWorlds = async () => [...(await playersByWorld()).values()].reduce((sum, one) => sum + one, 0);

// The version of the game in which this player should open the session. Undefined for players who don't host it, since one
// who only waits could otherwise open it first.
async function versionFor(world, session, user) {
  const claim = await apart.get(`${world.id} ${session}`) ?? await claimOf(world);
  return claim?.key === session && claim.host === user.id ? claim.version : undefined;
}

module.exports = {isInside, playersInWorlds, livelyWorlds, versionFor};
