// A level has a board for each game mode and period, with each player's best. The board of all time is period 0.
const {MASTER, wrong} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, OneOf, Decimal, Whole, Upload, Maybe, List, PageSize, SLICE} = require('./forms');
const {owned, inTurn} = require('./records');
const {FIGURES, Ladder, scoreOf, attachReplay} = require('./ladders');
const {given} = require('../files');
const {sql} = require('../sql');
const {visibleLevel, countPlay} = require('./levels');
const {BOARDS, isTimed, lead, isPossible} = require('./scores');
const {CADENCES, seasonOf} = require('./seasons');
const {askedLeague, eventOf} = require('./league_records');
const {eventBoard} = require('./league_standings');
const {rotationAt} = require('./rotations');

const MOST_SAMPLES = 50;
const BOARD_WITH_REPLAYS = 10;  // ranks that others can race against
const LONGEST_WAIT = 60 * 24 * 3600;  // seconds
const MOST_AHEAD = 100_000_000;  // no run can be better than another by so much

const periodOf = level => seasonOf(level).periodStart ?? 0;

const boardOf = (level, GameMode, period = periodOf(level)) => new Ladder('Leaderboards', {levelId: level.id, period, GameMode});
const askedBoard = async request => boardOf(await visibleLevel(request, 'levelId'), request.params.gamemode);
const slice = ({params: {skip, limit}}, board) => board.rows(skip, limit);

// Games know the board that wants a replay by this name, and give it back.
const nameOf = period => `level ${period}`;
const periodIn = boards => Number(boards.map(name => name.match(/^level (\d+)$/)?.[1]).find(Boolean));

// A run that the server couldn't take counts for the season in which it was driven. Nobody goes back to a season that ended
// long ago, or before they had their account: such a run counts as new.
function drivenAt({user, params: {waited}}) {
  const at = Date.now() - waited * 1000;
  return waited <= LONGEST_WAIT && at >= user.createdAt ? at : Date.now();
}

// Nobody can check when a run was really driven. So whoever was first when a season ended stays it. Better runs that come later keep
// their scores, but rank just behind what led then, the best of them first. If nobody had driven, there is no place to defend.
async function figuresAfter(board, {user, params: {levelScore: drivenScore}}, end) {
  const first = await board.first(), mode = board.place.GameMode;
  const held = first && first.createdAt < end ? Math.round(first.get('LevelScore')) : drivenScore, ahead = lead(mode, drivenScore, held);
  if (ahead <= 0) return {LevelScore: drivenScore, drivenScore};
  // Less than a point or millisecond, so nobody else comes in between
  const behind = first.get('user')?.id === user.id ? -0.25 : 1 - ahead / MOST_AHEAD;
  return {LevelScore: held + (isTimed(mode) ? behind : -behind), drivenScore};
}

// All players see the names of a level's boards, so only known names are accepted. `waited`: seconds since the end of the run.
define('PostCommunityLevelScore_v8', account, perMinute(60), {level: Id, gamemode: OneOf(BOARDS), waited: Whole, ...FIGURES}, async request => {
  const {gamemode: mode, levelScore: score} = request.params;
  const user = request.user, level = await visibleLevel(request), season = seasonOf(level, drivenAt(request)), period = season.periodStart ?? 0;
  await countPlay(level.id, request);
  if (isTimed(mode) && score === 0) return {replayBoards: []};  // the player has not finished
  if (!isPossible(mode, score)) wrong('No run can reach that.');
  const board = boardOf(level, mode, period), isOver = period < periodOf(level);
  await inTurn(`score ${user.id}`, async () => board.take(user, request.params, {
    cadence: season.cadence ?? '', periodEnd: season.nextRolloverAt ?? 0, ...isOver && await figuresAfter(board, request, season.nextRolloverAt),
  }));
  // The player's best may also be this very run, if it was sent before and the line broke ahead of its replay.
  const best = await board.runOf(user), lacksReplay = best && scoreOf(best) === score && !best.get('replayUrl');
  return {replayBoards: lacksReplay && await board.rankOf(best) <= BOARD_WITH_REPLAYS ? [nameOf(period)] : []};
});

