// Lists of leagues, and the cards that show them. PostgreSQL filters and sorts them, by the indexes in schema.js.
const {MASTER, signedIn, isAdmin} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Words, Flag, Maybe, PAGE} = require('./forms');
const {jsonOf, readPage, find, wire, page, holding, mentions} = require('./records');
const {leaguesByIds, joinedBy, eventsIn, playable, reachedIn} = require('./league_records');
const {leadersOf, isContest, rankIn} = require('./league_standings');
const {rotationAt, periodOf} = require('./rotations');
const {order} = require('../schema');
const {sql} = require('../sql');

const MOST_IN_COLLAGE = 4;
const LIST = {...PAGE, withCardInfo: Flag};

// ---- Cards

// Levels by their ids, but only the fields that a league's card shows: a page of leagues has eighty levels.
async function picturesOf(ids) {
  const levels = await sql('SELECT "objectId", "Name", "IsPublished", "ThumbnailPublished", "ScreenshotPublished" FROM "PublishedLevel" WHERE "objectId" = ANY($1)', [ids]);
  return new Map(levels.map(level => [level.objectId, jsonOf('PublishedLevel', level)]));
}

// The cards by the leagues' ids. All records for them are read at once.
async function cardsOf(request, leagues) {
  const {user} = request, ids = leagues.map(league => league.id);
  const progress = user && ids.length ? await find('LevelGroupProgress', 'WHERE "user" = $1 AND "leagueId" = ANY($2)', [user.id, ids]) : [];
  const there = new Set((await playable(leagues.flatMap(eventsIn))).map(one => one.event));
  const cards = leagues.map(league => {
    const {start} = rotationAt(league), own = progress.find(one => one.get('leagueId') === league.id && one.get('rotationStart') === start);
    const events = eventsIn(league).filter(one => there.has(one.event)), collage = league.get('collage');
    return {league, events, shown: collage.length ? collage : [...new Set(events.map(one => one.level))].slice(0, MOST_IN_COLLAGE), reached: reachedIn(league, own).filter(([one]) => there.has(one.event)).length};
  });
  const levels = await picturesOf([...new Set(cards.flatMap(card => card.shown))]);
  return Object.fromEntries(cards.map(({league, events, shown, reached}) => [league.id, {
    eventCount: events.length, currentLevelIndex: reached,
    ownerName: league.get('Owner')?.get('username') ?? '', displayName: league.get('displayName') ?? league.get('groupName') ?? '',
    ...(league.get('logo') && {logo: league.get('logo')}),
    thumbs: shown.filter(id => levels.has(id)).map(id => levels.get(id)),
  }]));
}

// Leaves out what only the owner may see, such as the code for invitations.
const presentLeague = league => wire(league, {without: ['inviteCode', 'listedAt', 'schedule', 'next', 'earlierOrders', 'began', 'wasJoined'], ...periodOf(rotationAt(league))});

const listed = async (request, leagues, next_page) => ({
  levelGroups: leagues.map(presentLeague), cards: request.params.withCardInfo ? await cardsOf(request, leagues) : {}, next_page,
});

// ---- All leagues

// The leagues whose season the player has begun.
async function begunBy(user) {
  const seasons = await sql('SELECT "leagueId" AS id, "rotationStart" AS start FROM "LevelGroupProgress" WHERE "user" = $1', [user.id]);
  const running = new Map((await leaguesByIds([...new Set(seasons.map(one => one.id))])).map(league => [league.id, rotationAt(league).start]));
  return seasons.filter(({id, start}) => running.get(id) === start).map(one => one.id);
}

