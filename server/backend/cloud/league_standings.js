// What the runs of a rotation add up to: points for the place on each level's board.
const {findAll} = require('./records');
const {lead} = require('./scores');

const POINTS = [100, 80, 65, 55, 50, 45, 40, 36, 32, 30];  // by rank; whoever comes later gets something for having come
const LEAST_POINTS = 10;

const pointsFor = rank => POINTS[rank - 1] ?? LEAST_POINTS;

// Of each place the runs, best first; of equal ones the earlier leads.
async function boardsOf(league, rotationStart) {
  const boards = new Map();
  for (const run of await findAll('LevelGroupLeaderboards', {leagueId: league.id, rotationStart}, 'user'))
    if (run.get('user')) boards.set(run.get('place'), [...boards.get(run.get('place')) ?? [], run]);
  for (const runs of boards.values())
    runs.sort((a, b) => lead(b.get('GameMode'), b.get('LevelScore'), a.get('LevelScore')) || a.updatedAt - b.updatedAt);
  return boards;
}

function totalsOf(boards) {
  const players = new Map();
  for (const runs of boards.values())
    runs.forEach((run, index) => {
      const user = run.get('user'), entry = players.get(user.id) ?? {user, points: 0};
      players.set(user.id, {...entry, points: entry.points + pointsFor(index + 1), run});
    });
  const sorted = [...players.values()].sort((a, b) => b.points - a.points || a.run.updatedAt - b.run.updatedAt);
  return sorted.map((entry, index) => ({...entry, rank: index + 1}));
}

const standingsOf = async (league, rotationStart) => totalsOf(await boardsOf(league, rotationStart));

module.exports = {pointsFor, boardsOf, totalsOf, standingsOf};
