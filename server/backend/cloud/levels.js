// Levels and their revisions. What players publish is visible at once, without a review.
const {MASTER, wrong, isAdmin, isOwner, refuse} = require('./checks');
const {define, defineDeletion, anybody, account, administrator, ownerOf, ownerOrMaker, perMinute, needTry} = require('./rights');
const {cut, Text, Id, Words, Decimal, Count, Whole, Flag, Bytes, Maybe, List, Table, PageSize} = require('./forms');
const {read, find, findByIds, findOne, byId, needPlace, inTurnOf, wire, upload} = require('./records');
const {spaceOf} = require('../ledger');
const {sql} = require('../sql');
const {grant} = require('./points');
const {Tries, makesPopular, timeInLists} = require('./tries');
const {LINEAGE, latest} = require('./lineage');
const {UNLISTED, letGoOfLevel, deletedLevelsOf, makeWay, isFull, needShare, dropDrafts, countPublished} = require('./kept');

const DAY = 24 * 3600 * 1000, SLOT = 10 * 60 * 1000;  // ms. Games know when a revision was made by its day and the slot in it
const MOST_PLAYS_TO_DELETE = 99;
// The status of a template; a level that is this similar to its template counts as a copy, which the game tells its maker.
const TEMPLATE = {SUBMITTED: 2, FEATURED: 3}, A_COPY = 0.95;
const MOST_MODES = 50, MOST_LEVELS = 1000;  // game modes of a level; levels of a player
const LARGEST_LEVEL = 48 << 20, LARGEST_PICTURE = 8 << 20;

const manages = (request, level) => isOwner(request, level) || isAdmin(request);
const maySee = (request, level) => level.get('IsPublished') || manages(request, level);
// Only the owner and administrators see a level's draft. Others see the name, description and pictures of the published
// revision.
const present = (request, level) => manages(request, level) ? wire(level, {without: ['Draft'], ...level.get('Draft')})
  : wire(level, {without: ['Draft', 'Thumbnail', 'Screenshot']});

// The same for a level that comes from read().
const presentRead = (request, {Thumbnail, Screenshot, Draft, ...level}) =>
  isAdmin(request) || (request.user && level.Owner?.objectId === request.user.id) ? {...level, Thumbnail, Screenshot, ...Draft} : level;

async function visibleLevel(request, key = 'level') {
  const level = await byId('PublishedLevel', request.params[key]);
  if (!maySee(request, level)) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return level;
}

// Written in SQL, since a play must not change the level's `updatedAt`.
const countPlay = async (id, request) => makesPopular(id, request) && sql(`
  WITH played AS (UPDATE "PublishedLevel" SET "HighestPlayCount" = "HighestPlayCount" + 1 WHERE "objectId" = $1 RETURNING "Owner")
  UPDATE "_User" SET "levelPlays" = coalesce("levelPlays", 0) + 1 FROM played WHERE "objectId" = "Owner"`, [id]);

// ---- Saving

const newLevel = (owner, ownId) => new Parse.Object('PublishedLevel', {
  Owner: owner, ownId, AverageRating: 0, RatingCount: 0, HighestPlayCount: 0, Version: 0, IsPublished: false, IsHidden: false, IsFeatured: false,
  IsTemplate: false, TemplateSetting: 0,
});

async function creditsFor(ids) {
  const scripts = (await findByIds('CommunityGameMode', ids, 'Owner')).filter(script => script.get('IsPublished'));
  return scripts.map(script => ({id: script.id, kind: script.get('Kind'), name: script.get('Name'), ownerName: script.get('Owner')?.get('username')}));
}

