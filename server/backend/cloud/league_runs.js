// Players' runs in a league, and their progress from event to event. The prizes are in league_prizes.js.
const {MASTER, signedIn, wrong, refuse} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, Decimal, Count, Whole, Flag, Upload, Maybe, Table} = require('./forms');
const {findAll, inTurn} = require('./records');
const {FIGURES, attachReplay} = require('./ladders');
const {addLiveries} = require('./worn_liveries');
const {given} = require('../files');
const {sql} = require('../sql');
const {boardOf, isTimed, lead, isPossible} = require('./scores');
const {askedLeague, eventOf, eventsIn, progressOf, reachedIn, reached, isOpen} = require('./league_records');
const {pointsFor, eventBoard, standingsOf, resultsOf} = require('./league_standings');
const {countPlay} = require('./levels');
const {makesPopular} = require('./tries');
const {rotationAt} = require('./rotations');
const {isOurs} = require('./courses');

const BOARDS_WITH_REPLAYS = 10;  // the first ranks of a board, whose replays others can race against
const MOST_PLACES = 100;
const MOST_SKIPS = 2;  // events that a player can skip in a season

// ---- Standings

define('GetLevelGroupStandings', anybody, perMinute(300), {levelGroupId: Id}, async request => {
  const league = await askedLeague(request), {user} = request, {start} = rotationAt(league);
  const {places, own} = await standingsOf(league, start, MOST_PLACES, user), results = new Map(own ? await resultsOf(league, start, user) : []);
  return {
    leaderboard: await addLiveries(places.map(({player, username, points, rank, TruckOID, HorsePower, liveryId}) =>
      ({user: {__type: 'Object', className: '_User', objectId: player, username}, Points: points, Rank: rank, TruckOID, HorsePower, liveryId}))),
    ...(own && {user: own}),
    levels: Object.fromEntries(eventsIn(league).filter(({event}) => results.has(event)).map(({event, place}) => [place, results.get(event)])),
  };
});

const withPoints = row => ({...row, Points: pointsFor(row.Rank)});

define('GetLevelGroupLeader_v1', anybody, perMinute(300), {levelGroupId: Id, level: Id, gamemode: Text(100)}, async request => {
  const {level, gamemode} = request.params, league = await askedLeague(request), board = eventBoard(league, rotationAt(league).start, eventOf(level, gamemode));
  return {leader: (await board.rows(0, 1)).map(withPoints)[0] ?? null};
});

// ---- Progress

const PASSED = {levelGroupId: Id, levelId: Id, levelIndex: Whole, gamemode: Words(100)};
const REACHED = {objectives: Table(50, Flag), bestTime: Whole};

const progressNow = async (user, league) => await progressOf(user, league) ??
  new Parse.Object('LevelGroupProgress', {leagueId: league.id, user, rotationStart: rotationAt(league).start, places: {}, runs: [], claimed: false});

// The event that a request means. Its owner may have moved it since the player opened the league.
async function askedEvent(request, league, progress, levelKey) {
  const {[levelKey]: level, levelIndex: index, gamemode: mode} = request.params;
  const fits = eventsIn(league).filter(one => one.level === level && (!mode || one.event === eventOf(level, mode)));
  const asked = fits.find(one => one.index === index) ?? fits[0] ?? wrong('This event is no longer part of the league.');
  return await isOpen(league, progress, asked) ? asked : refuse('This event is still locked.');
}

// Notes what the player has achieved in an event. A cleared objective stays cleared. The answer names the newly cleared
// ones.
function reach(progress, request, {event, place, index}) {
  const {[event]: known, [place]: knownByPlace, ...others} = progress.get('places'), before = known ?? knownByPlace;
  const objectives = {...before?.objectives}, newly = {};
  for (const [name, isCleared] of Object.entries(request.params.objectives).slice(0, 20)) {
    if (!/^\w{1,30}$/.test(name)) continue;
    if (isCleared && !objectives[name]) newly[name] = true;
    objectives[name] = objectives[name] === true || isCleared;
  }
  const times = [before?.bestTime, request.params.bestTime].filter(Boolean);
  const bestTime = times.length ? Math.min(...times) : 0;
  progress.set('places', {...others, [event]: {levelIndex: index, bestTime, objectives}});
  return {newlyCleared: newly, totalCleared: Object.values(objectives).filter(Boolean).length, bestTime, unlockedNext: !before};
}

// An entry for each event that the player has reached, by "level#index".
define('GetLevelGroupProgress', account, perMinute(300), {levelGroupId: Id}, async request => {
  const league = await askedLeague(request), progress = await progressOf(signedIn(request), league), {start, days} = rotationAt(league);
  const metadata = Object.fromEntries(reachedIn(league, progress).map(([{place, index}, how]) => [place, {...how, levelIndex: index}]));
  return {rotationStart: days ? start : 0, metadata, skips: progress?.get('skips') ?? 0};
});

// `allow` throws if the player may not advance.
const advance = allow => request => inTurn(`league ${signedIn(request).id}`, async () => {
  const league = await askedLeague(request), progress = await progressNow(request.user, league);
  const asked = await askedEvent(request, league, progress, 'levelId');
  allow(request, league, progress, asked);
  const result = reach(progress, request, asked);
  await progress.save(null, MASTER);
  return result;
});

