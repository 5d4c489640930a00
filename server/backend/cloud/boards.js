// A level has a board for each game mode and period, with each player's best. The board of all time is period 0.
const {MASTER, wrong, text, optionalText, texts, whole} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, OneOf, Decimal, Count, Whole, Upload, Maybe, List, SLICE} = require('./forms');
const {LARGEST_PAGE, findAll, findOne, owned, inTurn, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {given} = require('../files');
const {visibleLevel} = require('./levels');
const {BOARDS, isTimed, lead, isPossible} = require('./scores');
const {CADENCES, seasonOf} = require('./seasons');
const {askedLeague, eventOf} = require('./league_records');
const {boardsOf} = require('./league_standings');
const {rotationAt} = require('./rotations');

const MOST_SAMPLES = 50;
const BOARD_WITH_REPLAYS = 10;  // ranks that others can race against
const REPLAY_BOARD = 'level';

const periodOf = level => seasonOf(level).periodStart ?? 0;

// Best first, as the game gets them. Of equal scores the earlier one leads.
async function board(level, mode, period = periodOf(level)) {
  const rows = await findAll('Leaderboards', {levelId: level.id, GameMode: mode, period}, 'user');
  rows.sort((a, b) => lead(mode, b.get('LevelScore'), a.get('LevelScore')) || a.updatedAt - b.updatedAt);
  return rows.map((row, index) => wire(row, {Rank: index + 1}));
}

const askedBoard = async request => board(await visibleLevel(request, 'levelId'), text(request, 'gamemode'));
const ownRow = (request, rows) => rows.find(row => request.user && row.user?.objectId === request.user.id) ?? null;

function slice(request, rows) {
  const skip = whole(request, 'skip');
  return rows.slice(skip, skip + whole(request, 'limit', 1, LARGEST_PAGE));
}

define('PostCommunityLevelScore_v8', account, perMinute(60), {level: Id, gamemode: OneOf(BOARDS), levelScore: Whole, horsepower: Whole, truckoid: Whole, liveryId: Words(100), bestCombo: Whole}, async request => {
  const user = request.user, level = await visibleLevel(request), mode = text(request, 'gamemode');
  const score = whole(request, 'levelScore'), season = seasonOf(level);
  if (!BOARDS.includes(mode)) wrong('There is no such board.');  // all players see the names of a level's boards
  await level.increment('HighestPlayCount').save(null, MASTER);
  if (isTimed(mode) && score === 0) return {replayBoards: []};  // not finished
  if (!isPossible(mode, score)) wrong('No run can reach that.');
  const isBest = await inTurn(`score ${user.id}`, async () => {
    const place = {levelId: level.id, GameMode: mode, period: periodOf(level), user};
    const best = await findOne('Leaderboards', place);
    if (best && lead(mode, score, best.get('LevelScore')) <= 0) return false;
    await (best ?? new Parse.Object('Leaderboards', place)).save({
      LevelScore: score, HorsePower: whole(request, 'horsepower'), TruckOID: whole(request, 'truckoid'),
      liveryId: optionalText(request, 'liveryId', 100), cadence: season.cadence ?? '', periodEnd: season.nextRolloverAt ?? 0,
      bestCombo: whole(request, 'bestCombo'), replayUrl: '',
    }, MASTER);
    return true;
  });
  const rank = isBest ? ownRow(request, await board(level, mode)).Rank : Infinity;
  return {replayBoards: rank <= BOARD_WITH_REPLAYS ? [REPLAY_BOARD] : []};
});

// Sent after the score, for the boards that the answer named.
define('AttachLeaderboardReplay_v1', account, perMinute(60), {level: Id, gamemode: Text(100), levelScore: Whole, boards: List(30, Words(100)), replayFile: Upload}, async request => {
  const user = request.user, level = await visibleLevel(request);
  const file = await given(request.params.replayFile) ?? wrong('The replay must be uploaded first.');
  const row = await findOne('Leaderboards', {levelId: level.id, GameMode: text(request, 'gamemode'), period: periodOf(level), user});
  if (!texts(request, 'boards').includes(REPLAY_BOARD) || row?.get('LevelScore') !== whole(request, 'levelScore')) return {attached: []};
  await row.save({replayUrl: file.url()}, MASTER);
  return {attached: [REPLAY_BOARD]};
});

define('GetLevelAllLeaderboardsData_v3', anybody, perMinute(300), {levelId: Id, gamemode: Text(100), ...SLICE}, async request => addLiveries(slice(request, await askedBoard(request))));
define('GetLevelUserLeaderboardData_v2', anybody, perMinute(300), {levelId: Id, gamemode: Text(100)}, async request => (await addLiveries([ownRow(request, await askedBoard(request))]))[0]);

// The name tells how the scores run down the board, which the mode tells as well.
for (const way of ['Ascending', 'Descending']) {
  define(`GetNearestLeaderboardsDataFromScoreWithRank${way}_v2`, anybody, perMinute(300), {levelId: Id, gamemode: Text(100), score: Whole, range: Count(1, LARGEST_PAGE)}, async request => {
    const rows = await askedBoard(request), range = whole(request, 'range', 1, LARGEST_PAGE);
    const better = rows.filter(row => lead(row.GameMode, row.LevelScore, whole(request, 'score')) > 0).length;
    const first = Math.max(Math.min(better - Math.floor(range / 2), rows.length - range), 0);
    return addLiveries(rows.slice(first, first + range));
  });
}

// In a league: of its event, in the season that runs.
async function askedLadder(request) {
  if (!request.params.levelGroupId) return askedBoard(request);
  const league = await askedLeague(request), event = eventOf(text(request, 'levelId'), text(request, 'gamemode'));
  return ((await boardsOf(league, rotationAt(league).start)).get(event) ?? []).map((run, index) => wire(run, {Rank: index + 1, user: wire(run.get('user'))}));
}

define('GetLevelScoreDistribution_v1', anybody, perMinute(300), {levelId: Id, gamemode: Text(100), levelGroupId: Maybe(Id)}, async request => {
  const rows = await askedLadder(request), every = Math.ceil(rows.length / MOST_SAMPLES);
  const samples = rows.filter((row, index) => index % every === 0 || index === rows.length - 1);
  return {points: samples.map(row => ({rank: row.Rank, score: row.LevelScore, name: row.user?.username}))};
});

// ---- Seasons

const ownerOfLevels = request => Promise.all(texts(request, 'levelIds', 100).map(id => owned(request, 'PublishedLevel', id)));

define('SetLevelLeaderboardSeasons', ownerOfLevels, perMinute(30), {levelIds: List(100, Id), cadence: OneOf(CADENCES)}, async (request, levels) => {
  const cadence = text(request, 'cadence');
  if (!CADENCES.includes(cadence)) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'There is no such cadence.');
  for (const level of levels) {
    const start = new Date(periodOf(level) || Date.now());
    await level.save({SeasonalLeaderboard: true, LeaderboardRollover: cadence, LeaderboardPeriodStart: start}, MASTER);
  }
  return levels.map(seasonOf);
});

