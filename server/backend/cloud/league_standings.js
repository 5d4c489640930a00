// What the runs of a season add up to: points for the place on each event's board.
const {boardOf, isTimed, BOARDS} = require('./scores');
const {Ladder} = require('./ladders');
const {sql} = require('../sql');

const MOST_POINTS = 10;  // as the game reckons: ten for an event's first, one for the tenth
const pointsFor = rank => Math.max(MOST_POINTS + 1 - rank, 0);

// The runs of an event, such as "aBcDeFgHiJ Freestyle".
function eventBoard(league, rotationStart, event) {
  const [, place, GameMode] = event.match(/^(\S+) (.*)$/);
  return new Ladder('LevelGroupLeaderboards', {leagueId: league.id, rotationStart, place, GameMode});
}

// Also of events that the league has no more: whoever won points there keeps them until the season ends.
const RUNS = `
  SELECT "user", place, "GameMode", "LevelScore", "scoredAt", count(*) OVER (PARTITION BY place, "GameMode")::int AS total,
         row_number() OVER (PARTITION BY place, "GameMode" ORDER BY CASE WHEN "GameMode" = ANY($3) THEN "LevelScore" ELSE -"LevelScore" END, "scoredAt")::int AS rank
  FROM "LevelGroupLeaderboards" WHERE "leagueId" = $1 AND "rotationStart" = $2`;
const valuesOf = (league, rotationStart) => [league.id, rotationStart, BOARDS.filter(isTimed)];

// The first `most` players and `user`, with the truck of their latest run. Of players with equal points, the one who had them first leads.
const standingsOf = (league, rotationStart, most, user) => sql(`
  WITH totals AS (SELECT "user" AS player, sum(greatest(${MOST_POINTS + 1} - rank, 0))::int AS points, max("scoredAt") AS since FROM (${RUNS}) runs GROUP BY "user"),
  ranked AS (
    SELECT *, row_number() OVER best::int AS rank, lag(points) OVER best AS "pointsBefore", first_value(points) OVER best AS "mostPoints", count(*) OVER ()::int AS total
    FROM totals WINDOW best AS (ORDER BY points DESC, since))
  SELECT ranked.*, username, "TruckOID", "HorsePower", "liveryId" FROM ranked JOIN "_User" ON "objectId" = player, LATERAL (
    SELECT "TruckOID", "HorsePower", "liveryId" FROM "LevelGroupLeaderboards"
    WHERE "user" = player AND "leagueId" = $1 AND "rotationStart" = $2 ORDER BY "scoredAt" DESC LIMIT 1) latest
  WHERE rank <= $4 OR player = $5 ORDER BY rank`, [...valuesOf(league, rotationStart), most, user?.id]);

// Undefined for who has no run there.
const rankIn = async (league, rotationStart, user) => (await standingsOf(league, rotationStart, 0, user))[0]?.rank;

// A player's runs, as [event, {rank, total, levelScore}].
async function resultsOf(league, rotationStart, user) {
  const runs = await sql(`SELECT place, "GameMode" AS mode, rank, total, "LevelScore" AS "levelScore" FROM (${RUNS}) runs WHERE "user" = $4`, [...valuesOf(league, rotationStart), user.id]);
  return runs.map(({place, mode, ...result}) => [`${place} ${boardOf(mode)}`, result]);
}

module.exports = {pointsFor, eventBoard, standingsOf, rankIn, resultsOf};
