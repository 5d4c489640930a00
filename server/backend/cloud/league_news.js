// Announcements of a league's owner to its players, by season.
const {MASTER, signedIn, wrong, refuse} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, Whole} = require('./forms');
const {find, byId, inTurn} = require('./records');
const {askedLeague, manages} = require('./league_records');
const {rotationAt} = require('./rotations');
const {sql} = require('../sql');

// Letters; posts; posts shown of one season, since some seasons never end.
const LONGEST = 500, MOST_A_DAY = 20, MOST_SHOWN = 200;
const REACTIONS = ['thumb', 'flame'];

const count = (post, reaction) => Object.values(post.get('reactions')).filter(one => one === reaction).length;
const row = (request, post) => ({
  id: post.id, authorName: post.get('author')?.get('username') ?? '', message: post.get('message'), ...(post.get('change') && {change: post.get('change')}), createdAt: post.createdAt.getTime(),
  thumbCount: count(post, 'thumb'), flameCount: count(post, 'flame'),
  ...(request.user && post.get('reactions')[request.user.id] && {myReaction: post.get('reactions')[request.user.id]}),
});

// A season's posts, newest first.
const postsIn = (league, rotationStart) => find('LevelGroupPost', 'WHERE "leagueId" = $1 AND "rotationStart" = $2 ORDER BY "createdAt" DESC LIMIT $3', [league.id, rotationStart, MOST_SHOWN], 'author');

// The seasons with posts, newest first. The present one is always listed.
async function seasonsOf(league) {
  const told = await sql('SELECT DISTINCT "rotationStart" AS start FROM "LevelGroupPost" WHERE "leagueId" = $1', [league.id]);
  const starts = [...new Set([rotationAt(league).start, ...told.map(one => one.start)])].sort((a, b) => b - a);
  return starts.map((start, index) => ({
    number: starts.length - index, start: start || league.createdAt.getTime(), ...(index > 0 && {end: rotationAt(league, start).end ?? starts[index - 1]}),
    rotation: start,
  }));
}
const shown = ({rotation, ...season}) => season;

async function newsOf(request, league) {
  const seasons = await seasonsOf(league), posts = await postsIn(league, seasons[0].rotation);
  return {seasons: seasons.map(shown), announcements: posts.map(post => row(request, post))};
}

// The game posts again if it got no answer, and so does its player. Nobody means to say the same twice within minutes.
const SAME_POST = 10 * 60 * 1000;

define('PostLevelGroupAnnouncement', account, perMinute(30), {levelGroupId: Id, message: Text(LONGEST)}, async request => {
  const league = await askedLeague(request), message = request.params.message.trim(), rotationStart = rotationAt(league).start;
  if (!manages({user: signedIn(request)}, league)) refuse('Only the owner of a league can do that.');
  if (!message) wrong('An announcement needs some words.');
  return inTurn(`news ${league.id}`, async () => {
    const [last] = await find('LevelGroupPost', 'WHERE "leagueId" = $1 ORDER BY "createdAt" DESC LIMIT 1', [league.id], 'author');
    if (last?.get('message') === message && Date.now() - last.createdAt < SAME_POST) return row(request, last);
    const [{today, season}] = await sql(`
      SELECT count(*) FILTER (WHERE "createdAt" > $2)::int AS today, count(*) FILTER (WHERE "rotationStart" = $3)::int AS season
      FROM "LevelGroupPost" WHERE "leagueId" = $1`, [league.id, new Date(Date.now() - 24 * 3600 * 1000), rotationStart]);
    if (today >= MOST_A_DAY) wrong('That is enough for today.');
    const post = await new Parse.Object('LevelGroupPost', {leagueId: league.id, author: request.user, message, rotationStart, reactions: {}}).save(null, MASTER);
    return {...row(request, post), ...(!season && {season: shown((await seasonsOf(league))[0])})};
  });
});

define('GetLevelGroupSeasonAnnouncements', anybody, perMinute(300), {levelGroupId: Id, season: Whole}, async request => {
  const league = await askedLeague(request), season = (await seasonsOf(league)).find(one => one.number === request.params.season);
  return {announcements: season ? (await postsIn(league, season.rotation)).map(post => row(request, post)) : []};
});

define('SetLevelGroupAnnouncementReaction', account, perMinute(120), {announcementId: Id, reaction: Words(10)}, request => {
  const user = signedIn(request).id, {announcementId: id, reaction} = request.params;
  return inTurn(`post ${id}`, async () => {
    const post = await byId('LevelGroupPost', id), {[user]: dropped, ...others} = post.get('reactions');
    await post.save({reactions: REACTIONS.includes(reaction) ? {...others, [user]: reaction} : others}, MASTER);
    const {thumbCount, flameCount, myReaction} = row(request, post);
    return {thumbCount, flameCount, ...(myReaction && {myReaction})};
  });
});

module.exports = {newsOf};
