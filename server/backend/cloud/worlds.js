// Worlds that last: who founded them, how one gets in, and their settings. What stands in them is in world_states.js, who is
// there now in world_sessions.js.
const {randomBytes, scrypt, timingSafeEqual} = require('node:crypto');
const {promisify} = require('node:util');
const {MASTER, signedIn, wrong, text, optionalText, whole, isAdmin, isOwner, refuse} = require('./checks');
const {define, account, perMinute, perHour} = require('./rights');
const {findAll, findOne, byId, inTurn, sortedBy} = require('./records');
const {ban, isBanned} = require('./bans');
const {Guesses} = require('./tries');
const {save} = require('../files');

const DAY = 24 * 3600 * 1000, GRACE = 7 * DAY;  // from closing a world to its end
const MOST_WORLDS = 50, MOST_LISTED = 3;  // of one player; older ones leave the list
const LEAST_PLAYERS = 2, MOST_PLAYERS = 16, LONGEST_NAME = 60;

// ---- Roles

const MANAGERS = ['owner', 'admin'];
const WRITERS = [...MANAGERS, 'trusted'];  // they build everywhere, others on their own plot

function roleIn(request, world) {
  if (isOwner(request, world)) return 'owner';
  if (isAdmin(request)) return 'admin';
  return world.get('trusted')?.includes(request.user?.id) ? 'trusted' : 'visitor';
}
const manages = (request, world) => MANAGERS.includes(roleIn(request, world));
const writes = (request, world) => WRITERS.includes(roleIn(request, world));

async function worldOf(request, key) {
  signedIn(request);
  const world = await byId('BuildWorld', text(request, key, 40));
  if (world.get('destroyAt') <= Date.now()) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'This world is gone.');
  return world;
}

// ---- Passwords

const hashOf = (password, salt) => promisify(scrypt)(password, salt, 32);
async function passwordFields(password) {
  const salt = randomBytes(16);
  return {passwordSalt: password && salt.toString('hex'), passwordHash: password && (await hashOf(password, salt)).toString('hex'), admitted: []};
}

// Whoever has given it is remembered, since not every call sends it again.
const guesses = new Guesses(300);
async function checkPassword(request, world) {
  const hash = world.get('passwordHash'), {id} = request.user, password = optionalText(request, 'password', 100);
  if (!hash || world.get('admitted')?.includes(id)) return;
  if (!password) refuse('This world has a password.');
  if (guesses.isOver(world.id, id)) refuse('Too many wrong passwords. Try again later.');
  const isRight = async () => timingSafeEqual(await hashOf(password, Buffer.from(world.get('passwordSalt'), 'hex')), Buffer.from(hash, 'hex'));
  if (!await guesses.count(world.id, id, isRight)) refuse('That password is wrong.');
  world.addUnique('admitted', id);
  await world.save(null, MASTER);
}

// ---- Rights: each gives the world that the parameter names

const anyWorld = key => request => worldOf(request, key);

const guestOf = key => async request => {
  const world = await worldOf(request, key);
  if (manages(request, world)) return world;
  if (await isBanned(`world ${world.id}`, request.user)) refuse('You are banned from this world.');
  if (!writes(request, world)) await checkPassword(request, world);
  return world;
};

const guestWho = may => key => async request => {
  const world = await guestOf(key)(request);
  return may(request, world) ? world : refuse('This world belongs to somebody else.');
};
const builderOf = guestWho(writes), managerOf = guestWho(manages);

// ---- What the game sees

const describe = world => ({
  objectId: world.id, sessionKey: `world_${world.id}`, name: world.get('name'), baseLevelId: world.get('baseLevelId'), baseLevelName: world.get('baseLevelName'),
  maxPlayers: world.get('maxPlayers'), revision: world.get('revision'), ownerObjectId: world.get('Owner')?.id ?? '', lockedNetworkVersion: '',
  ...(world.get('destroyAt') && {destroyAt: world.get('destroyAt').toISOString()}),
});
const settings = world => ({
  listed: world.get('listed'), name: world.get('name'), maxPlayers: world.get('maxPlayers'), hasPassword: Boolean(world.get('passwordHash')),
});

const lives = world => !(world.get('destroyAt') <= Date.now());
const ownWorlds = async user => sortedBy((await findAll('BuildWorld', {Owner: user}, 'Owner')).filter(lives), world => world.updatedAt);

define('buildworld_mine_v2', account, perMinute(60), async request => ({
  worlds: (await ownWorlds(request.user)).map(describe).map(({objectId, name, baseLevelName, destroyAt}) => ({objectId, name, baseLevelName, ...(destroyAt && {destroyAt})})),
}));

// ---- Founding, joining, closing

function nameIn(request) {
  const name = text(request, 'name').trim().slice(0, LONGEST_NAME);
  return name || wrong('A world needs a name.');
}

