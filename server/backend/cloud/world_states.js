// What stands in a world: the frame, which its host saves, and the plots, which are saved one by one. Every state has a number,
// and the next one replaces it only if it follows: of two who save at the same time, one is told what is there now.
const {MASTER, wrong, text, optionalText, whole, refuse} = require('./checks');
const {findAll, findOne, inTurn, sortedBy} = require('./records');
const {worldOf, managed, enter, writes} = require('./worlds');
const {hosts} = require('./world_sessions');
const files = require('../files');

const HOUR = 3600 * 1000, MOST_CHECKPOINTS = 48;
const MOST_OBJECTS = 200, MOST_ALLOWED = 5000, MOST_PLOTS = 200;
const LARGEST_FRAME = 64 << 20, LARGEST_PLOT = 16 << 20;  // characters of base64

const stored = async (request, name, most) => files.save(name, Buffer.from(text(request, 'dataBytes', most), 'base64'));
const mayBuild = (request, world) => writes(request, world) || hosts(request, world);
const saves = (request, work) => inTurn(`world ${text(request, 'worldId' in request.params ? 'worldId' : 'objectId', 40)}`, work);

// ---- The frame

Parse.Cloud.define('buildworld_loadState_v2', async request => {
  const world = await enter(request, 'objectId');
  return {
    revision: world.get('revision'), stateUrl: world.get('state')?.url() ?? '', ownerObjectId: world.get('Owner')?.id ?? '',
    ...(world.get('plotAssignments') && {plotAssignments: world.get('plotAssignments')}),
  };
});

async function keepCheckpoint(world, kind, label) {
  if (!world.get('state')) return;
  const all = sortedBy(await findAll('BuildCheckpoint', {worldId: world.id}), one => one.createdAt);
  if (kind === 'auto' && Date.now() - all[0]?.createdAt < HOUR) return;
  await new Parse.Object('BuildCheckpoint').save({
    worldId: world.id, label, kind, frameRevision: world.get('revision'), state: world.get('state'), plotCount: (await plotsOf(world)).length,
  }, MASTER);
  await Parse.Object.destroyAll(all.slice(MOST_CHECKPOINTS - 1), MASTER);
}

Parse.Cloud.define('buildworld_saveState_v2', request => saves(request, async () => {
  const world = await worldOf(request, 'objectId'), last = world.get('revision'), {plotAssignments} = request.params;
  if (!mayBuild(request, world)) refuse('Only the host and those who build everywhere save a world.');
  if (whole(request, 'revision') !== last + 1) return {ok: false, revision: last};
  const state = await stored(request, 'world.bin', LARGEST_FRAME);
  await keepCheckpoint(world, 'auto', new Date().toISOString());
  await world.save({state, revision: last + 1, ...(plotAssignments && typeof plotAssignments === 'object' && {plotAssignments})}, MASTER);
  return {ok: true, revision: last + 1};
}));

Parse.Cloud.define('buildworld_history', async request => {
  const world = await managed(request, 'worldId');
  return sortedBy(await findAll('BuildCheckpoint', {worldId: world.id}), one => one.createdAt).map(one => ({
    checkpointId: one.id, label: one.get('label'), kind: one.get('kind'), frameRevision: one.get('frameRevision'), plotCount: one.get('plotCount'),
  }));
});

// The plots keep what stands on them.
Parse.Cloud.define('buildworld_restore_v2', request => saves(request, async () => {
  const world = await managed(request, 'worldId');
  const checkpoint = await findOne('BuildCheckpoint', {objectId: text(request, 'checkpointId', 40), worldId: world.id}) ?? wrong('There is no such state.');
  await keepCheckpoint(world, 'restore', 'pre-restore');
  await world.save({state: checkpoint.get('state'), revision: world.get('revision') + 1}, MASTER);
}));

// ---- Plots