// The modes that a level can be played in. Players drive the published revision, so saving a draft doesn't change them.
async function describeModes(level, request) {
  const {gameModes, gameModeData, scriptedModeIds, scriptedModeNames, modIds, modNames} = request.params;
  level.set({
    GameModes: gameModes,
    GameModeData: Object.fromEntries(Object.entries(gameModeData).filter(([tag]) => /^\w{1,50}$/.test(tag))),
    ScriptedModeNames: scriptedModeNames,
    ScriptedModeIds: scriptedModeIds,
    ModNames: modNames,
    ModIds: modIds,
    HasCustomMode: scriptedModeIds.length > 0,
    HasMods: modIds.length > 0,
    ScriptCredits: await creditsFor([...scriptedModeIds, ...modIds]),
  });
}

async function describe(level, request) {
  const {name, description, internalUse, isTemplate, templateSetting, levelEditorVersion, baseLevel, baseLevelCredits, similarityToBase, isPublished} = request.params;
  const mayFeature = isAdmin(request) || level.get('TemplateSetting') === TEMPLATE.FEATURED;
  if (isPublished || !level.get('IsPublished')) await describeModes(level, request);
  const words = {
    Name: cut(name, 100),
    Description: description,
    INTERNAL_USE: isAdmin(request) ? internalUse : ['TEST'],  // "TEMPLATE" would list it among the game's own templates
    IsTemplate: isTemplate,
    TemplateSetting: Math.min(templateSetting, mayFeature ? TEMPLATE.FEATURED : TEMPLATE.SUBMITTED),
    MaxLevelEditor: levelEditorVersion,
    BaseLevelCredits: baseLevelCredits,
  };
  level.set(isPublished || !level.get('IsPublished') ? {...words, Draft: {}} : {Draft: words});
  if (isPublished) level.set('IsCopy', similarityToBase >= A_COPY);
  if (baseLevel) level.set('BaseLevel', Parse.Object.extend('PublishedLevel').createWithoutData(baseLevel));
}

async function takePictures(level, request) {
  for (const picture of ['Thumbnail', 'Screenshot']) {
    const file = await upload(request, `${picture.toLowerCase()}Bytes`, `${picture}.jpg`) ?? level.get(picture);
    if (!file) continue;
    level.set(picture, file);
    if (request.params.isPublished) level.set(`${picture}Published`, file);
  }
}

// Revisions keep their numbers for ever, because replays were driven on them, and drafts have notes by which players find them.
async function addRevision(level, request, files, bytes) {
  const now = Date.now(), {isPublished, revisionText, levelEditorVersion, state, past} = request.params;
  const revision = await new Parse.Object('Revision').save({
    levelId: level.id, level, author: request.user, day: Math.floor(now / DAY), timeslot: Math.floor(now % DAY / SLOT), isPublished,
    ...files, bytes, binaryExists: true, revisionNumber: level.get('Version'), revisionText, levelEditorVersion, state, past: latest(past),
  }, MASTER);
  if (isPublished) await countPublished(request.user, bytes);
  return revision;
}

// The revision that this request has made already, if its answer was lost and the player has tried again.
async function madeBefore(level, {params: {state, revisionText, isPublished}}) {
  return state && level.id ? findOne('Revision', {levelId: level.id, state, revisionText, isPublished}) : undefined;
}

const newLevels = new Tries('new levels', 40, DAY / 24);

// `ownId` is the id that the player's machine gave to the level. If the answer to its first save was lost, the next save
// finds the level by it. `isOnlyKept`: a copy that a machine keeps in the account. Only its bytes count, for whoever has just
// registered may have dozens.
async function levelMadeBy(request, isOnlyKept = false) {
  const Owner = request.user, {ownId} = request.params;
  const made = ownId && await findOne('PublishedLevel', {Owner, ownId}, 'Owner');
  if (!made && !isOnlyKept) needTry(newLevels, request);
  if (!made) await needPlace('PublishedLevel', {Owner}, MOST_LEVELS);
  return made || newLevel(Owner, ownId);
}

