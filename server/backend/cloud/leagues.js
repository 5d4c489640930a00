// Leagues: a list of levels, each with the game mode in which it is played. Whoever knows a private league's id or code may
// play it.
const {randomInt, randomUUID} = require('node:crypto');
const {isDeepStrictEqual} = require('node:util');
const {MASTER, signedIn, isOwner, wrong} = require('./checks');
const {define, anybody, account, administrator, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Flag, Maybe, List} = require('./forms');
const {read, findByIds, findOne, byId, needPlace, owned, inTurn} = require('./records');
const {presentRead} = require('./levels');
const {manages, upToDate, asEdited, leagueByCode, joinedBy, join, askedLeague, eventOf, eventsIn, playable, progressOf, reached} = require('./league_records');
const {newsOf} = require('./league_news');
const {noting} = require('./league_changes');
const {firstSchedule, rotationAt, rescheduled, periodOf} = require('./rotations');
const {Guesses, timeInLists} = require('./tries');
const {EDITION, mayReplace} = require('./lineage');
const files = require('../files');

// Levels in a league; pictures on its card; leagues of one player.
const MOST_LEVELS = 100, MOST_IN_COLLAGE = 4, MOST_LEAGUES = 300;
const EARLIER_ORDERS = 5;
const PERIODS = [0, 1, 7, 14, 30];  // days; 0: the standings stay
const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789', CODE_LENGTH = 4;

// ---- Saving