// The request's filters as an SQL condition. `bind` adds a value to the query, and returns its placeholder.
async function filter(request, bind) {
  const {published, featured, ownedByUser, favoritesOnly, excludeInProgress} = request.params, {user} = request;
  const words = request.params.search.trim(), like = words && bind(holding(words));
  const {favoriteLevelGroups: favourites = [], joinedLevelGroups: joined = []} = favoritesOnly ? (await signedIn(request).fetch(MASTER)).attributes : {};
  return [
    ownedByUser ? `"Owner" = ${bind(user?.id ?? '')}` : isAdmin(request) ? 'true' : user ? `(published OR "Owner" = ${bind(user.id)} OR "objectId" = ANY(${bind(joined)}))` : 'published',
    typeof published === 'boolean' && `published = ${bind(published)}`,
    featured && '"IsFeatured"',
    favoritesOnly && `"objectId" = ANY(${bind(favourites)})`,
    excludeInProgress && !favoritesOnly && user && `"objectId" <> ALL(${bind(await begunBy(user))})`,
    words && `(${order.leagueWords} ILIKE ${like} OR "Owner" = ANY(ARRAY(SELECT "objectId" FROM "_User" WHERE username ILIKE ${like} LIMIT 100)))`,
  ].filter(Boolean).join(' AND ');
}

const ALL = {...LIST, published: Maybe(Flag), featured: Flag, ownedByUser: Flag, favoritesOnly: Flag, excludeInProgress: Flag, sort: Words(40)};

define('GetLevelGroups', anybody, perMinute(300), ALL, async request => {
  const values = [], condition = await filter(request, value => `$${values.push(value)}`);
  const worth = request.params.sort === 'mostPlayed' ? 'plays' : order.risingLeague;
  const {records, next_page} = await readPage(request, 'LevelGroup', `WHERE ${condition} ORDER BY ${worth} DESC, "createdAt" DESC`, values, 'Owner');
  return listed(request, records.map(one => Parse.Object.fromJSON(one)), next_page);
});

// ---- A player's own

const ownPrivate = async user => (await sql('SELECT "objectId" AS id FROM "LevelGroup" WHERE "Owner" = $1 AND NOT published ORDER BY "createdAt" DESC', [user.id])).map(one => one.id);

// The leagues in which the player races in the present season, also after their last event, since others can still overtake
// them. Private leagues that the player has joined or made are there too; those whose season they have yet to begin come
// last. The bucket "completed" gives the last season of each league that is over instead.
define('GetMyLevelGroups', account, perMinute(300), {...LIST, bucket: Words(40)}, async request => {
  const seasons = await sql('SELECT "leagueId" AS id, "rotationStart" AS start, "hadRival" FROM "LevelGroupProgress" WHERE "user" = $1 ORDER BY "rotationStart" DESC, "createdAt" DESC', [request.user.id]);
  const completed = request.params.bucket === 'completed', latest = new Map();
  const known = completed ? [] : [...await joinedBy(request.user), ...await ownPrivate(request.user)];
  const leagues = new Map((await leaguesByIds([...new Set([...seasons.map(one => one.id), ...known])])).map(league => [league.id, league]));
  for (const season of seasons) {
    const league = leagues.get(season.id);
    if (league && !latest.has(league) && completed === (season.start !== rotationAt(league).start)) latest.set(league, season);
  }
  for (const league of known.map(id => leagues.get(id)))
    if (league && !league.get('published') && !latest.has(league)) latest.set(league, {});
  const isSearched = league => mentions(request, league.get('displayName'), league.get('groupName'), league.get('Owner')?.get('username'), ...league.get('tags'));
  const {shown, next_page} = page(request, [...latest.keys()].filter(isSearched), 'shown', league => league);
  const answer = await listed(request, shown, next_page);
  if (!completed) return answer;
  const results = await Promise.all(shown.map(async league => {
    const season = latest.get(league), {end = 0, days} = rotationAt(league, season.start), rank = await rankIn(league, season.start, request.user) ?? 0;
    return {end, days, rank, alone: rank === 1 && !await isContest(league, season, await leadersOf(league, season.start))};
  }));
  const column = key => results.map(one => one[key]);
  return {...answer, rotationEnds: column('end'), ranks: column('rank'), rotationDays: column('days'), alone: column('alone')};
});

module.exports = {cardsOf, presentLeague};
