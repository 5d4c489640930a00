// Worlds that last: who founded them, how one gets in, and their settings. What stands in them is in world_states.js, who is
// there now in world_sessions.js.
const {randomBytes, scryptSync, timingSafeEqual} = require('node:crypto');
const {MASTER, signedIn, wrong, text, optionalText, whole, isAdmin, isOwner, refuse} = require('./checks');
const {findAll, findOne, byId, inTurn, sortedBy} = require('./records');
const {ban, isBanned} = require('./bans');
const {save} = require('../files');

const DAY = 24 * 3600 * 1000, GRACE = 7 * DAY;  // from closing a world to its end
const MOST_LISTED = 3;  // of one player; older ones leave the list
const LEAST_PLAYERS = 2, MOST_PLAYERS = 16, LONGEST_NAME = 60;

// ---- Who may do what

// Those three build everywhere, others on their own plot.
const WRITERS = ['owner', 'admin', 'trusted'];

function roleIn(request, world) {
  if (isOwner(request, world)) return 'owner';
  if (isAdmin(request)) return 'admin';
  return world.get('trusted')?.includes(request.user?.id) ? 'trusted' : 'visitor';
}
const writes = (request, world) => WRITERS.includes(roleIn(request, world));

async function worldOf(request, key = 'worldId') {
  signedIn(request);
  const world = await byId('BuildWorld', text(request, key, 40));
  if (world.get('destroyAt') <= Date.now()) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'This world is gone.');
  return world;
}

async function managed(request, key = 'objectId') {
  const world = await worldOf(request, key);
  return ['owner', 'admin'].includes(roleIn(request, world)) ? world : refuse('This world belongs to somebody else.');
}

const hashOf = (password, salt) => scryptSync(password, salt, 32);
function passwordFields(password) {
  const salt = randomBytes(16);
  return password ? {passwordSalt: salt.toString('hex'), passwordHash: hashOf(password, salt).toString('hex')} : {passwordSalt: '', passwordHash: ''};
}

// With the password, where there is one. Those who write need none, nor does whoever has given it: not every call sends it again.
const admitted = new Set();  // "<world> <hash> <user>"
async function enter(request, key) {
  const world = await worldOf(request, key);
  if (await isBanned(`world ${world.id}`, request.user)) refuse('You are banned from this world.');
  const hash = world.get('passwordHash');
  const pass = `${world.id} ${hash} ${request.user.id}`;
  if (!hash || writes(request, world) || admitted.has(pass)) return world;
  const given = hashOf(optionalText(request, 'password', 100), Buffer.from(world.get('passwordSalt'), 'hex'));
  if (!timingSafeEqual(given, Buffer.from(hash, 'hex'))) refuse('That password is wrong.');
  admitted.add(pass);
  return world;
}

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

Parse.Cloud.define('buildworld_mine_v2', async request => ({
  worlds: (await ownWorlds(signedIn(request))).map(describe).map(({objectId, name, baseLevelName, destroyAt}) => ({objectId, name, baseLevelName, ...(destroyAt && {destroyAt})})),
}));

// ---- Founding, joining, closing

function nameIn(request) {
  const name = text(request, 'name').trim().slice(0, LONGEST_NAME);
  return name || wrong('A world needs a name.');
}

// One's own world of that name opens again.
Parse.Cloud.define('buildworld_create_v3', request => inTurn(`world ${signedIn(request).id}`, async () => {
  const name = nameIn(request), baseLevelId = optionalText(request, 'baseLevelId', 40), own = await ownWorlds(request.user);
  const level = baseLevelId ? await findOne('PublishedLevel', {objectId: baseLevelId}) : undefined;
  const known = own.find(world => world.get('name') === name && world.get('baseLevelId') === baseLevelId);
  const world = known ?? new Parse.Object('BuildWorld', {
    Owner: request.user, name, baseLevelId, baseLevelName: level?.get('Name') ?? '', revision: 0, presence: [], trusted: [],
  });
  world.unset('destroyAt');
  await world.save({maxPlayers: whole(request, 'maxPlayers', LEAST_PLAYERS, MOST_PLAYERS), listed: true, ...passwordFields(optionalText(request, 'password', 100))}, MASTER);
  const recycled = own.filter(one => one.id !== world.id && one.get('listed')).slice(MOST_LISTED - 1);
  for (const one of recycled) await one.save({listed: false}, MASTER);
  return {...describe(world), reopened: Boolean(known), recycledNames: recycled.map(one => one.get('name'))};
}));

