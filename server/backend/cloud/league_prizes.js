// Prizes for the first three of a league's season. The game pays out what this server answers.
//
// Anybody can found leagues, and race there alone or against their own second accounts. So leagues of players pay nothing
// without a rival, and only one first, one second and one third prize a day to each player. Further prizes can be claimed on
// the next day.
const {MASTER} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Id, Words, Decimal, Flag, Maybe} = require('./forms');
const {findAll, inTurn} = require('./records');
const {leaguesByIds, askedLeague} = require('./league_records');
const {leadersOf, isContest} = require('./league_standings');
const {cardsOf, presentLeague} = require('./league_lists');
const {DAY, rotationAt} = require('./rotations');
const {isOurs} = require('./courses');

const PODIUM = 3;

// The player's rank in a season that is over; 0: no prize.
async function placeIn(league, progress, user) {
  const leaders = await leadersOf(league, progress.get('rotationStart')), rank = 1 + leaders.findIndex(one => one.player === user.id);
  return rank <= PODIUM && await isContest(league, progress.attributes, leaders) ? rank : 0;
}

const today = () => Math.floor(Date.now() / DAY);
// For each rank, the day on which the player last got that prize from a league of players.
const prizeDays = async user => (await user.fetch(MASTER)).get('prizeDays') ?? {};

define('GetUnclaimedLeaguePodiums', anybody, perMinute(60), {withCardInfo: Flag}, async ({user, params: {withCardInfo}, ...request}) => {
  if (!user) return {rewards: [], cards: {}};
  const seasons = (await findAll('LevelGroupProgress', {user, claimed: false})).toSorted((one, other) => one.createdAt - other.createdAt), rewards = [];
  const leagues = new Map((await leaguesByIds(seasons.map(one => one.get('leagueId')))).map(league => [league.id, league]));
  const days = {...await prizeDays(user)};
  const ends = [];  // when the present seasons end
  let waits = false;
  for (const progress of seasons) {
    const league = leagues.get(progress.get('leagueId')), rotationStart = progress.get('rotationStart');
    const {end: rotationEnd, days: rotationDays} = league ? rotationAt(league, rotationStart) : {};
    if (league && !(rotationEnd <= Date.now())) {
      if (rotationEnd) ends.push(rotationEnd);
      continue;
    }
    const rank = league ? await placeIn(league, progress, user) : 0, counts = rank > 0 && !await isOurs(league);
    if (!rank) await progress.save({claimed: true}, MASTER);  // the player has won nothing, so the game needn't ask again
    else if (!counts || days[rank] !== today()) rewards.push({league, rank, rotationStart, rotationEnd, rotationDays});
    else waits = true;
    if (counts) days[rank] = today();
  }
  const cards = withCardInfo ? await cardsOf({user, ...request}, rewards.map(one => one.league)) : {};
  return {rewards: rewards.map(({league, ...reward}) => ({levelGroup: presentLeague(league), ...reward})), cards, waits, ends};
});

// Each player gets one prize for a league and season. If the answer was lost, asking again with the same claim id returns
// the same prize.
const CLAIM = {levelGroupId: Id, claimId: Words(32), rotationStart: Maybe(Decimal)};
define('ClaimLevelGroupReward', account, perMinute(60), CLAIM, (request, user) => inTurn(`league ${user.id}`, async () => {
  const league = await askedLeague(request), {claimId, rotationStart: asked} = request.params;
  const seasons = await findAll('LevelGroupProgress', {user, leagueId: league.id});
  const answered = claimId && seasons.find(one => one.get('claimId') === claimId);
  if (answered) return {granted: true, rank: answered.get('rank')};
  const isOpen = one => !one.get('claimed') && rotationAt(league, one.get('rotationStart')).end <= Date.now();
  const progress = seasons.find(one => isOpen(one) && (asked === undefined || one.get('rotationStart') === asked));
  if (!progress) return {granted: false, rank: 0};

  const rank = await placeIn(league, progress, user), counts = rank > 0 && !await isOurs(league);
  const days = await prizeDays(user);
  if (counts && days[rank] === today()) return {granted: false, rank: 0, waits: true};
  if (counts) await user.save({prizeDays: {...days, [rank]: today()}}, MASTER);
  await progress.save({claimed: true, rank, ...(rank && {claimId})}, MASTER);
  return {granted: rank > 0, rank};
}));
