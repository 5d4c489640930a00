// Trucks that wear a picture of their player's. pictures.js has such pictures made.
const {MASTER, signedIn, text, optionalText, whole, isAdmin, refuse} = require('./checks');
const {findAll, findOne, inTurn, sortedBy} = require('./records');

const MOST_TRUCKS = 200, LARGEST_REWARD = 200_000, PAGE = 50;

// ---- A player's livery trucks. His device deletes those that have no row here.

Parse.Cloud.define('UploadUserLiveryTruck_v2', request => inTurn(`livery ${signedIn(request).id}`, async () => {
  const id = optionalText(request, 'userLiveryTruckId', 40), user = request.user;
  const known = id && await findOne('UserLiveryTruck', {objectId: id, user});
  if (!known && (await findAll('UserLiveryTruck', {user})).length >= MOST_TRUCKS) refuse('You have too many livery trucks.');
  const truck = await (known || new Parse.Object('UserLiveryTruck', {user, moderationStatus: '', moderationReason: ''})).save({
    templateOID: whole(request, 'templateOID'), eventObjectId: optionalText(request, 'zoZizizaEventId', 40),
    truckName: optionalText(request, 'truckName', 60), rewardBlobBase64: optionalText(request, 'rewardBlobBase64', LARGEST_REWARD),
  }, MASTER);
  return {objectId: truck.id};
}));

const ROW = ['templateOID', 'eventObjectId', 'truckName', 'rewardBlobBase64', 'moderationStatus', 'moderationReason'];

Parse.Cloud.define('RestoreLiveryTrucks_v2', async request => {
  const all = sortedBy(await findAll('UserLiveryTruck', {user: signedIn(request)}), one => one.createdAt);
  const first = all.findIndex(one => one.id === request.params.afterObjectId) + 1, rows = all.slice(first, first + PAGE);
  return {
    rows: rows.map(one => ({objectId: one.id, ...Object.fromEntries(ROW.map(key => [key, one.get(key)]))})),
    ...(first + PAGE < all.length && {next: rows.at(-1).id}),
  };
});

const forAdmins = (name, work) => Parse.Cloud.define(name, request => isAdmin(request) ? work(request) : refuse('Only an administrator may do that.'));
forAdmins('AdminGetLiveryReward', async request =>
  ({rewardBlobBase64: (await findOne('UserLiveryTruck', {objectId: text(request, 'userLiveryTruckId', 40)}))?.get('rewardBlobBase64') ?? ''}));
for (const name of ['AdminBrowseUsedLiveries', 'AI_ModerationSearch']) forAdmins(name, () => ({items: [], hasMore: false}));

// ---- What nobody makes here. The words in brackets are the game's.

Parse.Cloud.define('ReplayAI_Generate_v1', () => refuse('This server makes no pictures.'));
Parse.Cloud.define('ScriptAI_Start', () => refuse('[UNAVAILABLE]'));