// The seasons that are over and have any scores, newest first. Each ended when it was to, or when the next began.
async function pastPeriods(level) {
  const rows = await findAll('Leaderboards', {levelId: level.id});
  const samples = new Map(rows.map(row => [row.get('period'), row]));
  let next = periodOf(level);
  return [...samples.keys()].filter(start => start > 0 && start < next).sort((a, b) => b - a).map(periodStart => {
    const row = samples.get(periodStart), periodEnd = Math.min(row.get('periodEnd') || next, next);
    next = periodStart;
    return {periodStart, periodEnd, cadence: row.get('cadence')};
  });
}

define('GetLevelLeaderboardPeriods', anybody, perMinute(300), {levelId: Id, ...SLICE}, async request => {
  const level = await visibleLevel(request, 'levelId');
  return {current: seasonOf(level), periods: slice(request, await pastPeriods(level))};
});

define('GetLevelPeriodLeaderboardData_v2', anybody, perMinute(300), {levelId: Id, periodStart: Decimal, gamemode: Words(100), ...SLICE}, async request => {
  const level = await visibleLevel(request, 'levelId');
  const period = Number.isFinite(request.params.periodStart) ? request.params.periodStart : 0;
  const modes = [...new Set((await findAll('Leaderboards', {levelId: level.id, period})).map(row => row.get('GameMode')))].sort();
  const gamemode = optionalText(request, 'gamemode') || modes[0];
  const rows = gamemode ? await board(level, gamemode, period) : [];
  return {gamemode, modes, rows: await addLiveries(slice(request, rows)), user: ownRow(request, rows)};
});