// Sent after the score, for the boards that the answer named.
define('AttachLeaderboardReplay_v1', account, perMinute(60), {level: Id, gamemode: Text(100), levelScore: Whole, boards: List(30, Words(100)), replayFile: Upload}, async request => {
  const {gamemode, levelScore, boards, replayFile} = request.params, level = await visibleLevel(request);
  const file = await given(replayFile) ?? wrong('The replay must be uploaded first.');
  const period = periodIn(boards), run = period >= 0 && await boardOf(level, gamemode, period).runOf(request.user);
  if (!run || scoreOf(run) !== levelScore) return {attached: []};
  await attachReplay(run, file);
  return {attached: [nameOf(period)]};
});

define('GetLevelAllLeaderboardsData_v3', anybody, perMinute(300), {levelId: Id, gamemode: Text(100), ...SLICE}, async request => slice(request, await askedBoard(request)));
define('GetLevelUserLeaderboardData_v2', anybody, perMinute(300), {levelId: Id, gamemode: Text(100)}, async request => (await askedBoard(request)).rowOf(request.user));

// The function exists under two names, for ascending and descending scores. Both do the same, since the mode decides the
// order.
for (const way of ['Ascending', 'Descending'])
  define(`GetNearestLeaderboardsDataFromScoreWithRank${way}_v2`, anybody, perMinute(300), {levelId: Id, gamemode: Text(100), score: Whole, range: PageSize()}, async request =>
    (await askedBoard(request)).around(request.params.score, request.params.range));

// A board in a league: the event's, in the present season.
async function askedLadder(request) {
  const {levelId, gamemode, levelGroupId} = request.params;
  if (!levelGroupId) return askedBoard(request);
  const league = await askedLeague(request);
  return eventBoard(league, rotationAt(league).start, eventOf(levelId, gamemode));
}

define('GetLevelScoreDistribution_v1', anybody, perMinute(300), {levelId: Id, gamemode: Text(100), levelGroupId: Maybe(Id)}, async request => ({points: await (await askedLadder(request)).samples(MOST_SAMPLES)}));

// ---- Seasons

const ownerOfLevels = request => Promise.all(request.params.levelIds.map(id => owned(request, 'PublishedLevel', id)));

define('SetLevelLeaderboardSeasons', ownerOfLevels, perMinute(30), {levelIds: List(100, Id), cadence: OneOf(CADENCES)}, async (request, levels) => {
  for (const level of levels) {
    const start = new Date(periodOf(level) || Date.now());
    await level.save({SeasonalLeaderboard: true, LeaderboardRollover: request.params.cadence, LeaderboardPeriodStart: start}, MASTER);
  }
  return levels.map(level => seasonOf(level));
});

// The seasons that are over and have any scores, newest first. Each ended when it was to, or when the next began.
async function pastPeriods(level) {
  let next = periodOf(level);
  const latest = before => `(
    SELECT period, "periodEnd" AS "end", cadence FROM "Leaderboards" WHERE "levelId" = $1 AND period > 0 AND period < ${before} ORDER BY period DESC LIMIT 1)`;
  const seasons = await sql(`
    WITH RECURSIVE seasons AS (${latest('$2')} UNION ALL SELECT earlier.* FROM seasons, LATERAL ${latest('seasons.period')} earlier)
    SELECT * FROM seasons ORDER BY period DESC`, [level.id, next]);
  return seasons.map(({period, end, cadence}) => {
    const periodEnd = Math.min(end || next, next);
    next = period;
    return {periodStart: period, periodEnd, cadence};
  });
}

define('GetLevelLeaderboardPeriods', anybody, perMinute(300), {levelId: Id, ...SLICE}, async request => {
  const level = await visibleLevel(request, 'levelId'), {skip, limit} = request.params;
  return {current: seasonOf(level), periods: (await pastPeriods(level)).slice(skip, skip + limit)};
});

async function modesWithScores(level, period) {
  const modes = await sql(`
    SELECT mode FROM unnest($3::text[]) mode WHERE EXISTS (SELECT FROM "Leaderboards" WHERE "levelId" = $1 AND period = $2 AND "GameMode" = mode)
    ORDER BY mode`, [level.id, period, BOARDS]);
  return modes.map(one => one.mode);
}

define('GetLevelPeriodLeaderboardData_v2', anybody, perMinute(300), {levelId: Id, periodStart: Decimal, gamemode: Words(100), ...SLICE}, async request => {
  const level = await visibleLevel(request, 'levelId');
  const period = request.params.periodStart;
  const modes = await modesWithScores(level, period), gamemode = request.params.gamemode || modes[0];
  if (!gamemode) return {modes, rows: [], user: null};
  const board = boardOf(level, gamemode, period);
  return {gamemode, modes, rows: await slice(request, board), user: await board.rowOf(request.user)};
});