const allPlots = world => findAll('BuildPlot', {worldId: world.id}, 'assigned');
const plotsOf = async world => (await allPlots(world)).filter(plot => !plot.get('deletedAt'));
const notDefined = () => { throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such plot.'); };

async function plotIn(request, world) {
  const plotId = text(request, 'plotId', 60);
  return (await allPlots(world)).find(plot => plot.get('plotId') === plotId);
}

function boundsIn({bounds}) {
  const sides = ['w', 'h', 'd', 'x', 'y', 'z'];
  return bounds && sides.every(side => Number.isFinite(bounds[side])) ? {bounds: Object.fromEntries(sides.map(side => [side, bounds[side]]))} : {};
}

Parse.Cloud.define('buildplot_define_v2', request => saves(request, async () => {
  const world = await worldOf(request), plotId = text(request, 'plotId', 60), {assignedUserObjectId} = request.params;
  if (!mayBuild(request, world)) refuse('Only those who build everywhere mark out plots.');
  const known = await plotIn(request, world);
  if (!known && (await plotsOf(world)).length >= MOST_PLOTS) wrong('This world has no room for more plots.');
  const plot = known ?? new Parse.Object('BuildPlot', {worldId: world.id, plotId, revision: 0, objectCount: 0, maxObjects: MOST_OBJECTS});
  if (assignedUserObjectId === '') plot.unset('assigned');
  else if (assignedUserObjectId) plot.set('assigned', await new Parse.Query(Parse.User).get(text(request, 'assignedUserObjectId', 40), MASTER));
  if (request.params.maxObjects) plot.set('maxObjects', whole(request, 'maxObjects', 1, MOST_ALLOWED));
  plot.unset('deletedAt');
  await plot.save(boundsIn(request.params), MASTER);
}));

Parse.Cloud.define('buildplot_save_v2', request => saves(request, async () => {
  const world = await worldOf(request), plot = await plotIn(request, world), objectCount = whole(request, 'objectCount');
  if (!plot || plot.get('deletedAt')) notDefined();
  if (!mayBuild(request, world) && plot.get('assigned')?.id !== request.user.id) refuse('This plot belongs to somebody else.');
  if (objectCount > plot.get('maxObjects')) return {ok: false, overLimit: true};
  if (whole(request, 'revision') !== plot.get('revision') + 1) return {ok: false, stale: true, revision: plot.get('revision')};
  await plot.save({state: await stored(request, 'plot.bin', LARGEST_PLOT), revision: plot.get('revision') + 1, objectCount}, MASTER);
  return {ok: true, revision: plot.get('revision')};
}));

function defineMark(name, mark) {
  Parse.Cloud.define(name, request => saves(request, async () => {
    const world = await worldOf(request), plot = await plotIn(request, world) ?? notDefined();
    if (!mayBuild(request, world)) refuse('Only those who build everywhere take plots away.');
    mark(plot);
    await plot.save(null, MASTER);
  }));
}
defineMark('buildplot_delete_v2', plot => plot.set('deletedAt', new Date()));
defineMark('buildplot_recover_v2', plot => plot.unset('deletedAt'));

Parse.Cloud.define('buildplot_load_v2', async request => (await plotsOf(await enter(request, 'worldId'))).map(plot => ({
  plotId: plot.get('plotId'), assignedUserObjectId: plot.get('assigned')?.id ?? '', assignedUserName: plot.get('assigned')?.get('username') ?? '',
  bounds: plot.get('bounds') ?? {}, revision: plot.get('revision'), stateUrl: plot.get('state')?.url() ?? '',
})));

// How much each has built. Who added or removed what, nobody tells.
Parse.Cloud.define('buildactivity_list', async request => {
  const since = Date.now() - whole(request, 'sinceHours', 1, 24 * 365) * HOUR, world = await worldOf(request), perUser = new Map();
  for (const plot of (await plotsOf(world)).filter(one => one.get('assigned') && one.updatedAt > since)) {
    const {id} = plot.get('assigned'), one = perUser.get(id) ?? {userObjectId: id, username: plot.get('assigned').get('username'), added: 0, removed: 0};
    perUser.set(id, {...one, added: one.added + plot.get('objectCount')});
  }
  return {perUser: [...perUser.values()]};
});
