// What a player has saved last of each level, from any of their machines. It lies in the account even if it has no note and was
// never published, so that a new machine can have it. It is stored as a revision that isn't listed (`isKept`); the next copy that
// has gone on from it takes its place. Published levels look to others as they did.
const {MASTER} = require('./checks');
const {define, defineDeletion, account, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Bytes, Maybe, List, Table} = require('./forms');
const {find, findOne, countOf, inTurn, inTurnOf, wire, upload} = require('./records');
const {LINEAGE, Lineage, latest} = require('./lineage');
const {LARGEST_LEVEL, LARGEST_PICTURE, MOST_MODES, levelMadeBy, present} = require('./levels');
const {letGoOfLevel, deletedLevelsOf, keptOf, makeWay, becomeRevision, isFull, needShare} = require('./kept');
const {spaceOf} = require('../ledger');
const {sql} = require('../sql');

const LATEST_FIRST = '"revisionNumber" DESC, "Revision"."createdAt" DESC';
const latestOf = async level => level.id && (await find('Revision', `WHERE "levelId" = $1 ORDER BY ${LATEST_FIRST} LIMIT 1`, [level.id]))[0];

// Revisions from older versions of the game have no state. The game knows them by their numbers.
const stateOf = ({state, revisionNumber}) => state || `revision ${revisionNumber}`;

// A level may have another id than the machine knows: the server was set up anew, or put back to an older state.
async function ownLevel({user: Owner, params: {level: objectId, ownId}}) {
  return (objectId && await findOne('PublishedLevel', {objectId, Owner}, 'Owner')) || (ownId && await findOne('PublishedLevel', {Owner, ownId}, 'Owner')) || undefined;
}
const OWN = {level: Maybe(Id), ownId: Words(40)};

// Whether one of its revisions has this state, or has gone on from it. Asked in SQL, since there may be thousands of revisions, each
// with a long past.
const HAS_STATE = `SELECT 1 FROM "Revision" WHERE "levelId" = $1 AND (state = $2 OR position(' ' || $2 || ' ' IN ' ' || past || ' ') > 0) LIMIT 1`;
const hasState = async (level, state) => (await sql(HAS_STATE, [level.id, state])).length > 0;

// ---- Keeping

const TOLD = {Name: Words(100), GameModes: List(MOST_MODES, Whole), GameModeData: Table(MOST_MODES, Whole), ScriptedModeNames: List(30, Words(100))};

// A level that isn't published is only listed for its maker, who finds it as it is now.
async function describe(level, {params: {told, levelEditorVersion}}, picture) {
  if (level.get('IsPublished')) return;
  await level.save({...told, HasCustomMode: told.ScriptedModeNames.length > 0, MaxLevelEditor: levelEditorVersion, INTERNAL_USE: ['TEST'], ...(picture && {Screenshot: picture, Thumbnail: picture})}, MASTER);
}

// `isApart`: the account had a copy from which this one hasn't gone on. It is among the revisions now.
define('KeepLevelCopy', account, perMinute(600), {
  ...OWN, ...LINEAGE, state: Text(40), told: TOLD, levelEditorVersion: Whole, data: Bytes(LARGEST_LEVEL), picture: Maybe(Bytes(LARGEST_PICTURE)),
}, request => inTurnOf('save', request, async () => {
  const {state, past, data, told, levelEditorVersion} = request.params, level = await ownLevel(request) ?? await levelMadeBy(request, true);
  const before = await latestOf(level), kept = await keptOf(level);
  if (before && new Lineage(before.attributes).knows(state)) return {level: level.id, isApart: false};  // the account has this copy, or a later one
  const bytes = spaceOf(data.length) + past.length + JSON.stringify(told).length;
  if ((await needShare(request, bytes - (kept?.get('bytes') ?? 0))).length) isFull();  // no draft goes without a question
  const binaryFile = await upload(request, 'data', 'levelData.zip', 'level'), picture = await upload(request, 'picture', 'Screenshot.jpg') ?? kept?.get('picture');
  await describe(level, request, picture);
  const outdated = await makeWay(level, request.params);
  await new Parse.Object('Revision').save({
    levelId: level.id, level, author: request.user, isPublished: false, isKept: true, revisionNumber: level.get('Version') + 1, revisionText: '',
    binaryFile, binaryExists: true, bytes, levelEditorVersion, state, past: latest(past), told, ...(picture && {picture}),
  }, MASTER);
  await outdated?.destroy(MASTER);
  return {level: level.id, isApart: Boolean(before) && !new Lineage(request.params).knows(stateOf(before.attributes))};
}));

// Before a maker goes back to an older revision, what they have saved last becomes a revision, too. True: it is in their list.
define('KeepAsRevision', account, perMinute(60), {...OWN, state: Text(40)}, request => inTurnOf('save', request, async () => {
  const level = await ownLevel(request), kept = level && await keptOf(level);
  if (kept) await becomeRevision(level, kept);
  return Boolean(level) && hasState(level, request.params.state);
}));

// ---- Having them back

const wired = revision => wire(revision, {state: stateOf(revision.attributes)});

// The latest copy of a level, whether or not it is listed. Null: the account has none. `isKnown`: the copy that has `state` is
// still among the revisions, or one of them has gone on from it.
define('GetLevelCopy', account, perMinute(300), {...OWN, state: Maybe(Text(40))}, async request => {
  const level = await ownLevel(request), revision = level && await latestOf(level), {state} = request.params;
  if (!revision) return null;
  const isKnown = Boolean(state) && await hasState(level, state);
  return {level: present(request, level), revision: wired(revision), isKnown};
});

// Tells a machine which levels it lacks, which ones have changed elsewhere, and which ones this server lacks: those that are
// neither in `levels` nor in `deleted`. `isPublished`: others see it, too.
define('ListLevelCopies', account, perMinute(60), {}, async ({user}) => {
  const levels = await sql(`
    SELECT DISTINCT ON ("levelId") "levelId" AS level, "ownId", state, "revisionNumber", "isKept", "IsPublished" FROM "Revision"
    JOIN "PublishedLevel" ON "PublishedLevel"."objectId" = "levelId" WHERE "Owner" = $1 ORDER BY "levelId", ${LATEST_FIRST}`, [user.id]);
  return {levels: levels.map(({level, ownId, isKept, IsPublished: isPublished, ...one}) => ({level, ownId: ownId ?? '', isKept: isKept === true, isPublished, state: stateOf(one)})), deleted: await deletedLevelsOf(user)};
});

// For a level that its maker has deleted from a machine: what was published or has a note stays, and so does what was changed
// elsewhere since.
defineDeletion('DropLevelCopy', account, perMinute(60), {...OWN, ...LINEAGE}, request => inTurn(`save ${request.user.id}`, async () => {
  const level = await ownLevel(request), kept = level && await keptOf(level);
  if (!kept || !new Lineage(request.params).hasGoneOnFrom(new Lineage(kept.attributes))) return;
  if (await countOf('Revision', {levelId: level.id}) > 1) await kept.destroy(MASTER);
  else await letGoOfLevel(level);
}));
