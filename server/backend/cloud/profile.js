// What an account has beside its name: photos, posters, messages. Its points are in points.js.
const {MASTER, wrong, whole, texts, entries} = require('./checks');
const {define, account, perMinute} = require('./rights');
const {Id, Words, Decimal, Count, Whole, Bytes, Maybe, List, Table} = require('./forms');
const {findAll, needPlace, sortedBy, upload} = require('./records');

const MOST_POSTERS = 50, MOST_PHOTOS = 1000;

define('UploadScreenshot', account, perMinute(30), {imageBytes: Bytes(6 << 20)}, async request => {
  await needPlace('FacebookScreenshot', {user: request.user}, MOST_PHOTOS);
  const image = await upload(request, 'imageBytes', 'photo.jpg') ?? wrong('There is no photo.');
  const photo = await new Parse.Object('FacebookScreenshot').save({user: request.user, image}, MASTER);
  return {__type: 'Object', className: 'FacebookScreenshot', objectId: photo.id, image};
});

// ---- Posters in the garage, by slot. The whole map comes each time.

define('SetPosterAssignments', account, perMinute(60), {assignments: Table(200, {eventId: Words(40), url: Words(500), updatedAt: Words(40)})}, async request => {
  const slots = entries(request, 'assignments').slice(0, MOST_POSTERS).filter(([slot]) => /^\w{1,60}$/.test(slot));
  const ours = url => typeof url === 'string' && url.startsWith(Parse.serverURL) ? url.slice(0, 500) : '';  // not a stranger's
  const posterAssignments = Object.fromEntries(slots.map(([slot, one]) =>
    [slot, {eventId: String(one?.eventId ?? '').slice(0, 40), url: ours(one?.url), updatedAt: String(one?.updatedAt ?? '').slice(0, 40)}]));
  await request.user.save({posterAssignments}, MASTER);
});

// ---- Messages. The operator writes them: to one player, or to all.

const seconds = date => Math.floor(date / 1000);
const isGlobal = message => !message.get('to');
const row = (user, message) => ({
  id: message.id, type: message.get('type') ?? (isGlobal(message) ? 'global' : 'player'), body: message.get('body') ?? '', from: message.get('from') ?? '',
  at: seconds(message.createdAt), read: isRead(user, message), ...(message.get('data') && {data: message.get('data')}),
});
const isRead = (user, message) => isGlobal(message) ? seconds(message.createdAt) <= (user.get('messagesReadUntil') ?? 0) : message.get('read') === true;

async function messagesFor(user) {
  await user.fetch(MASTER);
  const all = await findAll('Message');
  return sortedBy(all.filter(one => isGlobal(one) ? one.createdAt > user.createdAt : one.get('to').id === user.id), one => one.createdAt);
}

define('CheckMessages', account, perMinute(60), {}, async request => {
  const user = request.user, unread = (await messagesFor(user)).map(one => row(user, one)).filter(one => !one.read);
  const count = type => unread.filter(one => one.type === type).length;
  return {messages: unread.slice(0, 100), counts: {global: count('global'), player: count('player'), system: count('system')}};
});

define('GetMessages', account, perMinute(60), {type: Words(40), before: Maybe(Decimal), limit: Count(1, 100)}, async request => {
  const user = request.user, {type, before} = request.params;
  const rows = (await messagesFor(user)).map(one => row(user, one));
  return {messages: rows.filter(one => (type ? one.type === type : one.type !== 'global') && !(one.at >= before)).slice(0, whole(request, 'limit', 1, 100))};
});

define('MarkRead', account, perMinute(60), {ids: List(100, Id), globalBefore: Whole}, async request => {
  const user = request.user, ids = texts(request, 'ids', 100), until = whole(request, 'globalBefore');
  const own = (await messagesFor(user)).filter(one => ids.includes(one.id) && !isGlobal(one));
  for (const message of own) await message.save({read: true}, MASTER);
  if (until > (user.get('messagesReadUntil') ?? 0)) await user.save({messagesReadUntil: until}, MASTER);
});
