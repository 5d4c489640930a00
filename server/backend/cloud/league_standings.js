// What the runs of a rotation add up to: points for the place on each level's board.
const {findAll} = require('./records');
const {eventOf} = require('./league_records');
const {lead} = require('./scores');

const pointsFor = rank => Math.max(11 - rank, 0);  // as the game reckons: ten for the first

// What was stored before now has the level's place behind it.
const levelOf = run => run.get('place').split('#')[0];

const timeOf = run => run.get('scoredAt') ?? run.updatedAt.getTime();  // its replay came later

// Of each event the runs, best first; of equal ones the earlier leads. Also of events that the league has no more: whoever won
// points there keeps them until the season ends.
async function boardsOf(league, rotationStart) {
  const boards = new Map();
  for (const run of await findAll('LevelGroupLeaderboards', {leagueId: league.id, rotationStart}, 'user'))
    if (run.get('user')) {
      const event = eventOf(levelOf(run), run.get('GameMode'));
      boards.set(event, [...boards.get(event) ?? [], run]);
    }
  for (const runs of boards.values())
    runs.sort((a, b) => lead(b.get('GameMode'), b.get('LevelScore'), a.get('LevelScore')) || timeOf(a) - timeOf(b));
  return boards;
}

// Of players with equal points, the one who had them first leads.
function totalsOf(boards) {
  const players = new Map();
  for (const runs of boards.values())
    runs.forEach((run, index) => {
      const user = run.get('user'), {points, run: latest} = players.get(user.id) ?? {points: 0, run};
      players.set(user.id, {user, points: points + pointsFor(index + 1), run: timeOf(run) > timeOf(latest) ? run : latest});
    });
  const sorted = [...players.values()].sort((a, b) => b.points - a.points || timeOf(a.run) - timeOf(b.run));
  return sorted.map((entry, index) => ({...entry, rank: index + 1}));
}

const standingsOf = async (league, rotationStart) => totalsOf(await boardsOf(league, rotationStart));

module.exports = {levelOf, pointsFor, boardsOf, totalsOf, standingsOf};
