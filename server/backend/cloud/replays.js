// Replays that players store on this server, and those that they share by a code, for a month.
const {randomInt} = require('node:crypto');
const {MASTER, signedIn, wrong} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, Decimal, Count, Whole, Flag, Upload, Maybe, List, PageSize} = require('./forms');
const {ours} = require('../address');
const {find, findOne, inTurn} = require('./records');
const {grant} = require('./points');
const {makesPopular, timeInLists} = require('./tries');
const {given} = require('../files');
const {sql} = require('../sql');
const assets = require('../assets');

const DAY = 24 * 3600 * 1000, PUBLIC_FOR = 30 * DAY;
// Of one player. Those with a star may fill the player's share of the disk, which is full long before there are so many.
const MOST_BACKUPS = 50, MOST_PINNED = 1000, MOST_PUBLIC = 100;
const MOST_DELETED = 200;  // ids of deleted replays that are remembered for a player
const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789', CODE_LENGTH = 8;
const TERMS = '1';
const PAGE = 24;
const SORTS = ['highlightScore', 'score', 'bestCombo', 'highestJump', 'biggestDamage', 'views'];  // any other: the latest
const WORDS = ['gameMode', 'levelKind', 'levelKey', 'levelName', 'appVersion', 'publishedLevelId', 'revision'];
const NUMBERS = ['durationSec', 'formatVersion', 'highlightScore', 'score', 'bestCombo', 'highestJump', 'biggestDamage'];

// The name of its file identifies a cut, since no file is ever overwritten.
const cutOf = replay => ({replayUrl: replay.get('replayFile').url(), file: replay.get('replayFile').name()});
const isPublic = replay => replay.get('code') && Date.now() - replay.get('sharedAt') < PUBLIC_FOR;
const shareOf = replay => ({code: replay.get('code'), shareUrl: `${Parse.serverURL.replace(/\/parse$/, '')}/replay/${replay.get('code')}`});

// In SQL, the same as isPublic. $2 is the time of `earliest`.
const IS_PUBLIC = `coalesce(code, '') <> '' AND "sharedAt" > $2`;
const earliest = () => Date.now() - PUBLIC_FOR;

// Whether this replay can't be pinned, or shown to others, since the player has too many such.
async function isFull(user, replayId, {pinned, wantsPublic}) {
  const [others] = await sql(`
    SELECT count(*) FILTER (WHERE pinned)::int AS pinned, count(*) FILTER (WHERE ${IS_PUBLIC})::int AS public
    FROM "Replay" WHERE "user" = $1 AND "objectId" <> $3`, [user.id, earliest(), replayId]);
  return (pinned && others.pinned >= MOST_PINNED) || (wantsPublic && others.public >= MOST_PUBLIC);
}

async function ownReplay(request) {
  const replay = await findOne('Replay', {objectId: request.params.replayId, user: signedIn(request)});
  if (!replay) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return replay;
}

const hasAccepted = async user => (await user.fetch(MASTER)).get('replayTerms') === TERMS;

