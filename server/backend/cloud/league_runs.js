// Runs in a league, and the prizes for its first three.
const {MASTER, signedIn, wrong, text, optionalText, whole} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {findAll, findByIds, inTurn, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {given} = require('../files');
const {boardOf, isTimed, lead, isPossible} = require('./scores');
const {places, askedLeague, progressOf, reached} = require('./league_records');
const {pointsFor, boardsOf, totalsOf, standingsOf} = require('./league_standings');
const {cardsOf} = require('./leagues');
const {rotationAt} = require('./rotations');

const PODIUM = 3;
const BOARDS_WITH_REPLAYS = 10;  // ranks
const MOST_PLACES = 100;

// ---- Standings

define('GetLevelGroupStandings', anybody, perMinute(300), async request => {
  const league = await askedLeague(request), boards = await boardsOf(league, rotationAt(league).start), totals = totalsOf(boards);
  const isOwn = user => Boolean(request.user) && user.id === request.user.id;
  const own = totals.find(entry => isOwn(entry.user)), levels = {};
  for (const [place, runs] of boards) {
    const index = runs.findIndex(run => isOwn(run.get('user')));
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

define('GetLevelGroupLeader_v1', anybody, perMinute(300), async request => {
  const league = await askedLeague(request), level = text(request, 'level'), mode = text(request, 'gamemode');
  const boards = [...await boardsOf(league, rotationAt(league).start)].filter(([place]) => place.startsWith(`${level}#`)).map(([, runs]) => runs[0]);
  const [leader] = boards.filter(run => run.get('GameMode') === mode);
  return {leader: leader ? wire(leader, {Rank: 1, Points: pointsFor(1)}) : null};
});

// ---- Progress

const progressNow = async (user, league) => await progressOf(user, league) ??
  new Parse.Object('LevelGroupProgress', {leagueId: league.id, user, rotationStart: rotationAt(league).start, places: {}, claimed: false});

function placeIn(request, league, levelKey) {
  const place = `${text(request, levelKey)}#${whole(request, 'levelIndex')}`;
  return places(league).includes(place) ? place : wrong('The league has changed. Open it again.');
}

// Objectives that were cleared stay so. What is new is told.
function reach(progress, request, place) {
  const before = progress.get('places')[place], objectives = {...before?.objectives}, newly = {};
  for (const [name, isCleared] of Object.entries(request.params.objectives ?? {}).slice(0, 20)) {
    if (!/^\w{1,30}$/.test(name)) continue;
    if (isCleared === true && !objectives[name]) newly[name] = true;
    objectives[name] = objectives[name] === true || isCleared === true;
  }
  const times = [before?.bestTime, whole(request, 'bestTime')].filter(Boolean);
  const bestTime = times.length ? Math.min(...times) : 0;
  progress.set('places', {...progress.get('places'), [place]: {levelIndex: whole(request, 'levelIndex'), bestTime, objectives}});
  return {newlyCleared: newly, totalCleared: Object.values(objectives).filter(Boolean).length, bestTime, unlockedNext: !before};
}

define('GetLevelGroupProgress', account, perMinute(300), async request => {
  const league = await askedLeague(request), progress = await progressNow(signedIn(request), league);
  return {rotationStart: progress.get('rotationStart'), metadata: progress.get('places')};
});

const advance = levelKey => request => inTurn(`league ${signedIn(request).id}`, async () => {
  const league = await askedLeague(request), progress = await progressNow(request.user, league);
  const result = reach(progress, request, placeIn(request, league, levelKey));
  await progress.save(null, MASTER);
  return result;
});
define('IncrementLevelGroupProgress', account, perMinute(60), advance('levelId'));
define('PostLevelCompletion_v2', account, perMinute(60), advance('levelId'));

// ---- Runs

// The game sends a run again when no answer came: the same id gets the same answer.
const answers = new Map(), MOST_ANSWERS = 1000;
function once(key, work) {
  if (answers.has(key)) return answers.get(key);
  const answer = work();
  answers.set(key, answer);
  answer.catch(() => answers.delete(key));
  if (answers.size > MOST_ANSWERS) answers.delete(answers.keys().next().value);
  return answer;
}

async function submit(request) {
  const league = await askedLeague(request), place = placeIn(request, league, 'level');
  const user = request.user, mode = text(request, 'gamemode'), score = whole(request, 'levelScore');
  const {start} = rotationAt(league), forfeited = request.params.forfeited === true || (isTimed(mode) && score === 0);
  if (mode !== boardOf(league.get('gameModes')[whole(request, 'levelIndex')])) wrong('The league has changed. Open it again.');
  if (!forfeited && !isPossible(mode, score)) wrong('No run can reach that.');

  const progress = await progressNow(user, league);
  const rankIn = runs => runs.findIndex(run => run.get('user').id === user.id) + 1;
  const before = (await boardsOf(league, start)).get(place) ?? [], oldRank = rankIn(before), best = before[oldRank - 1];
  const isBest = !forfeited && (!best || lead(mode, score, best.get('LevelScore')) > 0);
  if (isBest)
    await (best ?? new Parse.Object('LevelGroupLeaderboards', {leagueId: league.id, place, rotationStart: start, user})).save({
      GameMode: mode, LevelScore: score, HorsePower: whole(request, 'horsepower'), TruckOID: whole(request, 'truckoid'),
      liveryId: optionalText(request, 'liveryId', 100), bestCombo: whole(request, 'bestCombo'), replayUrl: '',
    }, MASTER);
  if (!forfeited) {
    reach(progress, request, place);
    await progress.save(null, MASTER);
    await league.increment('plays').save(null, MASTER);
  }
  const now = (await boardsOf(league, start)).get(place) ?? [], rank = rankIn(now), first = whole(request, 'skip');
  return {
    isPersonalBest: isBest, firstRun: !best && !forfeited, placesMovedUp: oldRank ? Math.max(oldRank - rank, 0) : 0,
    stageRank: rank, stageTotal: now.length, currentLevelIndex: await reached(progress),
    levelLeaderboard: now.slice(first, first + whole(request, 'limit', 1, MOST_PLACES)).map((run, index) => wire(run, {Rank: first + index + 1, Points: pointsFor(first + index + 1)})),
    replayBoards: isBest && rank <= BOARDS_WITH_REPLAYS ? ['league'] : [],
  };
}

define('SubmitLevelGroupRun_v3', account, perMinute(60), request => {
  const run = optionalText(request, 'runId', 32) || Math.random();
  return once(`${signedIn(request).id} ${run}`, () => inTurn(`league ${request.user.id}`, () => submit(request)));
});

define('AttachLevelGroupReplay_v1', account, perMinute(60), async request => {
  const league = await askedLeague(request), level = text(request, 'level'), user = signedIn(request);
  const file = await given(request.params.replayFile) ?? wrong('The replay must be uploaded first.');
  const runs = await findAll('LevelGroupLeaderboards', {leagueId: league.id, rotationStart: rotationAt(league).start, user, GameMode: text(request, 'gamemode')});
  const run = runs.find(one => one.get('place').startsWith(`${level}#`) && one.get('LevelScore') === whole(request, 'levelScore'));
  await run?.save({replayUrl: file.url()}, MASTER);
  return {attached: Boolean(run)};
});

// ---- Prizes

define('GetUnclaimedLeaguePodiums', anybody, perMinute(60), async request => {
  const rewards = [];
  for (const progress of request.user ? await findAll('LevelGroupProgress', {user: request.user, claimed: false}) : []) {
    const [league] = await findByIds('LevelGroup', [progress.get('leagueId')], 'Owner'), rotationStart = progress.get('rotationStart');
    const {end, days} = league ? rotationAt(league, rotationStart) : {};
    if (league && !(end <= Date.now())) continue;
    const rank = league ? (await standingsOf(league, rotationStart)).find(entry => entry.user.id === request.user.id)?.rank : undefined;
    if (rank <= PODIUM) rewards.push({league, rank, rotationStart, rotationEnd: end, rotationDays: days});
    else await progress.save({claimed: true}, MASTER);  // nothing to ask for again
  }
  const cards = request.params.withCardInfo === true ? await cardsOf(request, rewards.map(one => one.league)) : {};
  return {rewards: rewards.map(({league, ...reward}) => ({levelGroup: wire(league, {without: ['inviteCode']}), ...reward})), cards};
});

// The game pays by the answer, so there is one for each player, league and rotation.
define('ClaimLevelGroupReward', account, perMinute(60), request => inTurn(`league ${signedIn(request).id}`, async () => {
  const league = await askedLeague(request);
  const open = await findAll('LevelGroupProgress', {user: request.user, leagueId: league.id, claimed: false});
  const isOver = one => rotationAt(league, one.get('rotationStart')).end <= Date.now();
  const asked = request.params.rotationStart;
  const progress = open.filter(isOver).find(one => !Number.isFinite(asked) || one.get('rotationStart') === asked);
  if (!progress) return {granted: false, rank: 0};
  const rank = (await standingsOf(league, progress.get('rotationStart'))).find(entry => entry.user.id === request.user.id)?.rank ?? 0;
  await progress.save({claimed: true}, MASTER);
  return {granted: rank >= 1 && rank <= PODIUM, rank};
}));
