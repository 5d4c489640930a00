// What all that concerns a league begins with.
const {text, isAdmin, isOwner} = require('./checks');
const {findByIds, findOne, byId} = require('./records');
const {rotationAt} = require('./rotations');

const manages = (request, league) => isOwner(request, league) || isAdmin(request);
const askedLeague = request => byId('LevelGroup', text(request, 'levelGroupId'));
// The same level may stand at two places of a league. Deleted ones keep theirs, or the runs in those behind them lost them.
const places = league => league.get('levelIds').map((id, index) => `${id}#${index}`);

// These without the deleted ones.
async function existing(levelIds) {
  const known = new Set((await findByIds('PublishedLevel', levelIds)).map(level => level.id));
  return levelIds.filter(id => known.has(id));
}

// A player's way through the rotation that runs: an entry for each place that he has reached.
const progressOf = (user, league) => user && findOne('LevelGroupProgress', {leagueId: league.id, user, rotationStart: rotationAt(league).start});
const reached = async progress => (await existing(Object.keys(progress?.get('places') ?? {}).map(place => place.split('#')[0]))).length;

module.exports = {manages, askedLeague, places, existing, progressOf, reached};
