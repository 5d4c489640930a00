// Names for the sessions of a world. Nobody can guess one, and nobody can invent one either: the backend knows its own again, even
// when it has forgotten the session.
const {createHmac, randomBytes, timingSafeEqual} = require('node:crypto');

const SIGNS = 12;  // signs in each half of the name's end, which follows the world's id
const nameOf = (world, chance) => {
  const begin = `world_${world.id}_${chance}`;
  return begin + createHmac('sha256', Parse.masterKey).update(begin).digest('hex').slice(0, SIGNS);
};

const nameSession = world => nameOf(world, randomBytes(SIGNS / 2).toString('hex'));

function isSessionOf(world, name) {
  const given = Buffer.from(name), right = Buffer.from(nameOf(world, name.slice(-2 * SIGNS, -SIGNS)));
  return given.length === right.length && timingSafeEqual(given, right);
}

module.exports = {nameSession, isSessionOf};
