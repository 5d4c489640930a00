// Worlds that last: founding and joining them, and their settings. What is built in them is in world_states.js, and who is
// there now in world_sessions.js. A world belongs to its owner for good: it has its own copy of a level, and a closed world
// can be opened again.
const {randomBytes, scrypt, timingSafeEqual} = require('node:crypto');
const {promisify} = require('node:util');
const {MASTER, signedIn, wrong, isAdmin, isOwner, refuse} = require('./checks');
const {define, account, administrator, perMinute, perHour} = require('./rights');
const {cut, Text, Id, Words, Count, Flag, Bytes, Maybe} = require('./forms');
const {find, findAll, findOne, byId, inTurn, sortedBy} = require('./records');
const {copyOf} = require('./levels');
const {BAN, ban, isBanned} = require('./bans');
const {Guesses} = require('./tries');
const {letGoOfWorld} = require('./kept');
const {save} = require('../files');
const {keepFor, placeOf: placeOfAddress} = require('../ledger');
const {PLAYERS, addressOf} = require('../senders');
const {sql} = require('../sql');

// Worlds of one player; how many of them other players see: those that were used last.
const MOST_WORLDS = 50, MOST_SHOWN = 3;
const MOST_ADMITTED = 1000;  // players who have given the password once, and needn't again
const LEAST_PLAYERS = 2, MOST_PLAYERS = 16, LONGEST_NAME = 60;
const EMPTY = 'EMPTY';  // the id that stands for empty ground instead of a level

// ---- Roles

const MANAGERS = ['owner', 'admin'];
const WRITERS = [...MANAGERS, 'trusted'];  // these may build everywhere, others only on their own plot

function roleIn(request, world) {
  if (isOwner(request, world)) return 'owner';
  if (isAdmin(request)) return 'admin';
  return world.get('trusted')?.includes(request.user?.id) ? 'trusted' : 'visitor';
}
const manages = (request, world) => MANAGERS.includes(roleIn(request, world));
const writes = (request, world) => WRITERS.includes(roleIn(request, world));

const isClosed = world => Boolean(world.get('closed') ?? world.get('destroyAt'));
function worldOf(request, key) {
  signedIn(request);
  return byId('BuildWorld', request.params[key]);
}

// ---- Passwords

const hashOf = (password, salt) => promisify(scrypt)(password, salt, 32);
async function passwordFields(password) {
  const salt = randomBytes(16);
  return {passwordSalt: password && salt.toString('hex'), passwordHash: password && (await hashOf(password, salt)).toString('hex'), admitted: []};
}

// Players who have given the password once are remembered, since the game doesn't send it with every call. After a change they
// need the new one, but remain `guests`, whom nobody can lock out by guessing.
function setPassword(world, fields) {
  const {guests = [], admitted = []} = world.attributes;
  world.set({...fields, guests: [...new Set([...guests, ...admitted])].slice(-MOST_ADMITTED)});
}
const needsPassword = (request, world) => Boolean(world.get('passwordHash')) && !writes(request, world) && !world.get('admitted')?.includes(request.user?.id);

const guesses = new Guesses('worlds', 300);
async function checkPassword(request, world) {
  if (!needsPassword(request, world)) return;
  const hash = world.get('passwordHash'), {id} = request.user, {password} = request.params;
  if (!password) refuse('This world has a password.');
  const isRight = async () => timingSafeEqual(await hashOf(password, Buffer.from(world.get('passwordSalt'), 'hex')), Buffer.from(hash, 'hex'));
  if (!await guesses.count(world.id, request, {isKnown: world.get('guests')?.includes(id), check: isRight, refuse: () => refuse('Too many wrong passwords. Try again later.')})) refuse('That password is wrong.');
  await world.save({admitted: [...world.get('admitted') ?? [], id].slice(-MOST_ADMITTED)}, MASTER);
}

// ---- Rights: each returns the world that the parameter names

const anyWorld = key => request => worldOf(request, key);

const guestOf = key => async request => {
  const world = await worldOf(request, key);
  if (manages(request, world)) return world;
  if (isClosed(world)) refuse('This world is closed.');
  if (await isBanned([`world ${world.id}`, `sessions ${world.get('Owner')?.id}`], request.user)) refuse('You are banned from this world.');
  await checkPassword(request, world);
  return world;
};

