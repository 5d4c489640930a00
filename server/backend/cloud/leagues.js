// Leagues: levels in an order, each with the mode it is played in. Whoever knows a private league's id or code may play it.
const {randomInt} = require('node:crypto');
const {isDeepStrictEqual} = require('node:util');
const {MASTER, signedIn, wrong, text, optionalText, texts, whole, isAdmin, isOwner, refuse} = require('./checks');
const {define, anybody, account, administrator, perMinute} = require('./rights');
const {Text, Id, Words, Whole, Flag, Maybe, List, PAGE} = require('./forms');
const {findAll, findByIds, findOne, byId, needPlace, owned, inTurn, wire, page, sortedBy, mentions} = require('./records');
const {present} = require('./levels');
const {manages, upToDate, asEdited, allLeagues, leaguesByIds, leagueByCode, askedLeague, eventOf, eventsIn, offers, playable, progressOf, reached} = require('./league_records');
const {newsOf} = require('./league_news');
const {standingsOf} = require('./league_standings');
const {firstSchedule, rotationAt, rescheduled, periodOf} = require('./rotations');
const {Guesses, addressOf} = require('./tries');
const files = require('../files');

const MOST_LEVELS = 100, MOST_IN_COLLAGE = 4, MOST_LEAGUES = 300;  // the last: of one player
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

async function eventsFrom(request) {
  const levelIds = texts(request, 'levelIds', MOST_LEVELS), gameModes = texts(request, 'gameModes', MOST_LEVELS);
  if (!levelIds.length) wrong('A league needs at least one level.');
  if (gameModes.length !== levelIds.length) wrong('Every level of a league needs a game mode.');
  const known = new Map((await findByIds('PublishedLevel', levelIds, 'Owner')).map(level => [level.id, level]));
  const missing = levelIds.find(id => !known.get(id)?.get('IsPublished'));
  if (missing !== undefined) wrong(`${known.get(missing)?.get('Name') ?? 'One of the levels'} is not published.`);
  if (new Set(levelIds.map((id, index) => eventOf(id, gameModes[index]))).size < levelIds.length) wrong('A league has each level once in each mode.');
  return {levelIds, gameModes};
}

// What is not sent stays as it is: a league's play mode sends the levels alone.
async function settingsFrom(request) {
  const {params} = request, settings = await eventsFrom(request);
  for (const key of ['groupName', 'displayName', 'description']) if (typeof params[key] === 'string') settings[key] = optionalText(request, key);
  for (const key of ['published', 'mechanicalFailures']) if (typeof params[key] === 'boolean') settings[key] = params[key];
  if (Array.isArray(params.collage)) settings.collage = texts(request, 'collage').slice(0, MOST_IN_COLLAGE);
  if (Array.isArray(params.tags)) settings.tags = texts(request, 'tags');
  if (params.logoUrl) settings.logo = await files.byAddress(text(request, 'logoUrl', 500)) ?? wrong('The logo must be uploaded first.');
  return settings;
}

// Days, or undefined. The game also sends from when they are to be counted, which is the server's to say: see rotations.js.
function periodFrom(request) {
  if (!('resetPeriodDays' in request.params)) return undefined;
  const days = whole(request, 'resetPeriodDays');
  return PERIODS.includes(days) ? days : wrong('A season lasts 1, 7, 14 or 30 days.');
}

const newLeague = async (owner, days = 7, ownId = '') => new Parse.Object('LevelGroup', {
  Owner: owner, ownId, published: false, IsFeatured: false, mechanicalFailures: false, collage: [], tags: [], plays: 0,
  schedule: firstSchedule(days), inviteCode: await freeCode(),
});

function applyNow(league, settings) {
  const {levelIds, gameModes, earlierOrders = []} = league.attributes;
  if (levelIds && !isDeepStrictEqual([levelIds, gameModes], [settings.levelIds, settings.gameModes]))
    league.set('earlierOrders', [{levelIds, gameModes}, ...earlierOrders].slice(0, EARLIER_ORDERS));
  league.set(settings);
}

