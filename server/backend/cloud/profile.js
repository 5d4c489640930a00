// What belongs to an account beside its name: photos, posters, messages. Its points are in points.js.
const {MASTER, wrong} = require('./checks');
const {define, account, perMinute} = require('./rights');
const {cut, Id, Words, Whole, Bytes, Maybe, List, Table, PageSize} = require('./forms');
const {needPlace, upload} = require('./records');
const files = require('../files');
const {sql} = require('../sql');

const MOST_POSTERS = 50, MOST_PHOTOS = 1000;

define('UploadScreenshot', account, perMinute(30), {imageBytes: Bytes(6 << 20)}, async request => {
  await needPlace('FacebookScreenshot', {user: request.user}, MOST_PHOTOS);
  const image = await upload(request, 'imageBytes', 'photo.jpg') ?? wrong('There is no photo.');
  const photo = await new Parse.Object('FacebookScreenshot').save({user: request.user, image}, MASTER);
  return {__type: 'Object', className: 'FacebookScreenshot', objectId: photo.id, image};
});

// ---- Posters in the garage, by slot. The game always sends all of them.

define('SetPosterAssignments', account, perMinute(60), {assignments: Table(200, {eventId: Words(40), url: Words(500), updatedAt: Words(40)})}, async request => {
  const slots = Object.entries(request.params.assignments).slice(0, MOST_POSTERS).filter(([slot]) => /^\w{1,60}$/.test(slot));
  const ours = async url => typeof url === 'string' ? (await files.byAddress(url))?.url() ?? '' : '';  // only pictures of this server, and not from a stranger's
  const posterAssignments = Object.fromEntries(await Promise.all(slots.map(async ([slot, one]) =>
    [slot, {eventId: cut(String(one?.eventId ?? ''), 40), url: await ours(one?.url), updatedAt: cut(String(one?.updatedAt ?? ''), 40)}])));
  await request.user.save({posterAssignments}, MASTER);
});

// ---- Messages. The operator writes them: to one player, or to all.

// A player's messages: those sent to them, and those sent to everybody since they joined.
const MESSAGES = `
  SELECT "objectId" AS id, coalesce(type, CASE WHEN "to" IS NULL THEN 'global' ELSE 'player' END) AS type, coalesce(body, '') AS body, coalesce("from", '') AS "from",
         floor(extract(epoch FROM "createdAt"))::int AS at, data,
         CASE WHEN "to" IS NULL THEN floor(extract(epoch FROM "createdAt")) <= "readUntil" ELSE coalesce(read, false) END AS read
  FROM "Message", (SELECT "createdAt" AS since, coalesce("messagesReadUntil", 0) AS "readUntil" FROM "_User" WHERE "objectId" = $1) player
  WHERE "to" = $1 OR ("to" IS NULL AND "createdAt" > since)`;
const MOST_MESSAGES = 100;
const row = ({data, ...message}) => ({...message, ...(data && {data})});

define('CheckMessages', account, perMinute(60), {}, async request => {
  const unread = `FROM (${MESSAGES}) messages WHERE NOT read`, values = [request.user.id];
  const messages = await sql(`SELECT * ${unread} ORDER BY at DESC LIMIT ${MOST_MESSAGES}`, values);
  const counts = messages.length < MOST_MESSAGES ? messages.map(({type}) => ({type, count: 1})) : await sql(`SELECT type, count(*)::int AS count ${unread} GROUP BY type`, values);
  const count = type => counts.filter(one => one.type === type).reduce((sum, one) => sum + one.count, 0);
  return {messages: messages.map(row), counts: {global: count('global'), player: count('player'), system: count('system')}};
});

define('GetMessages', account, perMinute(60), {type: Words(40), before: Maybe(Whole), limit: PageSize()}, async request => {
  const {type, before} = request.params;
  const messages = await sql(`
    SELECT * FROM (${MESSAGES}) messages WHERE CASE WHEN $2 = '' THEN type <> 'global' ELSE type = $2 END AND at < $3
    ORDER BY at DESC LIMIT $4`, [request.user.id, type, before ?? 2 ** 31 - 1, request.params.limit]);
  return {messages: messages.map(row)};
});

define('MarkRead', account, perMinute(60), {ids: List(100, Id), globalBefore: Whole}, async request => {
  const {id} = request.user, {ids, globalBefore: until} = request.params;
  if (ids.length) await sql('UPDATE "Message" SET read = true WHERE "to" = $1 AND "objectId" = ANY($2)', [id, ids]);
  if (until) await sql('UPDATE "_User" SET "messagesReadUntil" = greatest("messagesReadUntil", $2) WHERE "objectId" = $1', [id, until]);
});