const guestWho = may => key => async request => {
  const world = await guestOf(key)(request);
  if (!may(request, world)) refuse('This world belongs to somebody else.');
  keepFor(world.get('Owner')?.id, world.get('foundedFrom'));  // whoever builds there, what is stored is the owner's
  return world;
};
const builderOf = guestWho(writes), managerOf = guestWho(manages);

// The parameters of functions that may need the world's password.
const ENTRY = {objectId: Id, password: Words(100)}, VISIT = {worldId: Id, password: Words(100)};

// ---- What the game sees

const describe = world => ({
  objectId: world.id, sessionKey: `world_${world.id}`, name: world.get('name'), baseLevelId: world.get('level')?.id ?? '', baseLevelName: world.get('baseLevelName'),
  maxPlayers: world.get('maxPlayers'), revision: world.get('revision'), ownerObjectId: world.get('Owner')?.id ?? '', lockedNetworkVersion: '',
});
const settings = world => ({
  listed: world.get('listed'), name: world.get('name'), maxPlayers: world.get('maxPlayers'), hasPassword: Boolean(world.get('passwordHash')),
});
const orders = world => ({buildingDisabled: world.get('buildingDisabled') === true, noBuildDuringEvents: world.get('noBuildDuringEvents') === true});

const ownWorlds = async user => sortedBy(await findAll('BuildWorld', {Owner: user}, 'Owner'), world => world.updatedAt);

// SQL conditions; `world` is the record. Other players see only the worlds of an owner that were used last. Worlds without
// an owner, whose account was deleted, are all shown. Accounts are free, so of each address only as many owners are shown as
// may share it. Their later worlds are counted up to the number that certainly has so many owners.
const isOpen = world => `NOT coalesce(${world}.closed, ${world}."destroyAt" IS NOT NULL)`, isPublic = world => `${world}.listed AND ${isOpen(world)}`;
const isShown = `${isPublic('world')} AND (
  SELECT count(*) FROM "BuildWorld" later WHERE later."Owner" = world."Owner" AND ${isPublic('later')} AND later."updatedAt" > world."updatedAt") < ${MOST_SHOWN} AND (
  SELECT count(DISTINCT "Owner") FROM (
    SELECT "Owner" FROM "BuildWorld" near WHERE near."foundedFrom" = world."foundedFrom" AND near."Owner" <> world."Owner" AND ${isPublic('near')} AND near."updatedAt" > world."updatedAt"
    ORDER BY near."updatedAt" LIMIT ${MOST_WORLDS * PLAYERS}) there) < ${PLAYERS}`;

// Open worlds that a player finds although they are private, or not among their owner's latest: where they have a plot, or have
// given the password. A plot counts once they have been there, or anybody could fill a stranger's list.
const OF_FRIENDS = `
  SELECT "objectId" AS id FROM "BuildWorld" world WHERE ${isOpen('world')} AND (
    admitted @> to_jsonb($1::text) OR "objectId" = ANY(ARRAY(SELECT "worldId" FROM "BuildPlot" WHERE assigned = $1 AND "deletedAt" IS NULL AND visited IS NOT false)))
  AND NOT EXISTS (SELECT FROM "Ban" WHERE scope IN ('world ' || world."objectId", 'sessions ' || world."Owner") AND "user" = $1 AND coalesce(until > $2, true))`;
const worldsOfFriends = async user => user ? (await sql(OF_FRIENDS, [user.id, new Date()])).map(one => one.id) : [];