// One's own world of that name opens again.
define('buildworld_create_v3', account, perMinute(30), request => inTurn(`world ${request.user.id}`, async () => {
  const name = nameIn(request), baseLevelId = optionalText(request, 'baseLevelId', 40), own = await ownWorlds(request.user);
  const level = baseLevelId ? await findOne('PublishedLevel', {objectId: baseLevelId}) : undefined;
  const known = own.find(world => world.get('name') === name && world.get('baseLevelId') === baseLevelId);
  if (!known && own.length >= MOST_WORLDS) wrong('You have too many worlds. Close some.');
  const world = known ?? new Parse.Object('BuildWorld', {
    Owner: request.user, name, baseLevelId, baseLevelName: level?.get('Name') ?? '', revision: 0, presence: [], trusted: [],
  });
  world.unset('destroyAt');
  await world.save({maxPlayers: whole(request, 'maxPlayers', LEAST_PLAYERS, MOST_PLAYERS), listed: true, ...await passwordFields(optionalText(request, 'password', 100))}, MASTER);
  const recycled = own.filter(one => one.id !== world.id && one.get('listed')).slice(MOST_LISTED - 1);
  for (const one of recycled) await one.save({listed: false}, MASTER);
  return {...describe(world), reopened: Boolean(known), recycledNames: recycled.map(one => one.get('name'))};
}));

define('buildworld_join_v3', guestOf('objectId'), perMinute(60), (request, world) => describe(world));

define('buildworld_close', managerOf('objectId'), perMinute(60), async (request, world) => {
  await world.save({destroyAt: new Date(Date.now() + GRACE), listed: false}, MASTER);
});
define('buildworld_cancelDestroy', managerOf('objectId'), perMinute(60), async (request, world) => {
  world.unset('destroyAt');
  await world.save(null, MASTER);
});

// ---- Settings

define('buildworld_setListed_v2', managerOf('objectId'), perMinute(60), async (request, world) => {
  if (typeof request.params.listed === 'boolean') await world.save({listed: request.params.listed}, MASTER);
  return settings(world);
});

define('buildworld_updateSettings_v2', managerOf('objectId'), perMinute(60), async (request, world) => {
  const {name, password, maxPlayers} = request.params;
  if (typeof name === 'string' && name) world.set('name', nameIn(request));
  if (typeof password === 'string') world.set(await passwordFields(optionalText(request, 'password', 100)));
  if (Number.isFinite(maxPlayers)) world.set('maxPlayers', whole(request, 'maxPlayers', LEAST_PLAYERS, MOST_PLAYERS));
  return settings(await world.save(null, MASTER));
});

define('buildworld_setScreenshot', builderOf('objectId'), perMinute(30), async (request, world) => {
  await world.save({screenshot: await save('world.jpg', Buffer.from(text(request, 'dataBytes', 6 << 20), 'base64'))}, MASTER);
});

// ---- Order

define('buildworld_ban', builderOf('worldId'), perMinute(60), (request, world) => ban(`world ${world.id}`, request));

define('buildreport_create', guestOf('worldId'), perHour(30), async (request, world) => {
  const reported = await new Parse.Query(Parse.User).get(text(request, 'reportedUserObjectId', 40), MASTER);
  await new Parse.Object('BuildReport').save({
    worldId: world.id, reported, reporter: request.user, reason: text(request, 'reason', 500), context: optionalText(request, 'context'), resolved: false,
  }, MASTER);
});

// Administrators see those of all worlds.
const readerOfReports = request => isAdmin(request) && !request.params.worldId ? undefined : managerOf('worldId')(request);

define('buildreport_list', readerOfReports, perMinute(60), async (request, world) => {
  const reports = await findAll('BuildReport', world ? {worldId: world.id} : {}, 'reported', 'reporter');
  return sortedBy(reports.filter(one => request.params.includeResolved === true || !one.get('resolved')), one => one.createdAt).slice(0, 200).map(one => ({
    reportId: one.id, worldId: one.get('worldId'), reportedUserObjectId: one.get('reported')?.id ?? '', reportedUsername: one.get('reported')?.get('username') ?? '',
    reporterUsername: one.get('reporter')?.get('username') ?? '', reason: one.get('reason'), context: one.get('context'), resolved: one.get('resolved'),
  }));
});

async function managerOfReport(request) {
  const report = await byId('BuildReport', text(request, 'reportId', 40));
  const world = await findOne('BuildWorld', {objectId: report.get('worldId')}, 'Owner');
  return isAdmin(request) || (world && isOwner(request, world)) ? report : refuse('This world belongs to somebody else.');
}
define('buildreport_resolve', managerOfReport, perMinute(60), async (request, report) => { await report.save({resolved: true}, MASTER); });

module.exports = {roleIn, manages, writes, anyWorld, guestOf, builderOf, managerOf, lives, describe, settings};
