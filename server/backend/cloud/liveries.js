// Trucks that wear a picture made for their player. pictures.js has the pictures made.
const {createHash} = require('node:crypto');
const {MASTER, signedIn, refuse} = require('./checks');
const {define, account, administrator, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Flag, Bytes, Maybe, List, PageSize} = require('./forms');
const {find, findAll, findByIds, findOne, countOf, inTurn, holding, upload} = require('./records');
const {need: needShare} = require('../ledger');
const {sql} = require('../sql');
const {contentOf} = require('../reading');

// Trucks of one player; letters in a truck's changes; trucks on a page; letters on a page, unless one truck has more.
const MOST_TRUCKS = 200, LARGEST_REWARD = 1_000_000, PAGE = 50, LONGEST_PAGE = 1_000_000;

// The player's changes to a truck, as text. An empty text counts as missing.
const Reward = (value, name) => value === '' ? '' : Text(LARGEST_REWARD)(value, name);
const TRUCK = {
  userLiveryTruckId: Words(40), ownId: Words(40), templateOID: Whole, sender: Words(40), sending: Whole, isWholeLook: Maybe(Flag),
  zoZizizaEventId: Maybe(Words(40)), truckName: Maybe(Words(60)), rewardBlobBase64: Maybe(Reward), rewardBefore: Maybe(Words(64)), state: Maybe(Bytes(6 << 20)), stateBefore: Maybe(Words(200)),
  pictures: List(20, Words(40)),
};

const digestOf = base64 => createHash('sha256').update(Buffer.from(base64, 'base64')).digest('hex');

// ---- A player's livery trucks, as one of their machines last reported them

// Those of the pictures that are stored at another server, each with the copy that the player has brought from there, if
// any.
async function picturesElsewhere(user, ids) {
  const known = await sql(['ZOZizizaEvent', 'AIGenericEvent'].map(name => `
    SELECT "objectId" AS id, CASE WHEN "user" = $2 AND status = 'complete' THEN "broughtAs" END AS "from" FROM "${name}"
    WHERE "objectId" = ANY($1) OR ("user" = $2 AND "broughtAs" = ANY($1))`).join(' UNION ALL '), [ids, user.id]);
  return Object.fromEntries(ids.filter(id => !known.some(one => one.id === id)).map(id => [id, known.find(({from}) => from === id)?.id ?? '']));
}

// `ownId` comes from the machine. A first call that is sent again, since its answer was lost, finds the truck that it has made
// already, and leaves it: the machine then tells what has changed since. Only what the call names is written: its look, or its
// state (parts and damage). A running game counts its calls: one that it has given up may come after the next, and is too late then.
define('UploadUserLiveryTruck_v2', account, perMinute(300), TRUCK, (request, user) => inTurn(`livery ${user.id}`, async () => {
  const {userLiveryTruckId: objectId, ownId, templateOID, sender, sending} = request.params;
  const known = objectId && await findOne('UserLiveryTruck', {objectId, user}) || ownId && await findOne('UserLiveryTruck', {ownId, user});
  if (known && !objectId) return {objectId: known.id, known: true};
  if (known && sender && known.get('sender') === sender && sending < known.get('sending')) return {objectId: known.id};
  if (!known && await countOf('UserLiveryTruck', {user}) >= MOST_TRUCKS) refuse('You have too many livery trucks.');
  const truck = known || new Parse.Object('UserLiveryTruck', {user, ownId, moderationStatus: '', moderationReason: ''});
  const {zoZizizaEventId, truckName, rewardBlobBase64, isWholeLook = truckName !== undefined} = request.params;  // older games don't say it
  const sets = part => !known || isWholeLook || part !== undefined;
  if (sets(zoZizizaEventId)) truck.set('eventObjectId', zoZizizaEventId ?? '');
  if (sets(truckName)) truck.set('truckName', truckName ?? '');
  // Two machines may each have customised the truck. The second one gets what the first one has sent, and joins both.
  const reward = truck.get('rewardBlobBase64') ?? '', {rewardBefore} = request.params;
  await needShare('others', (rewardBlobBase64?.length ?? 0) - reward.length);
  const hasOtherReward = Boolean(reward && rewardBefore && rewardBlobBase64 !== reward && rewardBefore !== digestOf(reward));
  if (sets(rewardBlobBase64) && !hasOtherReward) truck.set('rewardBlobBase64', rewardBlobBase64 ?? '');
  // Two machines may each have changed a part of the truck's state. If another machine has changed it first, this one is
  // refused, takes over the stored state, and sends both changes.
  const before = truck.get('state'), stateBefore = request.params.stateBefore;  // older games don't say it
  const hasOtherState = Boolean(request.params.state && before && stateBefore !== undefined && stateBefore !== before.name());
  const state = !hasOtherState && await upload(request, 'state', 'truck.bin');
  await truck.save({templateOID, sender, sending, ...(state && {state})}, MASTER);
  const {pictures} = request.params, elsewhere = pictures.length && await picturesElsewhere(user, pictures);
  return {objectId: truck.id, ...(state && {stateCopy: state.name()}), ...(hasOtherState && {hasOtherState}), ...(hasOtherReward && {otherReward: reward}), ...(elsewhere && {elsewhere})};
}));