// Returns {id} of the worlds that this player may see: those with players inside first, then the player's own, then those
// that were used last. `players`: the number of players by world.
async function worldsFor(user, players, first, count) {
  const ofFriends = await worldsOfFriends(user);
  return sql(`
    SELECT id FROM (
      SELECT "objectId" AS id, coalesce("Owner" = $1, false) AS own, "updatedAt" FROM "BuildWorld" world WHERE "Owner" = $1 OR "objectId" = ANY($4) OR ("objectId" = ANY($2) AND ${isShown})
      UNION ALL (
        SELECT "objectId", false, "updatedAt" FROM "BuildWorld" world WHERE "Owner" IS DISTINCT FROM $1 AND "objectId" <> ALL($2) AND "objectId" <> ALL($4) AND ${isShown}
        ORDER BY "updatedAt" DESC LIMIT ${first + count})) found
    LEFT JOIN unnest($2::text[], $3::int[]) AS inside (world, players) ON world = id
    ORDER BY coalesce(players, 0) DESC, own DESC, "updatedAt" DESC OFFSET ${first} LIMIT ${count}`, [user?.id ?? '', [...players.keys()], [...players.values()], ofFriends]);
}

const shownOf = async user => (await sql(`SELECT "objectId" AS id FROM "BuildWorld" world WHERE "Owner" = $1 AND ${isShown}`, [user.id])).map(one => one.id);

// ---- Founding, joining, closing

const nameIn = ({params: {name}}) => cut(name.trim(), LONGEST_NAME) || wrong('A world needs a name.');

// Worlds get their own copy of a level. Older worlds used their maker's level itself. If that level is gone, the world has
// empty ground.
async function giveLevel(world) {
  const baseLevelId = world.get('baseLevelId'), isFrom = baseLevelId && baseLevelId !== EMPTY && !world.get('level');
  const base = isFrom && await findOne('PublishedLevel', {objectId: baseLevelId}), level = base && await copyOf(base);
  if (level) world.set({level, baseLevelName: base.get('Name')});
  return Boolean(level) || !isFrom;
}

// A full disk keeps no owner out: a world that is open isn't written, and to open a closed one takes no room.
const open = (request, world) => inTurn(`world ${world.id}`, async () => {
  await giveLevel(await world.fetchWithInclude('Owner', MASTER));
  if (world.dirty()) await world.save(null, MASTER);
  if (isOwner(request, world) && isClosed(world)) await sql('UPDATE "BuildWorld" SET closed = false, "updatedAt" = $2 WHERE "objectId" = $1', [world.id, new Date()]);
  return world;
});

// A world in which nobody has built anything yet.
const isUntouched = async world => !world.get('revision') && !await findOne('BuildPlot', {worldId: world.id});

async function makeRoom(own) {
  const founded = own.filter(world => !world.get('isInherited'));  // the others came from friends who have left
  if (founded.length < MOST_WORLDS) return;
  for (const world of founded.toReversed()) if (await isUntouched(world)) return letGoOfWorld(world);
  wrong(`You have ${MOST_WORLDS} worlds. Go on building in one of them.`);
}

const placeOf = request => placeOfAddress(addressOf(request));

// If the player already has a world with this name and level, it is opened again, with its old password and players.
define('buildworld_create_v3', account, perMinute(30), {name: Text(200), baseLevelId: Words(40), maxPlayers: Count(LEAST_PLAYERS, MOST_PLAYERS), password: Words(100)}, request => inTurn(`worlds ${request.user.id}`, async () => {
  const name = nameIn(request), {baseLevelId, maxPlayers, password} = request.params, own = await ownWorlds(request.user);
  const known = own.find(world => world.get('name') === name && world.get('baseLevelId') === baseLevelId);
  if (known) return {...describe(await open(request, known)), reopened: true, recycledNames: []};
  const world = new Parse.Object('BuildWorld', {
    Owner: request.user, name, baseLevelId, baseLevelName: '', revision: 0, presence: [], trusted: [], listed: true, closed: false,
    maxPlayers, foundedFrom: placeOf(request), ...await passwordFields(password),
  });
  await makeRoom(own);
  if (!await giveLevel(world)) wrong('A level has to be published first.');
  const before = await shownOf(request.user);
  await world.save(null, MASTER);
  const after = await shownOf(request.user), left = own.filter(({id}) => before.includes(id) && !after.includes(id));
  return {...describe(world), reopened: false, recycledNames: left.map(one => one.get('name'))};
}));

define('buildworld_join_v3', guestOf('objectId'), perMinute(60), ENTRY, async (request, world) => describe(await open(request, world)));