Parse.Cloud.define('buildworld_join_v3', async request => describe(await enter(request, 'objectId')));

Parse.Cloud.define('buildworld_close', async request => {
  await (await managed(request)).save({destroyAt: new Date(Date.now() + GRACE), listed: false}, MASTER);
});
Parse.Cloud.define('buildworld_cancelDestroy', async request => {
  const world = await managed(request);
  world.unset('destroyAt');
  await world.save(null, MASTER);
});

// ---- Settings

Parse.Cloud.define('buildworld_setListed_v2', async request => {
  const world = await managed(request);
  if (typeof request.params.listed === 'boolean') await world.save({listed: request.params.listed}, MASTER);
  return settings(world);
});

Parse.Cloud.define('buildworld_updateSettings_v2', async request => {
  const world = await managed(request), {name, password, maxPlayers} = request.params;
  if (typeof name === 'string' && name) world.set('name', nameIn(request));
  if (typeof password === 'string') world.set(passwordFields(optionalText(request, 'password', 100)));
  if (Number.isFinite(maxPlayers)) world.set('maxPlayers', whole(request, 'maxPlayers', LEAST_PLAYERS, MOST_PLAYERS));
  return settings(await world.save(null, MASTER));
});

Parse.Cloud.define('buildworld_setScreenshot', async request => {
  const world = await worldOf(request, 'objectId');
  if (!writes(request, world)) refuse('This world belongs to somebody else.');
  await world.save({screenshot: await save('world.jpg', Buffer.from(text(request, 'dataBytes', 6 << 20), 'base64'))}, MASTER);
});

// ---- Order

Parse.Cloud.define('buildworld_ban', async request => {
  const world = await worldOf(request);
  if (!writes(request, world)) refuse('This world belongs to somebody else.');
  await ban(`world ${world.id}`, request);
});

Parse.Cloud.define('buildreport_create', async request => {
  const world = await worldOf(request);
  const reported = await new Parse.Query(Parse.User).get(text(request, 'reportedUserObjectId', 40), MASTER);
  await new Parse.Object('BuildReport').save({
    worldId: world.id, reported, reporter: request.user, reason: text(request, 'reason', 500), context: optionalText(request, 'context'), resolved: false,
  }, MASTER);
});

async function reportsFor(request, worldId) {
  if (!isAdmin(request)) await managed(request, 'worldId');
  return findAll('BuildReport', worldId ? {worldId} : {}, 'reported', 'reporter');
}

Parse.Cloud.define('buildreport_list', async request => {
  const reports = await reportsFor(request, optionalText(request, 'worldId', 40));
  return sortedBy(reports.filter(one => request.params.includeResolved === true || !one.get('resolved')), one => one.createdAt).slice(0, 200).map(one => ({
    reportId: one.id, worldId: one.get('worldId'), reportedUserObjectId: one.get('reported')?.id ?? '', reportedUsername: one.get('reported')?.get('username') ?? '',
    reporterUsername: one.get('reporter')?.get('username') ?? '', reason: one.get('reason'), context: one.get('context'), resolved: one.get('resolved'),
  }));
});

Parse.Cloud.define('buildreport_resolve', async request => {
  const report = await byId('BuildReport', text(request, 'reportId', 40));
  const world = await findOne('BuildWorld', {objectId: report.get('worldId')}, 'Owner');
  if (!isAdmin(request) && !(world && isOwner(request, world))) refuse('This world belongs to somebody else.');
  await report.save({resolved: true}, MASTER);
});

module.exports = {roleIn, writes, worldOf, managed, enter, lives, describe, settings};