async function share(request, replay) {
  if (isPublic(replay)) return shareOf(replay);
  const code = Array.from({length: CODE_LENGTH}, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('');
  await replay.save({code, sharedAt: timeInLists(request)}, MASTER);
  await grant(replay.get('user'), 'sharedReplay');
  return shareOf(replay);
}

// The fields of a replay that are stored as the game sends them.
const DESCRIPTION = {
  ...Object.fromEntries(WORDS.map(key => [key, Words(200)])), ...Object.fromEntries(NUMBERS.map(key => [key, Decimal])),
  name: Words(200), by: Words(100), truckNames: List(255, Words(100)), exported: Flag, pinned: Flag, highlights: List(64, {type: Words(40), t: Decimal, score: Decimal}),
};
const REPLAY = {...DESCRIPTION, replayFile: Upload, thumbnail: Maybe(Upload), levelFile: Maybe(Upload), ownId: Words(100), public: Flag};

define('SaveReplay_v1', account, perMinute(120), REPLAY, request => inTurn(`replay ${request.user.id}`, async () => {
  const {user} = request, {public: wantsPublic, pinned, ownId} = request.params;
  if (wantsPublic && !await hasAccepted(user)) return {tosRequired: true};
  const [replayFile, thumbnail, levelFile] = await Promise.all(['replayFile', 'thumbnail', 'levelFile'].map(key => given(request.params[key])));
  if (!replayFile) wrong('The replay must be uploaded first.');
  // The game sends a replay again if it never got an answer. `ownId`, its id in the game, tells that it is stored already.
  const known = ownId && await findOne('Replay', {user, ownId}), replayId = known?.id ?? '';
  if (await isFull(user, replayId, {pinned, wantsPublic})) return {storageFull: true};
  const dropped = await find('Replay', `
    WHERE "user" = $1 AND pinned IS NOT TRUE AND NOT (${IS_PUBLIC}) AND "objectId" <> $3 ORDER BY "createdAt" DESC OFFSET ${MOST_BACKUPS - 1}`, [user.id, earliest(), replayId]);
  await Parse.Object.destroyAll(dropped, MASTER);
  const replay = known || new Parse.Object('Replay', {user, ownId, views: 0});
  const description = Object.fromEntries(Object.keys(DESCRIPTION).map(key => [key, request.params[key]]));
  await replay.save({...description, replayFile, ...(thumbnail && {thumbnail}), ...(levelFile && {levelFile})}, MASTER);
  return {objectId: replay.id, ...(wantsPublic && await share(request, replay)), evictedIds: dropped.map(one => one.id)};
}));

// A replay that can't be pinned because the player has too many still gets its other changes. A game that replaces the
// replay's cut says in `basedOn` which cut it knew, so that it doesn't overwrite one from another machine.
const CHANGES = {replayId: Id, pinned: Maybe(Flag), public: Maybe(Flag), replayFile: Maybe(Upload), basedOn: Maybe(Text(500)), levelFile: Maybe(Upload), name: Maybe(Words(200))};
define('UpdateReplay_v1', ownReplay, perMinute(60), CHANGES, (request, replay) => inTurn(`replay ${request.user.id}`, async () => {
  const {pinned, replayFile, basedOn, levelFile, name, public: wanted} = request.params;
  await replay.fetch(MASTER);
  if (replayFile && basedOn !== undefined && basedOn !== cutOf(replay).file) return {deleted: false, changedSince: true, ...cutOf(replay)};
  if (wanted === true && !await hasAccepted(request.user)) return {deleted: false, tosRequired: true};
  const full = await isFull(request.user, replay.id, {pinned: pinned === true, wantsPublic: wanted === true});
  if (typeof pinned === 'boolean' && !full) replay.set('pinned', pinned);
  if (replayFile) replay.set('replayFile', await given(replayFile) ?? wrong('The replay must be uploaded first.'));
  if (levelFile) replay.set('levelFile', await given(levelFile));
  if (name !== undefined) replay.set('name', name);
  if (wanted === false) replay.set('code', '');
  await replay.save(null, MASTER);
  return {deleted: false, ...(full ? {storageFull: true} : wanted === true && await share(request, replay))};
}));

const deletedBy = async user => (await user.fetch(MASTER)).get('deletedReplays') ?? [];
define('DeleteReplay_v1', ownReplay, perMinute(60), {replayId: Id}, ({user}, replay) => inTurn(`replay ${user.id}`, async () => {
  await user.save({deletedReplays: [...await deletedBy(user), replay.id].slice(-MOST_DELETED)}, MASTER);
  await replay.destroy(MASTER);
}));
define('SetReplayExported_v1', ownReplay, perMinute(60), {replayId: Id}, async (request, replay) => { await replay.save({exported: true}, MASTER); });
define('RecordTosAcceptance_v1', account, perMinute(60), {version: Text(10)}, async request => { await request.user.save({replayTerms: request.params.version}, MASTER); });

const common = replay => ({
  objectId: replay.id, replayUrl: replay.get('replayFile').url(), thumbnailUrl: replay.get('thumbnail')?.url() ?? null, views: replay.get('views'),
});

// Undefined if no replay is shared under this code any more.
async function byCode(code) {
  const replay = await findOne('Replay', {code: code.toUpperCase()}, 'user');
  return replay && isPublic(replay) ? replay : undefined;
}

define('GetReplayByCode_v1', anybody, perMinute(60), {code: Text(20)}, async request => {
  const replay = await byCode(request.params.code);
  if (!replay) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return {...common(replay), ownerName: replay.get('user')?.get('username') ?? null};
});

// The pinned ones first, since older games ask only for the first 50. When a game has sent a replay that is neither in
// `replays` nor in `deleted`, this server was reset to an older state, and the game sends it again. So `deleted` also names
// those on other pages.
define('GetMyReplays_v1', account, perMinute(60), {skip: Whole, limit: PageSize()}, async request => {
  const {user, params: {skip, limit}} = request, page = await find('Replay', 'WHERE "user" = $1 ORDER BY pinned IS TRUE DESC, "createdAt" DESC OFFSET $2 LIMIT $3', [user.id, skip, limit]);
  const others = await sql('SELECT "objectId" AS id FROM "Replay" WHERE "user" = $1 AND "objectId" <> ALL($2)', [user.id, page.map(one => one.id)]);
  return {
    deleted: [...await deletedBy(user), ...others.map(one => one.id)],
    replays: page.map(one => ({...common(one), ...cutOf(one), levelUrl: one.get('levelFile')?.url(), name: one.get('name') ?? '', by: one.get('by') ?? '', pinned: one.get('pinned'), public: Boolean(isPublic(one)), ...(isPublic(one) && shareOf(one))})),
  };
});

define('ExploreReplays_v1', anybody, perMinute(60), {sort: Words(40), days: Count(1, 30), skip: Whole}, async request => {
  const {days, skip} = request.params, sort = SORTS.includes(request.params.sort) ? request.params.sort : 'sharedAt', since = Date.now() - days * DAY;
  const found = await find('Replay', `WHERE "sharedAt" > $1 AND code <> '' ORDER BY "${sort}" DESC NULLS LAST, "createdAt" DESC OFFSET $2 LIMIT ${PAGE + 1}`, [since, skip], 'user');
  return {
    replays: found.slice(0, PAGE).map(one => ({
      ...common(one), ownerName: one.get('user')?.get('username') ?? null, code: one.get('code'), createdAt: one.createdAt.toISOString(),
      ...Object.fromEntries(['levelName', 'durationSec', 'biggestDamage', 'highestJump', 'bestCombo', 'score'].map(key => [key, one.get(key)])),
    })),
    more: found.length > PAGE,
  };
});

// The number only shows roughly what is popular.
define('LogReplayView_v1', anybody, perMinute(60), {replayId: Id}, async request => {
  const replay = await findOne('Replay', {objectId: request.params.replayId});
  if (replay && isPublic(replay) && makesPopular(replay.id, request)) await replay.increment('views').save(null, MASTER);
});

define('GetReplayAssets_v1', anybody, perMinute(60), {}, () => ({assets: assets.list(`${ours()}/assets`)}));

// Stickers from an outside service, which this server doesn't offer.
define('GetGiphyThemes_v1', anybody, perMinute(60), {}, () => ({themes: []}));
define('SearchGiphy_v1', anybody, perMinute(60), {}, () => ({stickers: [], next: 0, more: false}));

module.exports = {byCode};