define('buildworld_close', managerOf('objectId'), perMinute(60), {objectId: Id}, async (request, world) => { await world.save({closed: true}, MASTER); });

// ---- Settings

define('buildworld_setListed_v2', managerOf('objectId'), perMinute(60), {objectId: Id, listed: Maybe(Flag)}, async (request, world) => {
  if ('listed' in request.params) await world.save({listed: request.params.listed}, MASTER);
  return settings(world);
});

define('buildworld_updateSettings_v2', managerOf('objectId'), perMinute(60), {objectId: Id, name: Maybe(Text(200)), password: Maybe(Words(100)), maxPlayers: Maybe(Count(LEAST_PLAYERS, MOST_PLAYERS)), buildingDisabled: Maybe(Flag), noBuildDuringEvents: Maybe(Flag)}, async (request, world) => {
  const {name, password, ...others} = request.params;  // contains only the settings that were sent
  if (name) world.set('name', nameIn(request));
  if (password !== undefined) setPassword(world, await passwordFields(password));
  for (const key of ['maxPlayers', 'buildingDisabled', 'noBuildDuringEvents']) if (key in others) world.set(key, others[key]);
  return settings(await world.save(null, MASTER));
});

define('buildworld_setScreenshot', builderOf('objectId'), perMinute(30), {objectId: Id, dataBytes: Bytes(5 << 20)}, async (request, world) => {
  await world.save({screenshot: await save('world.jpg', request.params.dataBytes)}, MASTER);
});

// ---- Bans and reports

define('buildworld_ban', builderOf('worldId'), perMinute(60), {worldId: Id, ...BAN}, (request, world) => ban(`world ${world.id}`, request));

define('buildreport_create', guestOf('worldId'), perHour(30), {...VISIT, reportedUserObjectId: Id, reason: Text(500), context: Words(2000)}, async (request, world) => {
  const {reportedUserObjectId, reason, context} = request.params, reported = await new Parse.Query(Parse.User).get(reportedUserObjectId, MASTER);
  await new Parse.Object('BuildReport').save({worldId: world.id, reported, reporter: request.user, sentFrom: placeOf(request), reason, context, resolved: false}, MASTER);
});

// Without a world, the reports of all worlds, for administrators. If there are too many, the addresses from which they came take
// turns, so that nobody's report gets lost among those of a crowd. The latest come first.
const MOST_REPORTS = 200;
const readerOfReports = request => request.params.worldId ? managerOf('worldId')(request) : void administrator(request);

define('buildreport_list', readerOfReports, perMinute(60), {worldId: Maybe(Id), includeResolved: Flag}, async (request, world) => {
  const reports = await find('BuildReport', `
    WHERE ${world ? '"worldId"' : `''`} = $1 AND ($2 OR resolved IS NOT TRUE) 
    ORDER BY row_number() OVER (PARTITION BY coalesce("sentFrom", reporter) ORDER BY "createdAt" DESC), "createdAt" DESC LIMIT ${MOST_REPORTS}`,
                             [world?.id ?? '', request.params.includeResolved], 'reported', 'reporter');
  return reports.sort((a, b) => b.createdAt - a.createdAt).map(one => ({
    reportId: one.id, worldId: one.get('worldId'), reportedUserObjectId: one.get('reported')?.id ?? '', reportedUsername: one.get('reported')?.get('username') ?? '',
    reporterUsername: one.get('reporter')?.get('username') ?? '', reason: one.get('reason'), context: one.get('context'), resolved: one.get('resolved'),
  }));
});

async function managerOfReport(request) {
  const report = await byId('BuildReport', request.params.reportId);
  const world = await findOne('BuildWorld', {objectId: report.get('worldId')}, 'Owner');
  return isAdmin(request) || (world && isOwner(request, world)) ? report : refuse('This world belongs to somebody else.');
}
define('buildreport_resolve', managerOfReport, perMinute(60), {reportId: Id}, async (request, report) => { await report.save({resolved: true}, MASTER); });

module.exports = {ENTRY, VISIT, roleIn, manages, writes, anyWorld, guestOf, builderOf, managerOf, needsPassword, isClosed, worldsFor, describe, orders};
