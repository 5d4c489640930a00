// Names for the sessions of a world. Nobody can guess or invent one: each is signed, so the backend recognises its own names
// even after it has forgotten the session.
const {createHmac, randomBytes, timingSafeEqual} = require('node:crypto');

const SIGNS = 12;  // the length of the random part and of the signature, which follow the world's id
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
