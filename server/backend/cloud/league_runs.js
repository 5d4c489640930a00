// Runs in a league, and the prizes for its first three.
const {MASTER, signedIn, wrong, refuse, text, optionalText, entries, whole} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Id, Words, Decimal, Count, Whole, Flag, Upload, Maybe, Table} = require('./forms');
const {findAll, inTurn, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {given} = require('../files');
const {boardOf, isTimed, lead, isPossible} = require('./scores');
const {leaguesByIds, askedLeague, eventOf, eventsIn, progressOf, reachedIn, reached, isOpen} = require('./league_records');
const {levelOf, pointsFor, boardsOf, totalsOf, standingsOf} = require('./league_standings');
const {cardsOf, presentLeague} = require('./leagues');
const {rotationAt} = require('./rotations');

const PODIUM = 3;
const BOARDS_WITH_REPLAYS = 10;  // ranks
const MOST_PLACES = 100;
const MOST_SKIPS = 2;  // in a season

// ---- Standings

define('GetLevelGroupStandings', anybody, perMinute(300), {levelGroupId: Id}, async request => {
  const league = await askedLeague(request), boards = await boardsOf(league, rotationAt(league).start), totals = totalsOf(boards);
  const isOwn = user => Boolean(request.user) && user.id === request.user.id;
  const own = totals.find(entry => isOwn(entry.user)), levels = {};
  for (const {event, place} of eventsIn(league)) {
    const runs = boards.get(event) ?? [], index = runs.findIndex(run => isOwn(run.get('user')));
    if (index >= 0) levels[place] = {rank: index + 1, total: runs.length, levelScore: runs[index].get('LevelScore')};
  }
  return {
    leaderboard: await addLiveries(totals.slice(0, MOST_PLACES).map(({user, points, rank, run}) =>
      ({user: wire(user), Points: points, Rank: rank, TruckOID: run.get('TruckOID'), HorsePower: run.get('HorsePower'), liveryId: run.get('liveryId')}))),
    ...(own && {user: {
      points: own.points, rank: own.rank, total: totals.length,
      gapToFirst: totals[0].points - own.points, gapToNext: (totals[own.rank - 2] ?? own).points - own.points,
    }}),
    levels,
  };
});

define('GetLevelGroupLeader_v1', anybody, perMinute(300), {levelGroupId: Id, level: Id, gamemode: Text(100)}, async request => {
  const league = await askedLeague(request), event = eventOf(text(request, 'level'), text(request, 'gamemode'));
  const [leader] = (await boardsOf(league, rotationAt(league).start)).get(event) ?? [];
  return {leader: leader ? wire(leader, {Rank: 1, Points: pointsFor(1)}) : null};
});

// ---- Progress

const PASSED = {levelGroupId: Id, levelId: Id, levelIndex: Whole, gamemode: Words(100)};
const REACHED = {objectives: Table(50, Flag), bestTime: Whole};

const progressNow = async (user, league) => await progressOf(user, league) ??
  new Parse.Object('LevelGroupProgress', {leagueId: league.id, user, rotationStart: rotationAt(league).start, places: {}, runs: [], claimed: false});

// Its owner may have moved the event since the player opened the league.
async function askedEvent(request, league, progress, levelKey) {
  const level = text(request, levelKey), index = whole(request, 'levelIndex'), mode = optionalText(request, 'gamemode', 200);
  const fits = eventsIn(league).filter(one => one.level === level && (!mode || one.event === eventOf(level, mode)));
  const asked = fits.find(one => one.index === index) ?? fits[0] ?? wrong('This event is no longer part of the league.');
  return await isOpen(league, progress, asked) ? asked : refuse('This event is still locked.');
}

// Objectives that were cleared stay so. What is new is told.
function reach(progress, request, {event, place, index}) {
  const {[event]: known, [place]: knownByPlace, ...others} = progress.get('places'), before = known ?? knownByPlace;
  const objectives = {...before?.objectives}, newly = {};
  for (const [name, isCleared] of entries(request, 'objectives').slice(0, 20)) {
    if (!/^\w{1,30}$/.test(name)) continue;
    if (isCleared === true && !objectives[name]) newly[name] = true;
    objectives[name] = objectives[name] === true || isCleared === true;
  }
  const times = [before?.bestTime, whole(request, 'bestTime')].filter(Boolean);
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

// `allow` throws what speaks against it.
const advance = allow => request => inTurn(`league ${signedIn(request).id}`, async () => {
  const league = await askedLeague(request), progress = await progressNow(request.user, league);
  const asked = await askedEvent(request, league, progress, 'levelId');
  allow(request, league, progress, asked);
  const result = reach(progress, request, asked);
  await progress.save(null, MASTER);
  return result;
});

// Passes over the event that the player has come to, with nothing to show for it. Who asks again, since no answer came, has
// spent one skip.
define('IncrementLevelGroupProgress', account, perMinute(60), PASSED, advance((request, league, progress, {event}) => {
  Object.assign(request.params, {objectives: {}, bestTime: 0});
  if (reachedIn(league, progress).some(([one]) => one.event === event)) return;
  const skips = progress.get('skips') ?? 0;
  if (!rotationAt(league).days || skips >= MOST_SKIPS) refuse('No skips are left in this season.');
  progress.set('skips', skips + 1);
}));
define('PostLevelCompletion_v2', account, perMinute(60), {...PASSED, ...REACHED}, advance((request, league, progress, {index}) => {
  const mode = boardOf(league.get('gameModes')[index]);
  if (isTimed(mode) && !isPossible(mode, whole(request, 'bestTime'))) wrong('No run can reach that.');
}));

// ---- Runs

const MOST_RUNS_KNOWN = 50;  // of a player in a season
const RUN = {
  levelGroupId: Id, level: Id, levelIndex: Whole, gamemode: Text(100), runId: Words(32), rotationStart: Maybe(Decimal), forfeited: Flag, levelScore: Whole, ...REACHED,
  horsepower: Whole, truckoid: Whole, liveryId: Words(100), bestCombo: Whole, skip: Whole, limit: Count(1, MOST_PLACES),
};

// The game sends a run again, with its id, until it has an answer: perhaps days later, when the season is over.
async function knownRun(request, league, runId) {
  const seasons = runId ? await findAll('LevelGroupProgress', {leagueId: league.id, user: request.user}) : [];
  for (const progress of seasons) {
    const run = progress.get('runs')?.find(one => one.id === runId);
    if (run) return {progress, run};
  }
}

// What the run is worth, before anything is stored.
function judge(runs, {user, event, mode, score, id}) {
  const own = runs.findIndex(run => run.get('user').id === user.id), others = runs.filter((run, index) => index !== own);
  const isBest = own < 0 || lead(mode, score, runs[own].get('LevelScore')) > 0;
  const rank = others.filter(run => lead(mode, run.get('LevelScore'), score) >= 0).length + 1;
  return {id, event, score, isPersonalBest: isBest, firstRun: own < 0, placesMovedUp: isBest && own >= 0 ? Math.max(own + 1 - rank, 0) : 0};
}

async function newRun(request, league, id) {
  const {user} = request, mode = boardOf(text(request, 'gamemode')), score = whole(request, 'levelScore'), {start} = rotationAt(league);
  if (Number.isFinite(request.params.rotationStart) && request.params.rotationStart !== start) wrong('The season of this run is over.');
  const progress = await progressNow(user, league), asked = await askedEvent(request, league, progress, 'level');
  if (request.params.forfeited === true || (isTimed(mode) && score === 0))
    return {progress, run: {event: asked.event, isPersonalBest: false, firstRun: false, placesMovedUp: 0}, isForfeited: true};
  if (!isPossible(mode, score)) wrong('No run can reach that.');

  const run = judge((await boardsOf(league, start)).get(asked.event) ?? [], {user, event: asked.event, mode, score, id});
  reach(progress, request, asked);
  await progress.save({runs: [...progress.get('runs') ?? [], run].slice(-MOST_RUNS_KNOWN)}, MASTER);
  await Parse.Object.fromJSON({className: 'LevelGroup', objectId: league.id}).increment('plays').save(null, MASTER);
  return {progress, run};
}

// The judgement is stored first. Should the server end before the score is, the same run finds it so when it comes again.
async function storeScore(request, league, progress, {event, score}) {
  const {user} = request, rotationStart = progress.get('rotationStart'), [, level, mode] = event.match(/^(\S+) (.*)$/);
  const best = ((await boardsOf(league, rotationStart)).get(event) ?? []).find(run => run.get('user').id === user.id);
  if (best && lead(mode, score, best.get('LevelScore')) <= 0) return;
  await (best ?? new Parse.Object('LevelGroupLeaderboards', {leagueId: league.id, place: level, rotationStart, user})).save({
    GameMode: mode, LevelScore: score, HorsePower: whole(request, 'horsepower'), TruckOID: whole(request, 'truckoid'),
    liveryId: optionalText(request, 'liveryId', 100), bestCombo: whole(request, 'bestCombo'), replayUrl: '', scoredAt: Date.now(),
  }, MASTER);
}

async function submit(request) {
  const league = await askedLeague(request), {user} = request, runId = optionalText(request, 'runId', 32);
  const {progress, run, isForfeited} = await knownRun(request, league, runId) ?? await newRun(request, league, runId);
  if (!isForfeited) await storeScore(request, league, progress, run);
  const {event, isPersonalBest, firstRun, placesMovedUp} = run;
  const board = (await boardsOf(league, progress.get('rotationStart'))).get(event) ?? [], rank = board.findIndex(one => one.get('user').id === user.id) + 1;
  const first = whole(request, 'skip');
  return {
    isPersonalBest, firstRun, placesMovedUp, stageRank: rank, stageTotal: board.length, currentLevelIndex: await reached(league, progress),
    levelLeaderboard: board.slice(first, first + whole(request, 'limit', 1, MOST_PLACES)).map((one, index) => wire(one, {Rank: first + index + 1, Points: pointsFor(first + index + 1)})),
    replayBoards: isPersonalBest && rank <= BOARDS_WITH_REPLAYS ? ['league'] : [],
  };
}

define('SubmitLevelGroupRun_v3', account, perMinute(60), RUN, request => inTurn(`league ${signedIn(request).id}`, () => submit(request)));

define('AttachLevelGroupReplay_v1', account, perMinute(60), {levelGroupId: Id, level: Id, gamemode: Text(100), levelScore: Whole, replayFile: Upload}, async request => {
  const league = await askedLeague(request), level = text(request, 'level'), user = signedIn(request);
  const file = await given(request.params.replayFile) ?? wrong('The replay must be uploaded first.');
  const runs = await findAll('LevelGroupLeaderboards', {leagueId: league.id, rotationStart: rotationAt(league).start, user, GameMode: text(request, 'gamemode')});
  const run = runs.find(one => levelOf(one) === level && one.get('LevelScore') === whole(request, 'levelScore'));
  await run?.save({replayUrl: file.url()}, MASTER);
  return {attached: Boolean(run)};
});

// ---- Prizes

define('GetUnclaimedLeaguePodiums', anybody, perMinute(60), {withCardInfo: Flag}, async request => {
  const rewards = [];
  for (const progress of request.user ? await findAll('LevelGroupProgress', {user: request.user, claimed: false}) : []) {
    const [league] = await leaguesByIds([progress.get('leagueId')]), rotationStart = progress.get('rotationStart');
    const {end, days} = league ? rotationAt(league, rotationStart) : {};
    if (league && !(end <= Date.now())) continue;
    const rank = league ? (await standingsOf(league, rotationStart)).find(entry => entry.user.id === request.user.id)?.rank : undefined;
    if (rank <= PODIUM) rewards.push({league, rank, rotationStart, rotationEnd: end, rotationDays: days});
    else await progress.save({claimed: true}, MASTER);  // nothing to ask for again
  }
  const cards = request.params.withCardInfo === true ? await cardsOf(request, rewards.map(one => one.league)) : {};
  return {rewards: rewards.map(({league, ...reward}) => ({levelGroup: presentLeague(league), ...reward})), cards};
});

// The game pays by the answer, so there is one for each player, league and season. If the answer was lost, asking again with
// the same claim id gives the same one.
define('ClaimLevelGroupReward', account, perMinute(60), {levelGroupId: Id, claimId: Words(32), rotationStart: Maybe(Decimal)}, request => inTurn(`league ${signedIn(request).id}`, async () => {
  const league = await askedLeague(request), asked = request.params.rotationStart, claimId = optionalText(request, 'claimId', 32);
  const seasons = await findAll('LevelGroupProgress', {user: request.user, leagueId: league.id});
  const answered = claimId && seasons.find(one => one.get('claimId') === claimId);
  if (answered) return {granted: true, rank: answered.get('rank')};
  const isOpen = one => !one.get('claimed') && rotationAt(league, one.get('rotationStart')).end <= Date.now();
  const progress = seasons.find(one => isOpen(one) && (!Number.isFinite(asked) || one.get('rotationStart') === asked));
  if (!progress) return {granted: false, rank: 0};
  const rank = (await standingsOf(league, progress.get('rotationStart'))).find(entry => entry.user.id === request.user.id)?.rank ?? 0;
  const granted = rank >= 1 && rank <= PODIUM;
  await progress.save({claimed: true, rank, ...(granted && {claimId})}, MASTER);
  return {granted, rank};
}));
