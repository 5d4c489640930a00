// Trucks that wear a picture of their player's. pictures.js has such pictures made.
const {MASTER, signedIn, text, optionalText, whole, refuse} = require('./checks');
const {define, account, administrator, perMinute} = require('./rights');
const {findAll, findByIds, findOne, inTurn, sortedBy} = require('./records');

const MOST_TRUCKS = 200, LARGEST_REWARD = 200_000, PAGE = 50;

// ---- A player's livery trucks. His device deletes those that have no row here.

define('UploadUserLiveryTruck_v2', account, perMinute(60), request => inTurn(`livery ${signedIn(request).id}`, async () => {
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

define('RestoreLiveryTrucks_v2', account, perMinute(60), async request => {
  const all = sortedBy(await findAll('UserLiveryTruck', {user: signedIn(request)}), one => one.createdAt);
  const first = all.findIndex(one => one.id === request.params.afterObjectId) + 1, rows = all.slice(first, first + PAGE);
  return {
    rows: rows.map(one => ({objectId: one.id, ...Object.fromEntries(ROW.map(key => [key, one.get(key)]))})),
    ...(first + PAGE < all.length && {next: rows.at(-1).id}),
  };
});

// ---- Taken down. The operator sets `moderationStatus` of a ZOZizizaEvent to "deleted", and `moderationReason`, with the master key.

Parse.Cloud.afterSave('ZOZizizaEvent', async ({object, original}) => {
  if (object.get('moderationStatus') !== 'deleted' || original?.get('moderationStatus') === 'deleted') return;
  const moderationReason = object.get('moderationReason') ?? '';
  const trucks = await findAll('UserLiveryTruck', {eventObjectId: object.id});
  for (const truck of trucks) await truck.save({moderationStatus: 'deleted', moderationReason}, MASTER);
  const owners = new Map([object, ...trucks].filter(one => one.get('user')).map(one => [one.get('user').id, one]));
  for (const one of owners.values())
    await new Parse.Object('ModerationNotice').save({user: one.get('user'), eventId: object.id, truckName: one.get('truckName') ?? '', moderationReason, acknowledged: false}, MASTER);
});

define('AI_GetUnacknowledgedModerations', account, perMinute(60), async request => ({
  items: (await findAll('ModerationNotice', {user: signedIn(request), acknowledged: false}))
    .map(one => ({noticeId: one.id, ...Object.fromEntries(['eventId', 'truckName', 'moderationReason'].map(key => [key, one.get(key)]))})),
}));
define('AI_AcknowledgeModeration', account, perMinute(60), async request => {
  const {noticeId, eventId} = request.params, all = await findAll('ModerationNotice', {user: signedIn(request), acknowledged: false});
  for (const one of all) if (one.id === noticeId || (!noticeId && one.get('eventId') === eventId)) await one.save({acknowledged: true}, MASTER);
});

// ---- For administrators

const pageOf = (request, all, present) => {
  const first = whole(request, 'skip'), end = first + whole(request, 'limit', 1, 200);
  return {items: all.slice(first, end).map(present), hasMore: end < all.length};
};
const row = event => ({
  eventId: event.id, userId: event.get('user')?.id ?? '', username: event.get('user')?.get('username') ?? '', truckName: event.get('truckName') ?? '',
  prefabName: event.get('prefabName'), thumbUrl: (event.get('iconFile') ?? event.get('resultFileThumb'))?.url() ?? '',
});

define('AdminGetLiveryReward', administrator, perMinute(60), async request =>
  ({rewardBlobBase64: (await findOne('UserLiveryTruck', {objectId: text(request, 'userLiveryTruckId', 40)}))?.get('rewardBlobBase64') ?? ''}));

define('AI_ModerationSearch', administrator, perMinute(60), async request => {
  const status = optionalText(request, 'status') || 'all', userId = optionalText(request, 'userId'), query = optionalText(request, 'query').toLowerCase();
  const all = sortedBy(await findAll('ZOZizizaEvent', {status: 'complete'}, 'user'), one => one.createdAt).filter(one =>
    (['all', 'complete'].includes(status) || (one.get('moderationStatus') ?? '') === status) && (!userId || one.get('user')?.id === userId) &&
    [one.get('truckName'), one.get('userPrompt'), one.get('user')?.get('username')].some(word => (word ?? '').toLowerCase().includes(query)));
  return pageOf(request, all, one => ({...row(one), moderationStatus: one.get('moderationStatus') ?? ''}));
});

// Those that players drive: the most worn first, or any of them.
define('AdminBrowseUsedLiveries', administrator, perMinute(60), async request => {
  const trucks = new Map();
  for (const truck of await findAll('UserLiveryTruck')) trucks.set(truck.get('eventObjectId'), [...trucks.get(truck.get('eventObjectId')) ?? [], truck]);
  const events = (await findByIds('ZOZizizaEvent', [...trucks.keys()], 'user')).filter(one => !(request.params.excludeEdits === true && one.get('parentEvent')));
  const worth = new Map(events.map(one => [one, request.params.sample === true ? Math.random() : trucks.get(one.id).length]));
  return pageOf(request, sortedBy(events, one => worth.get(one)), one => {
    const [truck] = trucks.get(one.id);
    return {...row(one), playCount: trucks.get(one.id).length, userLiveryTruckId: truck.id, hasReward: Boolean(truck.get('rewardBlobBase64'))};
  });
});
