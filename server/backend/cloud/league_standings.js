// What the runs of a rotation add up to: points for the place on each level's board.
const {findAll} = require('./records');
const {eventOf} = require('./league_records');
const {lead} = require('./scores');

const pointsFor = rank => Math.max(11 - rank, 0);  // as the game reckons: ten for the first

// What was stored before now has the level's place behind it.
const levelOf = run => run.get('place').split('#')[0];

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

module.exports = {levelOf, pointsFor, boardsOf, totalsOf, standingsOf};
