// Players' things are used by others: leagues and replays use levels, trucks and boards use paint. So what a player deletes
// stays as long as others may use it, but without its maker's name, and in no list. This file decides that when players
// delete something, and when they delete their account.
const {createHmac} = require('node:crypto');
const {MASTER, wrong} = require('./checks');
const {findAll, findByIds, findOne, destroyAll} = require('./records');
const {Lineage} = require('./lineage');
const {diskSize} = require('../files');
const {PLAYERS, addressOf} = require('../senders');
const {sql} = require('../sql');

function forget(records, field) {
  for (const record of records) record.unset(field);
  return Parse.Object.saveAll(records, MASTER);
}

// ---- Levels

// A deleted level is hidden, and has no Owner. Its published revisions stay for leagues and replays; its drafts, boards and
// reviews are deleted. The levels on which worlds stand have no owner from the start: see levels.js.
const UNLISTED = {IsHidden: true, IsFeatured: false, IsTemplate: false, TemplateSetting: 0, AverageRating: 0, RatingCount: 0, Draft: {}};

// The ids of levels that a player has deleted, those of the server and of the machines, the latest at the end. A machine that
// still has one asks here, so that it doesn't bring it back.
const MOST_DELETED = 2000;
const deletedLevelsOf = async user => (await user.fetch(MASTER)).get('deletedLevels') ?? [];
async function noteDeleted(level) {
  const owner = level.get('Owner');
  if (owner) await owner.save({deletedLevels: [...await deletedLevelsOf(owner), level.get('ownId'), level.id].filter(Boolean).slice(-MOST_DELETED)}, MASTER);
}

async function letGoOfLevel(level) {
  const levelId = level.id;
  await noteDeleted(level);
  for (const className of ['Rating', 'Leaderboards']) await destroyAll(className, {levelId});
  await destroyAll('Revision', {levelId, isPublished: false});
  if (!level.get('IsPublished')) return level.destroy(MASTER);
  await forget(await findAll('Revision', {levelId}), 'author');
  level.set(UNLISTED);
  return forget([level], 'Owner');
}

// What a machine keeps in the account is no revision that players see. If the next copy has gone on from it, it is given back,
// and can go when that is stored. Otherwise it becomes a revision without a note.
const keptOf = level => level.id && findOne('Revision', {levelId: level.id, isKept: true});
async function makeWay(level, next) {
  const kept = await keptOf(level);
  if (!kept || new Lineage(next).hasGoneOnFrom(new Lineage(kept.attributes))) return kept;
  await becomeRevision(level, kept);
  return undefined;
}
async function becomeRevision(level, kept) {
  await kept.save({isKept: false}, MASTER);
  await level.save({Version: kept.get('revisionNumber')}, MASTER);
}

// Published revisions are never deleted, so they always count towards their maker's share of the disk. When it is full, the
// oldest drafts can make room, but never a level's latest one, and only if their maker agrees. Accounts are free, so all who
// save from one address together have the share of PLAYERS players.
const PART_OF_DISK = 1 / 20, LARGEST_SHARE = 4 * 2 ** 30;  // bytes
const PART_FOR_ADDRESS = 1 / 2;  // share of the disk for all who play at one address together

const USED = `
  SELECT coalesce(sum(bytes) FILTER (WHERE id = $1), 0)::float8 AS own, coalesce(sum(bytes), 0)::float8 AS together
  FROM (SELECT "objectId" AS id, coalesce("publishedBytes", 0)
          + (SELECT coalesce(sum(bytes), 0) FROM "Revision" WHERE author = "_User"."objectId" AND NOT "isPublished") AS bytes
        FROM "_User" WHERE "objectId" = $1 OR "savesFrom" = $2
        UNION ALL SELECT NULL, bytes FROM "LeftLevels" WHERE address = $3) AS makers`;

const OLD_DRAFTS = `
  SELECT draft."objectId" AS id, bytes, "revisionText" AS note, "Name" AS level
  FROM "Revision" draft JOIN "PublishedLevel" ON "PublishedLevel"."objectId" = "levelId"
  WHERE author = $1 AND NOT "isPublished" AND bytes > 0
  AND EXISTS (SELECT 1 FROM "Revision" later WHERE later."levelId" = draft."levelId" AND later."revisionNumber" > draft."revisionNumber")
  ORDER BY draft."createdAt"`;

const isFull = () => wrong('Your levels fill your share of this server\'s disk. You can still save them on your machine.');

// Gives the drafts that would have to go for so many bytes more.
async function needShare(request, bytes) {
  const {user} = request, address = addressOf(request), disk = await diskSize(), share = Math.min(disk * PART_OF_DISK, LARGEST_SHARE);
  const [{own, together}] = await sql(USED, [user.id, address, marked(address)]);
  if (together + bytes > Math.max(share, Math.min(share * PLAYERS, disk * PART_FOR_ADDRESS)))
    wrong('The levels of all who play at your address fill its share of this server\'s disk. You can still save them on your machine.');
  await sql('UPDATE "_User" SET "savesFrom" = $2 WHERE "objectId" = $1 AND "savesFrom" IS DISTINCT FROM $2', [user.id, address]);
  let missing = own + bytes - share;
  if (missing <= 0) return [];
  const inTheWay = (await sql(OLD_DRAFTS, [user.id])).filter(draft => missing > 0 && (missing -= draft.bytes, true));
  return missing > 0 ? isFull() : inTheWay;
}
const dropDrafts = async drafts => Parse.Object.destroyAll(await findByIds('Revision', drafts.map(({id}) => id)), MASTER);

const countPublished = (user, bytes) =>
  sql('UPDATE "_User" SET "publishedBytes" = coalesce("publishedBytes", 0) + $2 WHERE "objectId" = $1', [user.id, bytes]);

// When an account goes, its levels still count for its address, but nobody can read from this who played where.
const marked = address => createHmac('sha256', Parse.masterKey).update(address).digest('hex');
async function countWithoutMaker(user) {
  const {publishedBytes: bytes, savesFrom: address} = user.attributes;
  if (bytes && address) await new Parse.Object('LeftLevels').save({address: marked(address), bytes}, MASTER);
}

// ---- Worlds

async function letGoOfWorld(world) {
  const worldId = world.id, level = world.get('level');
  for (const plot of await findAll('BuildPlot', {worldId})) await destroyAll('BuildPlotState', {plot});
  for (const className of ['BuildPlot', 'BuildCheckpoint', 'BuildReport']) await destroyAll(className, {worldId});
  await destroyAll('Ban', {scope: `world ${worldId}`});
  await world.destroy(MASTER);
  if (level) await destroyAll('Revision', {levelId: level.id}), await level.destroy(MASTER);
}

// ---- Paint

const NAMES_PAINT = {
  UserLiveryTruck: 'eventObjectId', ZOZizizaEvent: 'parentEvent',
  Leaderboards: 'liveryId', LevelGroupLeaderboards: 'liveryId', EventRecord: 'liveryId', EventWin: 'liveryId',
};
async function isPaintNamed({id}) {
  for (const [className, field] of Object.entries(NAMES_PAINT)) if (await findOne(className, {[field]: id})) return true;
  return false;
}

module.exports = {UNLISTED, forget, letGoOfLevel, deletedLevelsOf, keptOf, makeWay, becomeRevision, isFull, needShare, dropDrafts, countPublished, countWithoutMaker, letGoOfWorld, isPaintNamed};