// A level is marked as published only after its revision has been stored.
const saveLevel = (request, known) => inTurnOf('save', request, async () => {
  const level = await known?.fetchWithInclude('Owner', MASTER) ?? await levelMadeBy(request), before = await madeBefore(level, request);
  // Its name, description or picture may be new.
  const isLatest = before?.get('revisionNumber') === level.get('Version');
  if (!before || isLatest) await describe(level, request);
  if (isLatest) await takePictures(level, request), await level.save(null, MASTER);
  if (before) return {level: present(request, level), revision: wire(before)};
  const {levelDataBytes, levelDataBytesBinary, dropsDrafts} = request.params;
  if (!levelDataBytes?.length || !levelDataBytesBinary?.length) wrong('The level has no data.');
  const bytes = spaceOf(levelDataBytes.length) + spaceOf(levelDataBytesBinary.length) + request.params.past.length;
  const inTheWay = await needShare(request, bytes);
  if (inTheWay.length && !dropsDrafts) return dropsDrafts === undefined ? isFull() : {drops: inTheWay.map(({note, level: of}) => ({note, level: of}))};
  const files = {levelFile: await upload(request, 'levelDataBytes', 'levelData.zip', 'level'), binaryFile: await upload(request, 'levelDataBytesBinary', 'levelData.zip', 'level')};
  await takePictures(level, request);
  const outdated = await makeWay(level, request.params);
  await level.save({Version: level.get('Version') + 1}, MASTER);
  const revision = await addRevision(level, request, files, bytes);
  await outdated?.destroy(MASTER);
  await dropDrafts(inTheWay);
  if (revision.get('isPublished')) {
    const isNew = !level.get('PublishedAt');
    await level.save({IsPublished: true, PublishedAt: level.get('PublishedAt') ?? new Date(timeInLists(request))}, MASTER);
    if (isNew) await grant(request.user, 'publishedLevel');
  }
  return {level: present(request, level), revision: wire(revision)};
});

// The ids of scripts in the store. A script that was written inside this level has an empty id.
const SCRIPTS = List(30, Words(40));
const LEVEL = {
  level: Maybe(Id), ownId: Words(40), name: Text(200), description: Words(2000), revisionText: Words(2000), ...LINEAGE, baseLevel: Maybe(Id), baseLevelCredits: Words(100), similarityToBase: Decimal,
  gameModes: List(MOST_MODES, Whole), gameModeData: Table(MOST_MODES, Whole),
  scriptedModeIds: SCRIPTS, scriptedModeNames: List(30, Words(100)), modIds: SCRIPTS, modNames: List(30, Words(100)),
  isPublished: Flag, isTemplate: Flag,
  // Whether old drafts may go if the player's share of the disk is full. Only games that can ask them send it.
  dropsDrafts: Maybe(Flag), templateSetting: Count(TEMPLATE.FEATURED), internalUse: List(30, Words(100)), levelEditorVersion: Whole,
  levelDataBytes: Bytes(LARGEST_LEVEL), levelDataBytesBinary: Bytes(LARGEST_LEVEL), thumbnailBytes: Maybe(Bytes(LARGEST_PICTURE)), screenshotBytes: Maybe(Bytes(LARGEST_PICTURE)),
};
// A level that its maker has deleted on another machine meanwhile becomes a new one.
async function levelToSave(request) {
  const isGone = request.params.level && request.user && (await deletedLevelsOf(request.user)).includes(request.params.level);
  return isGone ? undefined : ownerOrMaker('PublishedLevel', 'level')(request);
}
define('SaveLevel_v6', levelToSave, perMinute(30), LEVEL, saveLevel);

// A copy of the level for a world, so that its maker can't change the ground under it. Undefined: it was never published.
async function copyOf(level) {
  const [latest] = await find('Revision', 'WHERE "levelId" = $1 AND "isPublished" ORDER BY "revisionNumber" DESC, "createdAt" DESC LIMIT 1', [level.id]);
  if (!latest) return undefined;
  const without = (record, ...keys) => Object.fromEntries(Object.entries(record.attributes).filter(([key]) => !['createdAt', 'updatedAt', 'ACL', ...keys].includes(key)));
  const copy = await new Parse.Object('PublishedLevel', {...without(level, 'Owner', 'ownId'), ...UNLISTED, HighestPlayCount: 0}).save(null, MASTER);
  await new Parse.Object('Revision', {...without(latest, 'author'), level: copy, levelId: copy.id}).save(null, MASTER);
  return copy;
}