const saveLeague = request => inTurn(`save ${signedIn(request).id}`, async () => {
  // A new one whose first answer was lost is known by `ownId`.
  const ownId = optionalText(request, 'ownId', 40), made = ownId && await findOne('LevelGroup', {Owner: request.user, ownId});
  const id = request.params.levelGroupId || made?.id, settings = await settingsFrom(request), days = periodFrom(request);
  if (!id) await needPlace('LevelGroup', {Owner: request.user}, MOST_LEAGUES);
  const league = id ? upToDate(made || await owned(request, 'LevelGroup', text(request, 'levelGroupId'))) : await newLeague(request.user, days, ownId);
  const {end} = rotationAt(league), isPromised = Boolean(id && end && league.get('published'));
  if (isPromised) league.set('next', {from: end, settings: {...league.get('next')?.settings, ...settings}});
  else applyNow(league, settings);
  if (id && days !== undefined) league.set('schedule', rescheduled(league, days, !isPromised));
  await league.save(null, MASTER);
  return {levelGroupId: league.id, inviteCode: league.get('inviteCode')};
});
const LEAGUE = {
  levelGroupId: Maybe(Id), ownId: Words(40), levelIds: List(MOST_LEVELS, Id), gameModes: List(MOST_LEVELS, Text(100)),
  groupName: Maybe(Words(2000)), displayName: Maybe(Words(2000)), description: Maybe(Words(2000)), collage: Maybe(List(30, Id)), tags: Maybe(List(30, Words(100))),
  published: Maybe(Flag), mechanicalFailures: Maybe(Flag), logoUrl: Maybe(Text(500)), resetPeriodDays: Maybe(Whole),
};
define('SaveLevelGroup', account, perMinute(30), LEAGUE, saveLeague);

define('SetFeaturedLevelGroup', administrator, perMinute(60), {levelGroupId: Id, featured: Flag}, async request => {
  if (!isAdmin(request)) refuse('Only an administrator may do that.');
  await (await byId('LevelGroup', text(request, 'levelGroupId'))).save({IsFeatured: request.params.featured === true}, MASTER);
});

// ---- Reading

// Each level's latest published state, in the league's order, without those that cannot be driven now. Runs are sent with the index.
async function eventsOf(request, league) {
  const ids = league.get('levelIds');
  const levels = new Map((await findByIds('PublishedLevel', ids, 'Owner')).map(level => [level.id, level]));
  const newest = new Map();
  const all = await new Parse.Query('Revision').containedIn('levelId', ids).equalTo('isPublished', true).include('author').findAll(MASTER);
  for (const revision of all)
    if (!(newest.get(revision.get('levelId'))?.get('revisionNumber') >= revision.get('revisionNumber'))) newest.set(revision.get('levelId'), revision);
  return ids.map((id, index) => ({id, index, mode: league.get('gameModes')[index]})).filter(({id, mode}) => offers(levels.get(id), mode) && newest.has(id))
    .map(({id, ...event}) => ({...event, revision: wire(newest.get(id), {level: present(request, levels.get(id))})}));
}

define('GetLevelGroup_v2', anybody, perMinute(300), {levelGroupId: Id}, async request => ({revisions: (await eventsOf(request, await askedLeague(request))).map(event => event.revision)}));

const guesses = new Guesses(Infinity);
async function guessed(request, code) {
  const who = request.user?.id ?? addressOf(request);
  return guesses.isOver('codes', who) ? undefined : guesses.count('codes', who, () => leagueByCode(code));
}

define('GetLevelGroup_v3', anybody, perMinute(300), {levelGroupId: Maybe(Id), inviteCode: Words(40), forEdit: Flag}, async request => {
  const code = optionalText(request, 'inviteCode').toUpperCase();
  const league = code ? await guessed(request, code) : await askedLeague(request);
  if (!league) return {};  // an error would read as "no internet"
  const season = rotationAt(league), edits = request.params.forEdit === true && manages(request, league), next = league.get('next');
  const {excludeFromRotation, rotationPeriodDays, rotationAnchor} = periodOf(edits && season.end ? rotationAt(league, season.end) : season);
  if (edits) asEdited(league);
  const get = key => league.get(key), events = await eventsOf(request, league);
  return {
    levelGroupId: league.id, inviteCode: get('inviteCode'), ownerName: get('Owner')?.get('username') ?? '',
    groupName: get('groupName') ?? '', displayName: get('displayName') ?? '', description: get('description') ?? '',
    tags: get('tags'), collage: get('collage'), ...(get('logo') && {logo: get('logo')}),
    published: get('published'), pendingPrivate: get('published') && next?.settings.published === false, IsFeatured: get('IsFeatured'), mechanicalFailures: get('mechanicalFailures'),
    revisions: events.map(event => event.revision), gameModes: events.map(event => event.mode), levelIndexes: events.map(event => event.index),
    excludeFromRotation, resetPeriodDays: rotationPeriodDays, rotationAnchor: rotationAnchor.getTime(), rotationStart: season.start, ...(season.end && {rotationEnd: season.end}),
    currentLevelIndex: await reached(league, await progressOf(request.user, league)),
    ...await newsOf(request, league),
  };
});

