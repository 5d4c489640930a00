// What all that concerns a league begins with.
const {text, isAdmin, isOwner} = require('./checks');
const {findOne, byId} = require('./records');
const {rotationAt} = require('./rotations');

const manages = (request, league) => isOwner(request, league) || isAdmin(request);
const askedLeague = request => byId('LevelGroup', text(request, 'levelGroupId'));
// The same level may stand at two places of a league.
const places = league => league.get('levelIds').map((id, index) => `${id}#${index}`);

// A player's way through the rotation that runs: an entry for each place that he has reached.
const progressOf = (user, league) => user && findOne('LevelGroupProgress', {leagueId: league.id, user, rotationStart: rotationAt(league).start});
const reached = progress => Object.keys(progress?.get('places') ?? {}).length;

module.exports = {manages, askedLeague, places, progressOf, reached};