// ---- Reading

define('GetLevel_v3', anybody, perMinute(300), {level: Id}, async request => present(request, await visibleLevel(request)));

define('GetLevelFromName_v3', anybody, perMinute(300), {name: Text(200)}, async request => {
  const [level] = await find('PublishedLevel', `
    WHERE "Name" = $1 AND ("IsPublished" OR "Owner" = $2 OR $3) AND NOT ("IsHidden" AND "Owner" IS NULL)
    ORDER BY "HighestPlayCount" DESC, "createdAt" DESC LIMIT 1`, [request.params.name, request.user?.id ?? '', isAdmin(request)], 'Owner');
  return level ? present(request, level) : null;
});

// The latest first.
async function revisionsOf(request, publishedOnly, most, skip = 0) {
  const level = await visibleLevel(request), showsDrafts = !publishedOnly && manages(request, level);
  const {revision, levelEditorVersion} = request.params;  // a replay names the revision that it was driven on
  const revisions = await read('Revision', `
    WHERE "levelId" = $1 AND ($2 = '' OR "objectId" = $2) AND ("isPublished" OR $3) AND "isKept" IS NOT TRUE AND "levelEditorVersion" <= $4
    ORDER BY "revisionNumber" DESC, "createdAt" DESC OFFSET ${skip} LIMIT ${most}`, [level.id, revision ?? '', showsDrafts, levelEditorVersion], 'author');
  return revisions.map(({past, ...one}) => one);
}

define('GetRevisions', anybody, perMinute(300), {level: Id, revision: Maybe(Id), publishedOnly: Flag, skip: Whole, limit: PageSize(), levelEditorVersion: Whole}, request =>
  revisionsOf(request, request.params.publishedOnly, request.params.limit, request.params.skip));
define('GetLastPublishedLevelRevision', anybody, perMinute(300), {level: Id, levelEditorVersion: Whole}, async request => (await revisionsOf(request, true, 1))[0] ?? null);

// ---- Managing

const ownerOfLevel = ownerOf('PublishedLevel', 'level');

// A deleted level that others still use stays, without an owner.
async function levelToDelete(request) {
  account(request);
  const level = await findOne('PublishedLevel', {objectId: request.params.level}, 'Owner');
  return level?.get('Owner') && ownerOfLevel(request);
}

defineDeletion('DeleteLevel_v3', levelToDelete, perMinute(60), {level: Id}, async (request, level) => {
  if (level.get('IsPublished') && level.get('HighestPlayCount') > MOST_PLAYS_TO_DELETE && !isAdmin(request)) refuse('This level was played too often to be deleted. Hide it instead.');
  await letGoOfLevel(level);
});

const featuringLevel = request => administrator(request) && ownerOfLevel(request);
function defineSwitch(name, right, field, key, valueOf = isOn => isOn) {
  define(name, right, perMinute(60), {level: Id, [key]: Flag}, async (request, level) => {
    await level.save({[field]: valueOf(request.params[key])}, MASTER);
    return level.get(field);
  });
}
defineSwitch('SetLevelHidden_v3', ownerOfLevel, 'IsHidden', 'isHidden');
defineSwitch('SetFeaturedLevel_v3', featuringLevel, 'IsFeatured', 'isFeatured');
defineSwitch('SetFeaturedTemplate', featuringLevel, 'TemplateSetting', 'isFeaturedTemplate', isOn => isOn ? TEMPLATE.FEATURED : TEMPLATE.SUBMITTED);

module.exports = {LEVEL, LARGEST_LEVEL, LARGEST_PICTURE, MOST_MODES, levelMadeBy, saveLevel, copyOf, manages, present, presentRead, visibleLevel, countPlay};
