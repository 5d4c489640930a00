// Leagues: levels in an order, each with the mode it is played in. Whoever knows a private league's id or code may play it.
const {randomInt} = require('node:crypto');
const {MASTER, signedIn, wrong, text, optionalText, texts, whole, isAdmin, isOwner, refuse} = require('./checks');
const {define, anybody, account, administrator, perMinute} = require('./rights');
const {findAll, findByIds, findOne, byId, owned, inTurn, wire, page, sortedBy, mentions} = require('./records');
const {present} = require('./levels');
const {manages, askedLeague, existing, progressOf, reached} = require('./league_records');
const {newsOf} = require('./league_news');
const {standingsOf} = require('./league_standings');
const {rotationAt} = require('./rotations');
const files = require('../files');

const MOST_LEVELS = 100, MOST_IN_COLLAGE = 4;
const PERIODS = [0, 1, 7, 14, 30];  // days; 0: the standings stay
const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789', CODE_LENGTH = 4;

// ---- Saving

async function freeCode() {
  for (;;) {
    const inviteCode = Array.from({length: CODE_LENGTH}, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('');
    if (!await findOne('LevelGroup', {inviteCode})) return inviteCode;
  }
}

async function takeLevels(league, request) {
  const levelIds = texts(request, 'levelIds', MOST_LEVELS), gameModes = texts(request, 'gameModes', MOST_LEVELS);
  if (!levelIds.length) wrong('A league needs at least one level.');
  if (gameModes.length !== levelIds.length) wrong('Every level of a league needs a game mode.');
  const known = new Map((await findByIds('PublishedLevel', levelIds, 'Owner')).map(level => [level.id, level]));
  const missing = levelIds.find(id => !known.get(id)?.get('IsPublished'));
  if (missing) wrong(`${known.get(missing)?.get('Name') ?? 'One of the levels'} is not published any more.`);
  league.set({levelIds, gameModes});
}

// What is not sent stays as it is: a league's play mode sends the levels alone.
async function describe(league, request) {
  const {params} = request;
  for (const key of ['groupName', 'displayName', 'description']) if (typeof params[key] === 'string') league.set(key, optionalText(request, key));
  for (const key of ['published', 'mechanicalFailures']) if (typeof params[key] === 'boolean') league.set(key, params[key]);
  if (Array.isArray(params.collage)) league.set('collage', texts(request, 'collage').slice(0, MOST_IN_COLLAGE));
  if (Array.isArray(params.tags)) league.set('tags', texts(request, 'tags'));
  if (params.logoUrl) league.set('logo', await files.byAddress(text(request, 'logoUrl', 500)) ?? wrong('The logo must be uploaded first.'));
  if (!('resetPeriodDays' in params)) return;
  const days = whole(request, 'resetPeriodDays');
  if (!PERIODS.includes(days)) wrong('A season lasts 1, 7, 14 or 30 days.');
  const {rotationAnchorMs} = params;
  league.set({excludeFromRotation: days === 0, rotationPeriodDays: days});
  if (Number.isFinite(rotationAnchorMs)) league.set('rotationAnchor', new Date(Math.min(Math.max(rotationAnchorMs, 0), 4e12)));
}

const newLeague = async owner => new Parse.Object('LevelGroup', {
  Owner: owner, published: false, IsFeatured: false, mechanicalFailures: false, collage: [], tags: [], plays: 0,
  excludeFromRotation: false, rotationPeriodDays: 7, rotationAnchor: new Date(), inviteCode: await freeCode(),
});

define('SaveLevelGroup', account, perMinute(30), request => inTurn(`save ${signedIn(request).id}`, async () => {
  const league = request.params.levelGroupId ? await owned(request, 'LevelGroup', text(request, 'levelGroupId')) : await newLeague(request.user);
  await takeLevels(league, request);
  await describe(league, request);
  await league.save(null, MASTER);
  return {levelGroupId: league.id, inviteCode: league.get('inviteCode')};
}));

define('SetFeaturedLevelGroup', administrator, perMinute(60), async request => {
  if (!isAdmin(request)) refuse('Only an administrator may do that.');
  await (await byId('LevelGroup', text(request, 'levelGroupId'))).save({IsFeatured: request.params.featured === true}, MASTER);
});

// ---- Reading

// Each level's latest published state, in the league's order, without those that are gone. Runs are sent with the index.
async function eventsOf(request, league) {
  const ids = league.get('levelIds');
  const levels = new Map((await findByIds('PublishedLevel', ids, 'Owner')).map(level => [level.id, level]));
  const newest = new Map();
  const all = await new Parse.Query('Revision').containedIn('levelId', ids).equalTo('isPublished', true).include('author').findAll(MASTER);
  for (const revision of all)
    if (!(newest.get(revision.get('levelId'))?.get('revisionNumber') >= revision.get('revisionNumber'))) newest.set(revision.get('levelId'), revision);
  return ids.map((id, index) => ({id, index, mode: league.get('gameModes')[index]})).filter(({id}) => levels.has(id) && newest.has(id))
    .map(({id, ...event}) => ({...event, revision: wire(newest.get(id), {level: present(request, levels.get(id))})}));
}

define('GetLevelGroup_v2', anybody, perMinute(300), async request => ({revisions: (await eventsOf(request, await askedLeague(request))).map(event => event.revision)}));

define('GetLevelGroup_v3', anybody, perMinute(300), async request => {
  const code = optionalText(request, 'inviteCode').toUpperCase();
  const league = code ? await findOne('LevelGroup', {inviteCode: code}, 'Owner') : await askedLeague(request);
  if (!league) return {};  // an error would read as "no internet"
  const get = key => league.get(key), events = await eventsOf(request, league);
  return {
    levelGroupId: league.id, inviteCode: get('inviteCode'), ownerName: get('Owner')?.get('username') ?? '',
    groupName: get('groupName') ?? '', displayName: get('displayName') ?? '', description: get('description') ?? '',
    tags: get('tags'), collage: get('collage'), ...(get('logo') && {logo: get('logo')}),
    published: get('published'), pendingPrivate: false, IsFeatured: get('IsFeatured'), mechanicalFailures: get('mechanicalFailures'),
    revisions: events.map(event => event.revision), gameModes: events.map(event => event.mode), levelIndexes: events.map(event => event.index),
    excludeFromRotation: get('excludeFromRotation'), resetPeriodDays: get('rotationPeriodDays'), rotationAnchor: get('rotationAnchor')?.getTime() ?? 0,
    currentLevelIndex: await reached(await progressOf(request.user, league)),
    ...await newsOf(request, league),
  };
});

// ---- Lists

async function cardOf(request, league) {
  const levels = await existing(league.get('levelIds')), shown = league.get('collage').length ? league.get('collage') : levels.slice(0, MOST_IN_COLLAGE);
  return {
    eventCount: levels.length, currentLevelIndex: await reached(await progressOf(request.user, league)),
    ownerName: league.get('Owner')?.get('username') ?? '', displayName: league.get('displayName') ?? league.get('groupName') ?? '',
    ...(league.get('logo') && {logo: league.get('logo')}),
    thumbs: (await findByIds('PublishedLevel', shown, 'Owner')).map(level => present(request, level)),
  };
}

async function cardsOf(request, leagues) {
  return Object.fromEntries(await Promise.all(leagues.map(async league => [league.id, await cardOf(request, league)])));
}

async function listed(request, leagues) {
  const answer = page(request, leagues, 'levelGroups', league => league);
  const cards = request.params.withCardInfo === true ? await cardsOf(request, answer.levelGroups) : {};
  return {...answer, levelGroups: answer.levelGroups.map(league => wire(league, {without: ['inviteCode']})), cards, shown: answer.levelGroups};
}

async function fitting(request, leagues) {
  const {published, featured, ownedByUser, favoritesOnly} = request.params;
  const favourites = favoritesOnly ? (await signedIn(request).fetch(MASTER)).get('favoriteLevelGroups') ?? [] : [];
  return leagues.filter(league =>
    (ownedByUser ? isOwner(request, league) : league.get('published') || manages(request, league)) &&
    (typeof published !== 'boolean' || league.get('published') === published) && (!featured || league.get('IsFeatured')) &&
    (!favoritesOnly || favourites.includes(league.id)) &&
    mentions(request, league.get('displayName'), league.get('groupName'), league.get('Owner')?.get('username'), ...league.get('tags')));
}

// How fast it is played: what is new has a chance.
const rising = league => (1 + league.get('plays')) / (Date.now() - league.createdAt + 3600 * 1000);

define('GetLevelGroups', anybody, perMinute(300), async request => {
  let leagues = await fitting(request, await findAll('LevelGroup', {}, 'Owner'));
  if (request.params.excludeInProgress && request.user) {
    const begun = new Set((await findAll('LevelGroupProgress', {user: request.user})).map(one => `${one.get('leagueId')} ${one.get('rotationStart')}`));
    leagues = leagues.filter(league => !begun.has(`${league.id} ${rotationAt(league).start}`));
  }
  const {shown, ...answer} = await listed(request, sortedBy(leagues, request.params.sort === 'mostPlayed' ? league => league.get('plays') : rising));
  return answer;
});

// Those that the player races in, also after their last event, since others can still pass him; or of each the last rotation
// that is over.
define('GetMyLevelGroups', account, perMinute(300), async request => {
  const all = sortedBy(await findAll('LevelGroupProgress', {user: signedIn(request)}), one => one.get('rotationStart'));
  const leagues = new Map((await findByIds('LevelGroup', [...new Set(all.map(one => one.get('leagueId')))], 'Owner')).map(league => [league.id, league]));
  const completed = request.params.bucket === 'completed', latest = new Map();
  for (const one of all) {
    const league = leagues.get(one.get('leagueId'));
    if (!league || latest.has(league)) continue;
    if (completed === (one.get('rotationStart') !== rotationAt(league).start)) latest.set(league, one);
  }
  const {shown, ...answer} = await listed(request, await fitting(request, [...latest.keys()]));
  if (!completed) return answer;
  const results = await Promise.all(shown.map(async league => {
    const rotationStart = latest.get(league).get('rotationStart'), {end = 0, days} = rotationAt(league, rotationStart);
    const own = (await standingsOf(league, rotationStart)).find(entry => entry.user.id === request.user.id);
    return {end, days, rank: own?.rank ?? 0};
  }));
  return {...answer, rotationEnds: results.map(one => one.end), ranks: results.map(one => one.rank), rotationDays: results.map(one => one.days)};
});

module.exports = {cardsOf};