const ROW = ['ownId', 'templateOID', 'eventObjectId', 'truckName', 'rewardBlobBase64', 'moderationStatus', 'moderationReason'];

// The oldest first, so that a new machine numbers the trucks as the others do. Trucks can be long texts, so a page may end
// early.
define('RestoreLiveryTrucks_v2', account, perMinute(60), {afterObjectId: Maybe(Id)}, async (request, user) => {
  const all = await sql('SELECT "objectId" AS id, length("rewardBlobBase64") AS letters FROM "UserLiveryTruck" WHERE "user" = $1 ORDER BY "createdAt"', [user.id]), ids = all.map(one => one.id);
  const first = ids.indexOf(request.params.afterObjectId) + 1;
  let end = first;
  for (let letters = 0; end < ids.length && end < first + PAGE && letters < LONGEST_PAGE; end++) letters += all[end].letters;
  const rows = await find('UserLiveryTruck', 'WHERE "objectId" = ANY($1) ORDER BY "createdAt"', [ids.slice(first, end)]);
  return {
    rows: rows.map(one => ({objectId: one.id, stateCopy: one.get('state')?.name() ?? '', ...Object.fromEntries(ROW.map(key => [key, one.get(key)]))})),
    ...(end < ids.length && {next: rows.at(-1).id}),
  };
});

async function ownTruck(request) {
  const truck = await findOne('UserLiveryTruck', {objectId: request.params.objectId, user: signedIn(request)});
  if (!truck?.get('state')) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such truck.');
  return truck;
}

define('LoadLiveryTruckState', ownTruck, perMinute(300), {objectId: Id}, async (request, truck) =>
  ({stateCopy: truck.get('state').name(), data: await contentOf(truck.get('state'), request)}));

// ---- Pictures that the operator removes, by setting `moderationStatus` of a ZOZizizaEvent to "deleted", and
// `moderationReason`, with the master key.

Parse.Cloud.afterSave('ZOZizizaEvent', async ({object, original}) => {
  if (object.get('moderationStatus') !== 'deleted' || original?.get('moderationStatus') === 'deleted') return;
  const moderationReason = object.get('moderationReason') ?? '';
  const trucks = await findAll('UserLiveryTruck', {eventObjectId: object.id});
  for (const truck of trucks) await truck.save({moderationStatus: 'deleted', moderationReason}, MASTER);
  const owners = new Map([object, ...trucks].filter(one => one.get('user')).map(one => [one.get('user').id, one]));
  for (const one of owners.values())
    await new Parse.Object('ModerationNotice').save({user: one.get('user'), eventId: object.id, truckName: one.get('truckName') ?? '', moderationReason, acknowledged: false}, MASTER);
});

