// Events of free roam: each player's best in each kind, and who wins most.
const {MASTER, wrong, refuse} = require('./checks');
const {define, defineDeletion, anybody, account, administrator, perMinute} = require('./rights');
const {Id, Words, OneOf, Count, Whole, Flag, PageSize} = require('./forms');
const {find, findOne, byId, inTurn, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {sql} = require('../sql');
const KINDS = require('./event_kinds');

const DAY = 24 * 3600 * 1000, MOST = 100, MOST_SCORE = 100_000_000;
const WIN_PAUSE = 20 * 1000;  // ms between two wins, since no event is shorter

async function player(request) {
  const user = await request.user.fetch(MASTER);
  return user.get('isBannedFromEvents') ? refuse('You are banned from events.') : user;
}

define('PostEventRecord_v2', account, perMinute(60), {eventType: OneOf(KINDS), score: Whole, liveryId: Words(100)}, async request => {
  const user = await player(request), key = {user, EventType: request.params.eventType}, score = request.params.score;
  if (score < 1 || score > MOST_SCORE) wrong('No event gives that.');
  await inTurn(`event ${user.id}`, async () => {
    const best = await findOne('EventRecord', key);
    if (best?.get('BestScore') >= score) return;
    await (best ?? new Parse.Object('EventRecord', key)).save({BestScore: score, liveryId: request.params.liveryId}, MASTER);
  });
});

define('PostEventWin_v2', account, perMinute(30), {eventType: OneOf(KINDS), liveryId: Words(100)}, async request => {
  const user = await player(request), EventType = request.params.eventType;
  await inTurn(`event ${user.id}`, async () => {
    const [last] = await find('EventWin', 'WHERE "user" = $1 ORDER BY "createdAt" DESC LIMIT 1', [user.id]);
    if (last && Date.now() - last.createdAt < WIN_PAUSE) return;
    await new Parse.Object('EventWin').save({user, EventType, liveryId: request.params.liveryId}, MASTER);
  });
});

define('GetEventLeaderboards', anybody, perMinute(60), {limit: PageSize(MOST)}, async request => {
  const boards = {}, records = await find('EventRecord', `
    JOIN unnest($1::text[]) kind ON "objectId" IN (
      SELECT best."objectId" FROM "EventRecord" best JOIN "_User" player ON player."objectId" = best."user"
      WHERE best."EventType" = kind AND player."isBannedFromEvents" IS NOT TRUE ORDER BY best."BestScore" DESC, best."updatedAt" LIMIT $2)
    ORDER BY "BestScore" DESC, "updatedAt"`, [KINDS, request.params.limit], 'user');
  for (const record of records) {
    const board = boards[record.get('EventType')] ??= [], user = record.get('user');
    board.push(wire(record, {Username: user.get('username'), userId: user.id, Rank: board.length + 1}));
  }
  await addLiveries(Object.values(boards).flat());
  return boards;
});

define('GetEventChampions', anybody, perMinute(60), {days: Count(1, 365), limit: PageSize(MOST)}, async request => {
  const champions = await sql(`
    SELECT username AS "Username", "Wins", coalesce((SELECT "liveryId" FROM "EventWin" WHERE "user" = winner ORDER BY "createdAt" DESC LIMIT 1), '') AS "liveryId"
    FROM (SELECT "user" AS winner, count(*)::int AS "Wins", max("createdAt") AS last FROM "EventWin" WHERE "createdAt" > $1 GROUP BY 1) wins
    JOIN "_User" player ON player."objectId" = winner AND player."isBannedFromEvents" IS NOT TRUE ORDER BY "Wins" DESC, last LIMIT $2`,
                              [new Date(Date.now() - request.params.days * DAY), request.params.limit]);
  return {champions: await addLiveries(champions.map((one, index) => ({...one, Rank: index + 1})))};
});

defineDeletion('AdminDeleteEventScore', request => administrator(request) && byId('EventRecord', request.params.objectId), perMinute(60), {objectId: Id});
define('AdminSetUserBanned', administrator, perMinute(60), {userId: Id, banned: Flag, reason: Words(200)}, async request => {
  const user = await new Parse.Query(Parse.User).get(request.params.userId, MASTER);
  await user.save({isBannedFromEvents: request.params.banned}, MASTER);
  console.log('event-ban', request.user.id, user.id, request.params.banned, JSON.stringify(request.params.reason));
});
