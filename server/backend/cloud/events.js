// Events of free roam: each player's best in each kind, and who wins most.
const {MASTER, wrong, text, optionalText, whole, refuse} = require('./checks');
const {define, anybody, account, administrator, perMinute} = require('./rights');
const {Id, Words, OneOf, Count, Whole, Flag} = require('./forms');
const {queryOf, findAll, findOne, byId, inTurn, wire, sortedBy} = require('./records');
const {addLiveries} = require('./worn_liveries');

const DAY = 24 * 3600 * 1000, MOST = 100, MOST_SCORE = 100_000_000;
const WIN_PAUSE = 20 * 1000;  // no event is shorter

// As the game has them in freeroam_event_type.cpp. All players get the boards of all kinds, so nobody may invent some.
const KINDS = [
  'BestScore2Min', 'HighestJump2Min', 'LongestJump2Min', 'LongestCombo2Min', 'DestructionDerby', 'SumoRing', 'KingOfTheHill', 'ReachAPoint',
  'CheckpointRace', 'CollectKRB', 'Tag', 'PropHunt', 'TrickScoreFrenzy', 'HotZoneTricks', 'BoostGateRush', 'CaptureTheFlag', 'FireworkShootout',
  'MoneyDropFrenzy', 'FollowTheLeader', 'BombHotPotato', 'MusicalTrucks', 'GhoulTag', 'PinataSmash',
];
const eventType = request => KINDS.find(kind => kind === text(request, 'eventType', 40)) ?? wrong('There is no such event.');

async function player(request) {
  const user = await request.user.fetch(MASTER);
  return user.get('isBannedFromEvents') ? refuse('You are banned from events.') : user;
}

define('PostEventRecord_v2', account, perMinute(60), {eventType: OneOf(KINDS), score: Whole, liveryId: Words(100)}, async request => {
  const user = await player(request), key = {user, EventType: eventType(request)}, score = whole(request, 'score');
  if (score < 1 || score > MOST_SCORE) wrong('No event gives that.');
  await inTurn(`event ${user.id}`, async () => {
    const best = await findOne('EventRecord', key);
    if (best?.get('BestScore') >= score) return;
    await (best ?? new Parse.Object('EventRecord', key)).save({BestScore: score, liveryId: optionalText(request, 'liveryId', 100)}, MASTER);
  });
});

define('PostEventWin_v2', account, perMinute(30), {eventType: OneOf(KINDS), liveryId: Words(100)}, async request => {
  const user = await player(request), EventType = eventType(request);
  await inTurn(`event ${user.id}`, async () => {
    const last = await queryOf('EventWin', {user}).descending('createdAt').first(MASTER);
    if (last && Date.now() - last.createdAt < WIN_PAUSE) return;
    await new Parse.Object('EventWin').save({user, EventType, liveryId: optionalText(request, 'liveryId', 100)}, MASTER);
  });
});

const isShown = record => record.get('user') && !record.get('user').get('isBannedFromEvents');

define('GetEventLeaderboards', anybody, perMinute(60), {limit: Count(1, MOST)}, async request => {
  const most = whole(request, 'limit', 1, MOST), boards = {};
  for (const record of sortedBy((await findAll('EventRecord', {}, 'user')).filter(isShown), one => one.get('BestScore'))) {
    const board = boards[record.get('EventType')] ??= [];
    if (board.length < most)
      board.push(wire(record, {Username: record.get('user').get('username'), userId: record.get('user').id, Rank: board.length + 1}));
  }
  await addLiveries(Object.values(boards).flat());
  return boards;
});

define('GetEventChampions', anybody, perMinute(60), {days: Count(1, 365), limit: Count(1, MOST)}, async request => {
  const since = Date.now() - whole(request, 'days', 1, 365) * DAY, wins = new Map();
  for (const win of (await queryOf('EventWin', {}).greaterThan('createdAt', new Date(since)).include('user').findAll(MASTER)).filter(isShown)) {
    const name = win.get('user').get('username');
    wins.set(name, {count: (wins.get(name)?.count ?? 0) + 1, liveryId: win.get('liveryId') ?? ''});
  }
  const champions = [...wins].sort(([, a], [, b]) => b.count - a.count).slice(0, whole(request, 'limit', 1, MOST));
  return {champions: await addLiveries(champions.map(([Username, {count, liveryId}], index) => ({Username, Wins: count, liveryId, Rank: index + 1})))};
});

define('AdminDeleteEventScore', administrator, perMinute(60), {objectId: Id}, async request => { await (await byId('EventRecord', text(request, 'objectId'))).destroy(MASTER); });
define('AdminSetUserBanned', administrator, perMinute(60), {userId: Id, banned: Flag, reason: Words(200)}, async request => {
  const user = await new Parse.Query(Parse.User).get(text(request, 'userId'), MASTER);
  await user.save({isBannedFromEvents: request.params.banned === true}, MASTER);
  console.log('event-ban', request.user.id, user.id, request.params.banned === true, JSON.stringify(optionalText(request, 'reason', 200)));
});
