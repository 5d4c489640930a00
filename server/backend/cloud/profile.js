// What an account has beside its name: points for telling others of the game, its posters, its messages.
const {MASTER, signedIn, wrong, text, whole, texts, refuse} = require('./checks');
const {findAll, inTurn, sortedBy, upload} = require('./records');

const SHARED_POINTS = [1, 2, 3], ONE_TIME_POINTS = 5;
const PAUSE = 30 * 1000;  // between two rewards: the shortest that the game itself waits
const MOST_POSTERS = 50;

// ---- Social points. Nobody can check what a player did elsewhere, but he cannot claim it all day.

const lastClaims = new Map();  // by the user's id
function addPoints(user, points, fields = {}) {
  return inTurn(`points ${user.id}`, async () => {
    await user.fetch(MASTER);
    await user.save({...fields, claimedSocialPoints: (user.get('claimedSocialPoints') ?? 0) + points}, MASTER);
    return user.get('claimedSocialPoints');
  });
}

Parse.Cloud.define('IncreaseClaimedSocialPoints', request => {
  const user = signedIn(request), points = whole(request, 'claimedSocialPointsToAdd');
  if (!SHARED_POINTS.includes(points)) wrong('There is no such reward.');
  if (Date.now() - (lastClaims.get(user.id) ?? 0) < PAUSE) refuse('That was claimed just now.');
  lastClaims.set(user.id, Date.now());
  return addPoints(user, points);
});

function defineOnce(name, field) {
  Parse.Cloud.define(name, async request => {
    const user = signedIn(request);
    return (await user.fetch(MASTER)).get(field) ? -1 : addPoints(user, ONE_TIME_POINTS, {[field]: true});
  });
}
defineOnce('ClaimJoinGroupReward', 'hasClaimedJoinGroupReward');
defineOnce('ClaimRateAppReward', 'hasClaimedRateAppReward');

Parse.Cloud.define('ClaimUnclaimedSocialPoints', async request => {
  const user = await signedIn(request).fetch(MASTER);
  return addPoints(user, user.get('unclaimedSocialPoints') ?? 0, {unclaimedSocialPoints: 0});
});

Parse.Cloud.define('UploadScreenshot', async request => {
  const image = await upload(request, 'imageBytes', 'photo.jpg') ?? wrong('There is no photo.');
  const photo = await new Parse.Object('FacebookScreenshot').save({user: signedIn(request), image}, MASTER);
  return {__type: 'Object', className: 'FacebookScreenshot', objectId: photo.id, image};
});

// ---- Posters in the garage, by slot. The whole map comes each time.

Parse.Cloud.define('SetPosterAssignments', async request => {
  const slots = Object.entries(request.params.assignments ?? {}).slice(0, MOST_POSTERS).filter(([slot]) => /^\w{1,60}$/.test(slot));
  const ours = url => typeof url === 'string' && url.startsWith(Parse.serverURL) ? url.slice(0, 500) : '';  // not a stranger's
  const posterAssignments = Object.fromEntries(slots.map(([slot, one]) =>
    [slot, {eventId: String(one?.eventId ?? '').slice(0, 40), url: ours(one?.url), updatedAt: String(one?.updatedAt ?? '').slice(0, 40)}]));
  await signedIn(request).save({posterAssignments}, MASTER);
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

Parse.Cloud.define('CheckMessages', async request => {
  const user = signedIn(request), unread = (await messagesFor(user)).map(one => row(user, one)).filter(one => !one.read);
  const count = type => unread.filter(one => one.type === type).length;
  return {messages: unread.slice(0, 100), counts: {global: count('global'), player: count('player'), system: count('system')}};
});

Parse.Cloud.define('GetMessages', async request => {
  const user = signedIn(request), {type, before} = request.params;
  const rows = (await messagesFor(user)).map(one => row(user, one));
  return {messages: rows.filter(one => (type ? one.type === type : one.type !== 'global') && !(one.at >= before)).slice(0, whole(request, 'limit', 1, 100))};
});

Parse.Cloud.define('MarkRead', async request => {
  const user = signedIn(request), ids = texts(request, 'ids', 100), until = whole(request, 'globalBefore');
  const own = (await messagesFor(user)).filter(one => ids.includes(one.id) && !isGlobal(one));
  for (const message of own) await message.save({read: true}, MASTER);
  if (until > (user.get('messagesReadUntil') ?? 0)) await user.save({messagesReadUntil: until}, MASTER);
});