// Skips the event that the player has come to, without a result. A request that is repeated because its answer was lost uses
// up only one skip.
define('IncrementLevelGroupProgress', account, perMinute(60), PASSED, advance((request, league, progress, {event}) => {
  Object.assign(request.params, {objectives: {}, bestTime: 0});
  if (reachedIn(league, progress).some(([one]) => one.event === event)) return;
  const skips = progress.get('skips') ?? 0;
  if (!rotationAt(league).days || skips >= MOST_SKIPS) refuse('No skips are left in this season.');
  progress.set('skips', skips + 1);
}));
define('PostLevelCompletion_v2', account, perMinute(60), {...PASSED, ...REACHED}, advance((request, league, progress, {index}) => {
  const mode = boardOf(league.get('gameModes')[index]);
  if (isTimed(mode) && !isPossible(mode, request.params.bestTime)) wrong('No run can reach that.');
}));

// ---- Runs

const MOST_RUNS_KNOWN = 50;  // the number of runs that are remembered for each player and season
const RUN = {
  levelGroupId: Id, level: Id, levelIndex: Whole, gamemode: Text(100), runId: Words(32), rotationStart: Maybe(Decimal), forfeited: Flag, ...FIGURES, ...REACHED,
  skip: Whole, limit: Count(1, MOST_PLACES),
};

// The game sends a run again, with the same id, until it gets an answer: perhaps days later, when the season is over.
async function knownRun(request, league, runId) {
  const seasons = runId ? await findAll('LevelGroupProgress', {leagueId: league.id, user: request.user}) : [];
  for (const progress of seasons) {
    const run = progress.get('runs')?.find(one => one.id === runId);
    if (run) return {progress, run};
  }
}

// Compares the run with the player's best, before anything is stored.
async function judge(board, {user, event, mode, score, id}) {
  const own = await board.runOf(user), isBest = !own || lead(mode, score, own.get('LevelScore')) > 0;
  const placesMovedUp = isBest && own ? await board.rankOf(own) - await board.rankAt(score) : 0;
  return {id, event, score, isPersonalBest: isBest, firstRun: !own, placesMovedUp: Math.max(placesMovedUp, 0)};
}

async function newRun(request, league, id) {
  const {user} = request, {gamemode, levelScore: score, rotationStart, forfeited} = request.params, mode = boardOf(gamemode), {start} = rotationAt(league);
  if (rotationStart !== undefined && rotationStart !== start) wrong('The season of this run is over.');
  const progress = await progressNow(user, league), asked = await askedEvent(request, league, progress, 'level');
  if (forfeited || (isTimed(mode) && score === 0)) {
    // Giving up brings no points, but opens the next event. Otherwise an event that nobody can finish would block a league
    // of players' levels for everybody. Our own courses can be finished, and players can skip them.
    if (!await isOurs(league)) {
      reach(progress, {params: {objectives: {}, bestTime: 0}}, asked);
      await progress.save(null, MASTER);
    }
    return {progress, run: {event: asked.event, isPersonalBest: false, firstRun: false, placesMovedUp: 0}, isForfeited: true};
  }
  if (!isPossible(mode, score)) wrong('No run can reach that.');

  const run = await judge(eventBoard(league, start, asked.event), {user, event: asked.event, mode, score, id});
  reach(progress, request, asked);
  await progress.save({runs: [...progress.get('runs') ?? [], run].slice(-MOST_RUNS_KNOWN), ...(run.isPersonalBest && {scoredAt: Date.now()})}, MASTER);
  if (makesPopular(league.id, request)) await sql('UPDATE "LevelGroup" SET plays = plays + 1 WHERE "objectId" = $1', [league.id]);
  await countPlay(request.params.level, request);
  return {progress, run};
}

async function submit(request) {
  const league = await askedLeague(request), {runId, skip, limit} = request.params;
  const {progress, run, isForfeited} = await knownRun(request, league, runId) ?? await newRun(request, league, runId);
  const {event, score, isPersonalBest, firstRun, placesMovedUp} = run, board = eventBoard(league, progress.get('rotationStart'), event);
  // The comparison with the player's best has been stored already. So if the server stops before it stores the score, the
  // same run gets the same answer when it is sent again.
  if (!isForfeited) await board.take(request.user, {...request.params, levelScore: score}, {scoredAt: Date.now()});
  const own = await board.runOf(request.user), rank = own ? await board.rankOf(own) : 0;
  return {
    isPersonalBest, firstRun, placesMovedUp, stageRank: rank, stageTotal: await board.total(), currentLevelIndex: await reached(league, progress),
    levelLeaderboard: (await board.rows(skip, limit)).map(withPoints),
    replayBoards: isPersonalBest && rank <= BOARDS_WITH_REPLAYS ? ['league'] : [],
  };
}

define('SubmitLevelGroupRun_v3', account, perMinute(60), RUN, request => inTurn(`league ${signedIn(request).id}`, () => submit(request)));

define('AttachLevelGroupReplay_v1', account, perMinute(60), {levelGroupId: Id, level: Id, gamemode: Text(100), levelScore: Whole, replayFile: Upload}, async request => {
  const {level, gamemode, levelScore, replayFile} = request.params, league = await askedLeague(request);
  const file = await given(replayFile) ?? wrong('The replay must be uploaded first.');
  const run = await eventBoard(league, rotationAt(league).start, eventOf(level, gamemode)).runOf(request.user);
  const isIt = run?.get('LevelScore') === levelScore;
  if (isIt) await attachReplay(run, file);
  return {attached: isIt};
});