// ---- Lists

async function cardOf(request, league) {
  const levels = (await playable(eventsIn(league))).map(event => event.level), shown = league.get('collage').length ? league.get('collage') : levels.slice(0, MOST_IN_COLLAGE);
  return {
    eventCount: levels.length, currentLevelIndex: await reached(league, await progressOf(request.user, league)),
    ownerName: league.get('Owner')?.get('username') ?? '', displayName: league.get('displayName') ?? league.get('groupName') ?? '',
    ...(league.get('logo') && {logo: league.get('logo')}),
    thumbs: (await findByIds('PublishedLevel', shown, 'Owner')).map(level => present(request, level)),
  };
}

async function cardsOf(request, leagues) {
  return Object.fromEntries(await Promise.all(leagues.map(async league => [league.id, await cardOf(request, league)])));
}

// Invitations are for those whom the owner gave them.
const presentLeague = league => wire(league, {without: ['inviteCode', 'schedule', 'next', 'earlierOrders'], ...periodOf(rotationAt(league))});

async function listed(request, leagues) {
  const answer = page(request, leagues, 'levelGroups', league => league);
  const cards = request.params.withCardInfo === true ? await cardsOf(request, answer.levelGroups) : {};
  return {...answer, levelGroups: answer.levelGroups.map(presentLeague), cards, shown: answer.levelGroups};
}

const isSearched = (request, league) =>
  mentions(request, league.get('displayName'), league.get('groupName'), league.get('Owner')?.get('username'), ...league.get('tags'));

async function fitting(request, leagues) {
  const {published, featured, ownedByUser, favoritesOnly} = request.params;
  const favourites = favoritesOnly ? (await signedIn(request).fetch(MASTER)).get('favoriteLevelGroups') ?? [] : [];
  return leagues.filter(league =>
    (ownedByUser ? isOwner(request, league) : league.get('published') || manages(request, league)) &&
    (typeof published !== 'boolean' || league.get('published') === published) && (!featured || league.get('IsFeatured')) &&
    (!favoritesOnly || favourites.includes(league.id)) && isSearched(request, league));
}

// How fast it is played: what is new has a chance.
const rising = league => (1 + league.get('plays')) / (Date.now() - league.createdAt + 3600 * 1000);

const LISTED = {...PAGE, withCardInfo: Flag};

define('GetLevelGroups', anybody, perMinute(300), {...LISTED, published: Maybe(Flag), featured: Flag, ownedByUser: Flag, favoritesOnly: Flag, excludeInProgress: Flag, sort: Words(40)}, async request => {
  let leagues = await fitting(request, await allLeagues());
  if (request.params.excludeInProgress && request.user) {
    const begun = new Set((await findAll('LevelGroupProgress', {user: request.user})).map(one => `${one.get('leagueId')} ${one.get('rotationStart')}`));
    leagues = leagues.filter(league => !begun.has(`${league.id} ${rotationAt(league).start}`));
  }
  const {shown, ...answer} = await listed(request, sortedBy(leagues, request.params.sort === 'mostPlayed' ? league => league.get('plays') : rising));
  return answer;
});

// The leagues that the player races in, also after their last event, since others can still overtake them; or the last rotation of
// each that is over. Private ones too, because the player was let in.
define('GetMyLevelGroups', account, perMinute(300), {...LISTED, bucket: Words(40)}, async request => {
  const all = sortedBy(await findAll('LevelGroupProgress', {user: signedIn(request)}), one => one.get('rotationStart'));
  const leagues = new Map((await leaguesByIds([...new Set(all.map(one => one.get('leagueId')))])).map(league => [league.id, league]));
  const completed = request.params.bucket === 'completed', latest = new Map();
  for (const one of all) {
    const league = leagues.get(one.get('leagueId'));
    if (!league || latest.has(league)) continue;
    if (completed === (one.get('rotationStart') !== rotationAt(league).start)) latest.set(league, one);
  }
  const {shown, ...answer} = await listed(request, [...latest.keys()].filter(league => isSearched(request, league)));
  if (!completed) return answer;
  const results = await Promise.all(shown.map(async league => {
    const rotationStart = latest.get(league).get('rotationStart'), {end = 0, days} = rotationAt(league, rotationStart);
    const own = (await standingsOf(league, rotationStart)).find(entry => entry.user.id === request.user.id);
    return {end, days, rank: own?.rank ?? 0};
  }));
  return {...answer, rotationEnds: results.map(one => one.end), ranks: results.map(one => one.rank), rotationDays: results.map(one => one.days)};
});

module.exports = {LEAGUE, saveLeague, cardsOf, presentLeague};