async function freeCode() {
  for (;;) {
    const inviteCode = Array.from({length: CODE_LENGTH}, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('');
    if (!await findOne('LevelGroup', {inviteCode})) return inviteCode;
  }
}

// A machine gives back a league that this server has lost (`isReturned`), and its owner's levels, but nothing becomes public by
// that. So a private league may wait until they are published again. What nobody gives back is left out.
async function eventsFrom(request, league) {
  const {params} = request, known = new Map((await findByIds('PublishedLevel', params.levelIds, 'Owner')).map(level => [level.id, level]));
  if (params.gameModes.length !== params.levelIds.length) wrong('Every level of a league needs a game mode.');
  const isThere = id => known.has(id) || !params.isReturned;
  const levelIds = params.levelIds.filter(isThere), gameModes = params.gameModes.filter((mode, index) => isThere(params.levelIds[index]));
  if (!levelIds.length) wrong('A league needs at least one level.');
  const isPublic = params.published ?? league?.get('published'), mayWait = id => params.isReturned || league?.get('levelIds').includes(id);
  const isReady = level => level?.get('IsPublished') || (level && !isPublic && mayWait(level.id) && isOwner(request, level));
  const missing = levelIds.find(id => !isReady(known.get(id)));
  if (missing !== undefined) wrong(`${known.get(missing)?.get('Name') ?? 'One of the levels'} is not published.`);
  if (new Set(levelIds.map((id, index) => eventOf(id, gameModes[index]))).size < levelIds.length) wrong('A league has each level once in each mode.');
  return {levelIds, gameModes};
}

// Settings that the request doesn't contain stay unchanged: a league's play mode sends only the levels.
async function settingsFrom(request, league) {
  const {params} = request, settings = await eventsFrom(request, league);
  for (const key of ['revisionIds', 'groupName', 'displayName', 'description', 'tags', 'published', 'mechanicalFailures']) if (key in params) settings[key] = params[key];
  if (params.collage) settings.collage = params.collage.slice(0, MOST_IN_COLLAGE);
  if (params.logoUrl) settings.logo = await files.byAddress(params.logoUrl) ?? wrong('The logo must be uploaded first.');
  return settings;
}

// The length of a season in days; undefined if the request has none. The game also sends a start, which is ignored: see
// rotations.js.
const periodFrom = ({resetPeriodDays: days}) => days === undefined || PERIODS.includes(days) ? days : wrong('A season lasts 1, 7, 14 or 30 days.');

const newLeague = async (request, days = 7, ownId = '') => new Parse.Object('LevelGroup', {
  Owner: request.user, ownId, listedAt: new Date(timeInLists(request)), published: false, IsFeatured: false, mechanicalFailures: false, collage: [], tags: [], plays: 0,
  schedule: firstSchedule(days), inviteCode: await freeCode(),
});

function applyNow(league, settings) {
  const {levelIds, gameModes, earlierOrders = []} = league.attributes;
  if (levelIds && !isDeepStrictEqual([levelIds, gameModes], [settings.levelIds, settings.gameModes]))
    league.set('earlierOrders', [{levelIds, gameModes}, ...earlierOrders].slice(0, EARLIER_ORDERS));
  league.set(settings);
}

const editionOf = league => league.get('edition') ?? '';

const saveLeague = request => inTurn(`save ${signedIn(request).id}`, async () => {
  // A request may be repeated because its answer was lost. A new league is then recognised by `ownId`, and a save by
  // `edition`. That also tells when two machines edit a league, and the second one hasn't seen the first one's changes.
  const {params} = request, {ownId, edition} = params, made = ownId && await findOne('LevelGroup', {Owner: request.user, ownId});
  const id = params.levelGroupId || made?.id, known = id && upToDate(made || await owned(request, 'LevelGroup', id));
  const settings = await settingsFrom(request, known), days = periodFrom(params);
  if (!id) await needPlace('LevelGroup', {Owner: request.user}, MOST_LEAGUES, 'Change one instead.');
  const league = known || await newLeague(request, days, ownId);
  const isSavedAlready = edition && edition === league.get('edition');
  if (id && !isSavedAlready && !mayReplace(editionOf(league), params)) return {changedSince: true};
  league.set('edition', edition || randomUUID());
  const {end} = rotationAt(league), isPromised = Boolean(id && end && league.get('published'));
  const reschedule = () => id && days !== undefined && league.set('schedule', rescheduled(league, days, !isPromised));
  let tell;
  if (isPromised) league.set('next', {from: end, settings: {...league.get('next')?.settings, ...settings}}), reschedule();
  else if (id) tell = await noting(league, () => (applyNow(league, settings), reschedule()));
  else applyNow(league, settings);
  await league.save(null, MASTER);
  await tell?.();
  return {levelGroupId: league.id, inviteCode: league.get('inviteCode')};
});
const LEAGUE = {
  levelGroupId: Maybe(Id), ownId: Words(40), ...EDITION, levelIds: List(MOST_LEVELS, Id), gameModes: List(MOST_LEVELS, Text(50)),
  revisionIds: Maybe(List(MOST_LEVELS, Id)),  // published revisions with which the league stays when their levels change
  groupName: Maybe(Words(100)), displayName: Maybe(Words(100)), description: Maybe(Words(2000)), collage: Maybe(List(30, Id)), tags: Maybe(List(8, Words(30))),
  isReturned: Flag, published: Maybe(Flag), mechanicalFailures: Maybe(Flag), logoUrl: Maybe(Text(500)), resetPeriodDays: Maybe(Whole),
};
define('SaveLevelGroup', account, perMinute(30), LEAGUE, saveLeague);

define('SetFeaturedLevelGroup', administrator, perMinute(60), {levelGroupId: Id, featured: Flag}, async request => {
  await (await byId('LevelGroup', request.params.levelGroupId)).save({IsFeatured: request.params.featured}, MASTER);
});

// ---- Reading

// The league's events with the levels' published revisions: the one that the league stays with, otherwise the latest. Events
// that can't be driven now are left out, but not for whoever edits the league, or they would be lost with the next save. Each has its
// index in the league, which the game sends with a run.
async function eventsOf(request, league, edits = false) {
  const events = edits ? eventsIn(league) : await playable(eventsIn(league)), ids = events.map(one => one.level);
  const levels = new Map((await read('PublishedLevel', 'WHERE "objectId" = ANY($1)', [ids], 'Owner')).map(level => [level.objectId, presentRead(request, level)]));
  const states = await read('Revision', `
    WHERE "objectId" IN (
      SELECT (SELECT "objectId" FROM "Revision" WHERE "levelId" = id AND ("isPublished" OR $3) ORDER BY "isPublished" DESC, "objectId" = ANY($2) DESC, "revisionNumber" DESC LIMIT 1)
      FROM unnest($1::text[]) id)`, [ids, league.get('revisionIds') ?? [], edits], 'author');
  const revisions = new Map(states.map(one => [one.levelId, one]));
  return events.filter(({level}) => revisions.has(level)).map(({level, index, mode}) => ({index, mode, revision: {...revisions.get(level), level: levels.get(level)}}));
}

define('GetLevelGroup_v2', anybody, perMinute(300), {levelGroupId: Id}, async request => ({revisions: (await eventsOf(request, await askedLeague(request))).map(event => event.revision)}));

const guesses = new Guesses('codes of leagues', Infinity);
async function guessed(request, code) {
  const league = await leagueByCode(code), isTheirs = league && request.user && (manages(request, league) || (await joinedBy(request.user)).includes(league.id));
  return isTheirs ? league : guesses.count('codes', request, {check: () => league, refuse: () => undefined});
}

define('GetLevelGroup_v3', anybody, perMinute(300), {levelGroupId: Maybe(Id), inviteCode: Words(40), forEdit: Flag}, async request => {
  const {levelGroupId, inviteCode, forEdit} = request.params, code = inviteCode.toUpperCase();
  if (!code && !levelGroupId) wrong('Which league?');
  const league = code ? await guessed(request, code) : await askedLeague(request);
  if (!league) return {};  // an error would read as "no internet"
  if (code) await join(request.user, league);
  const season = rotationAt(league), edits = forEdit && manages(request, league), next = league.get('next');
  const {excludeFromRotation, rotationPeriodDays, rotationAnchor} = periodOf(edits && season.end ? rotationAt(league, season.end) : season);
  if (edits) asEdited(league);
  const get = key => league.get(key), events = await eventsOf(request, league, edits);
  return {
    levelGroupId: league.id, inviteCode: get('inviteCode'), ownerName: get('Owner')?.get('username') ?? '',
    groupName: get('groupName') ?? '', displayName: get('displayName') ?? '', description: get('description') ?? '',
    tags: get('tags'), collage: get('collage'), ...(get('logo') && {logo: get('logo')}),
    published: get('published'), pendingPrivate: get('published') && next?.settings.published === false, IsFeatured: get('IsFeatured'), mechanicalFailures: get('mechanicalFailures'),
    revisions: events.map(event => event.revision), gameModes: events.map(event => event.mode), levelIndexes: events.map(event => event.index), revisionIds: get('revisionIds') ?? [],
    excludeFromRotation, resetPeriodDays: rotationPeriodDays, rotationAnchor: rotationAnchor.getTime(), rotationStart: season.start, ...(season.end && {rotationEnd: season.end}),
    currentLevelIndex: await reached(league, await progressOf(request.user, league)), edition: editionOf(league),
    ...await newsOf(request, league),
  };
});

module.exports = {LEAGUE, saveLeague};
