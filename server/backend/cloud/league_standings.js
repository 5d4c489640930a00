// A season's standings: the first ten of each event's board get points, and the players are ranked by their sums. So only a
// few players have any points, however many race. All others follow, ordered by when they set their latest best run.
const {boardOf} = require('./scores');
const {isOurs} = require('./courses');
const {Ladder} = require('./ladders');
const {boardOf: nameOfBoard, total, before} = require('../run_counts');
const {order} = require('../schema');
const {sql} = require('../sql');

const MOST_POINTS = 10;  // for the first rank, as in the game; the tenth gets one point
const pointsFor = rank => Math.max(MOST_POINTS + 1 - rank, 0);

// The board of an event, such as "aBcDeFgHiJ Freestyle".
function eventBoard(league, rotationStart, event) {
  const [, place, GameMode] = event.match(/^(.*?) (.*)$/s);
  return new Ladder('LevelGroupLeaderboards', {leagueId: league.id, rotationStart, place, GameMode});
}

const SEASON = '"leagueId" = $1 AND "rotationStart" = $2';
const BEST = `ORDER BY ${order.run}, "scoredAt"`;

// The players with points, best first; of players with equal points, the one who reached them first leads. Events that the
// owner has removed still count: players keep their points until the season ends. So the events are read from the runs, and
// each is found by one look into the index.
const leadersOf = (league, rotationStart) => sql(`
  WITH RECURSIVE events AS (
    (SELECT place, "GameMode" AS mode FROM "LevelGroupLeaderboards" WHERE ${SEASON} ORDER BY place, "GameMode" LIMIT 1)
    UNION ALL
    SELECT next.* FROM events, LATERAL (
      SELECT place, "GameMode" FROM "LevelGroupLeaderboards" WHERE ${SEASON} AND (place, "GameMode") > (events.place, events.mode) ORDER BY place, "GameMode" LIMIT 1) next),
  leaders AS (
    SELECT "user" AS player, sum(${MOST_POINTS + 1} - rank)::int AS points
    FROM events, LATERAL (
      SELECT "user", row_number() OVER (${BEST}) AS rank FROM "LevelGroupLeaderboards" WHERE ${SEASON} AND place = events.place AND "GameMode" = events.mode
      ${BEST} LIMIT ${MOST_POINTS}) best
    GROUP BY "user")
  SELECT player, points, "scoredAt" AS since FROM leaders JOIN "LevelGroupProgress" ON ${SEASON} AND "user" = player ORDER BY points DESC, since`, [league.id, rotationStart]);

const RACERS = `FROM "LevelGroupProgress" WHERE ${SEASON} AND "scoredAt" > 0`;
const followers = (league, rotationStart, leaders, most) => most <= 0 ? [] : sql(`
  SELECT "user" AS player, 0 AS points, "scoredAt" AS since ${RACERS} AND "user" <> ALL($3) ORDER BY "scoredAt" LIMIT ${most}`,
  [league.id, rotationStart, leaders.map(one => one.player)]);
async function countRacers(league, rotationStart, before = Number.MAX_SAFE_INTEGER) {
  const [{count}] = await sql(`SELECT count(*)::int AS count ${RACERS} AND "scoredAt" < $3`, [league.id, rotationStart, before]);
  return count;
}

async function rankAmong(leaders, league, rotationStart, user) {
  const index = leaders.findIndex(one => one.player === user.id);
  if (index >= 0) return index + 1;
  const [own] = await sql(`SELECT "scoredAt" AS since ${RACERS} AND "user" = $3`, [league.id, rotationStart, user.id]);
  return own && 1 + await countRacers(league, rotationStart, own.since) + leaders.filter(one => one.since >= own.since).length;
}
// Anybody can found a league of players' levels, so a player who races alone there wins no prize. `progress` is the player's
// season. A rival without points implies that ten players have points, so it is enough to look at the leaders.
const isContest = async (league, progress, leaders) => leaders.length > 1 || progress.hadRival || isOurs(league);

// The player's rank in the league; undefined if they have no run there.
const rankIn = async (league, rotationStart, user) => rankAmong(await leadersOf(league, rotationStart), league, rotationStart, user);

// The first `most` players, with their names and the truck of their latest run, and how `user` stands, if they have any run.
async function standingsOf(league, rotationStart, most, user) {
  const leaders = await leadersOf(league, rotationStart);
  const first = [...leaders, ...await followers(league, rotationStart, leaders, most - leaders.length)].slice(0, most);
  const details = await sql(`
    SELECT username, latest.* FROM unnest($3::text[]) player JOIN "_User" ON "objectId" = player, LATERAL (
      SELECT "user", "TruckOID", "HorsePower", "liveryId" FROM "LevelGroupLeaderboards" WHERE "user" = player AND ${SEASON} ORDER BY "scoredAt" DESC LIMIT 1) latest`,
    [league.id, rotationStart, first.map(one => one.player)]);
  const byPlayer = new Map(details.map(one => [one.user, one]));
  const places = first.map((one, index) => ({...one, ...byPlayer.get(one.player), rank: index + 1})).filter(one => byPlayer.has(one.player));

  const rank = user && await rankAmong(leaders, league, rotationStart, user);
  if (!rank) return {places};
  const pointsAt = place => leaders[place - 1]?.points ?? 0, points = pointsAt(rank);
  return {places, own: {points, rank, total: await countRacers(league, rotationStart), gapToFirst: pointsAt(1) - points, gapToNext: pointsAt(Math.max(rank - 1, 1)) - points}};
}

// A player's runs, as [event, {rank, total, levelScore}].
async function resultsOf(league, rotationStart, user) {
  const onBoard = `${SEASON} AND place = own.place AND "GameMode" = own.mode`;
  const runs = await sql(`
    SELECT place, mode, "levelScore", ${total('own.board')} AS total, 1 + ${before('LevelGroupLeaderboards', onBoard, 'own.board', 'worth', 'since')} AS rank
    FROM (SELECT place, "GameMode" AS mode, "LevelScore" AS "levelScore", ${order.run} AS worth, "scoredAt" AS since, ${nameOfBoard('LevelGroupLeaderboards')} AS board
          FROM "LevelGroupLeaderboards" WHERE ${SEASON} AND "user" = $3) own`, [league.id, rotationStart, user.id]);
  return runs.map(({place, mode, ...result}) => [`${place} ${boardOf(mode)}`, result]);
}

module.exports = {pointsFor, eventBoard, leadersOf, isContest, rankIn, standingsOf, resultsOf};
