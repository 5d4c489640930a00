// Identifies who sends a request. Accounts are free, so limits also count by address.
const failures = require('./failures');
const {PLAYERS, blockOf} = require('../proxy');

const addressOf = ({ip}) => blockOf(ip);

// ---- Turns

// At most `most` requests of one address work at the same time, and its others wait. Work of the server itself, without a
// request, never waits.
function turnsByAddress(most) {
  const all = new Map();  // by address: {running, waiting}
  return async work => {
    const request = failures.response()?.req, address = request && addressOf(request);
    if (!address) return work();
    if (!all.has(address)) all.set(address, {running: 0, waiting: []});
    const turns = all.get(address);
    if (turns.running < most) turns.running++;
    else await new Promise(resolve => turns.waiting.push(resolve));
    try {
      return await work();
    } finally {
      if (turns.waiting.length) turns.waiting.shift()();  // the next one in line takes this one's place
      else if (--turns.running === 0) all.delete(address);
    }
  };
}

module.exports = {PLAYERS, addressOf, turnsByAddress};