define('AI_GetUnacknowledgedModerations', account, perMinute(60), {}, async request => ({
  items: (await findAll('ModerationNotice', {user: signedIn(request), acknowledged: false}))
    .map(one => ({noticeId: one.id, ...Object.fromEntries(['eventId', 'truckName', 'moderationReason'].map(key => [key, one.get(key)]))})),
}));
define('AI_AcknowledgeModeration', account, perMinute(60), {noticeId: Maybe(Id), eventId: Maybe(Id)}, async request => {
  const {noticeId, eventId} = request.params, all = await findAll('ModerationNotice', {user: signedIn(request), acknowledged: false});
  for (const one of all) if (one.id === noticeId || (!noticeId && one.get('eventId') === eventId)) await one.save({acknowledged: true}, MASTER);
});

// ---- For administrators

const SLICE = {skip: Whole, limit: PageSize(200)};
// Reads one entry more than is shown, to know whether there is another page.
const partOf = ({params: {skip, limit}}) => `OFFSET ${skip} LIMIT ${limit + 1}`;
const pageOf = ({params: {limit}}, found, present) => ({items: found.slice(0, limit).map(present), hasMore: found.length > limit});
const row = event => ({
  eventId: event.id, userId: event.get('user')?.id ?? '', username: event.get('user')?.get('username') ?? '', truckName: event.get('truckName') ?? '',
  prefabName: event.get('prefabName'), thumbUrl: (event.get('iconFile') ?? event.get('resultFileThumb'))?.url() ?? '',
});

define('AdminGetLiveryReward', administrator, perMinute(60), {userLiveryTruckId: Id}, async request =>
  ({rewardBlobBase64: (await findOne('UserLiveryTruck', {objectId: request.params.userLiveryTruckId}))?.get('rewardBlobBase64') ?? ''}));

define('AI_ModerationSearch', administrator, perMinute(60), {...SLICE, status: Words(40), userId: Words(40), query: Words(200)}, async request => {
  const {status, userId, query} = request.params;
  const events = await find('ZOZizizaEvent', `
    WHERE status = 'complete' AND ($1 IN ('all', 'complete') OR coalesce("moderationStatus", '') = $1) AND ($2 = '' OR "user" = $2) AND
      ($3 = '%%' OR "truckName" ILIKE $3 OR "userPrompt" ILIKE $3 OR "user" IN (SELECT "objectId" FROM "_User" WHERE username ILIKE $3))
    ORDER BY "createdAt" DESC ${partOf(request)}`, [status || 'all', userId, holding(query)], 'user');
  return pageOf(request, events, one => ({...row(one), moderationStatus: one.get('moderationStatus') ?? ''}));
});

// The liveries that players drive: those on the most trucks first, or a random sample.
define('AdminBrowseUsedLiveries', administrator, perMinute(60), {...SLICE, excludeEdits: Flag, sample: Flag}, async request => {
  const {excludeEdits, sample} = request.params;
  const worn = await sql(`
    SELECT event."objectId" AS id, count(*)::int AS "playCount", min(truck."objectId") AS truck
    FROM "UserLiveryTruck" truck JOIN "ZOZizizaEvent" event ON event."objectId" = truck."eventObjectId"
    WHERE ${excludeEdits ? `coalesce("parentEvent", '') = ''` : 'true'}
    GROUP BY event."objectId" ORDER BY ${sample ? 'random()' : '"playCount" DESC, event."createdAt" DESC'} ${partOf(request)}`);
  const events = new Map((await findByIds('ZOZizizaEvent', worn.map(one => one.id), 'user')).map(event => [event.id, event]));
  const trucks = await sql(`SELECT "objectId" AS id FROM "UserLiveryTruck" WHERE "objectId" = ANY($1) AND "rewardBlobBase64" <> ''`, [worn.map(one => one.truck)]);
  const rewarded = new Set(trucks.map(one => one.id));
  return pageOf(request, worn, ({id, playCount, truck}) => ({...row(events.get(id)), playCount, userLiveryTruckId: truck, hasReward: rewarded.has(truck)}));
});
