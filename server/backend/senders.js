// Who sends, as far as it can be told: accounts are free, so what somebody may do is counted by address, too.
const failures = require('./failures');

// So many players may share an address, as in a club or at a school. All limits for addresses are reckoned from it.
const PLAYERS = Number(process.env.GRAVELMAW_PLAYERS_PER_ADDRESS) || 8;

// A home has a whole block of IPv6 addresses, so they count as one: of 56 bits, as for the relay.
function addressOf({ip = ''}) {
  const plain = ip.replace(/^::ffff:(?=[\d.]+$)/, '');
  if (!plain.includes(':')) return plain;
  const [head, tail] = plain.split('::'), groups = head.split(':').filter(Boolean);
  if (tail !== undefined) groups.push(...Array(8 - groups.length - tail.split(':').filter(Boolean).length).fill('0'));
  return [...groups.slice(0, 3), groups[3].padStart(4, '0').slice(0, 2)].join(':');
}

// ---- Turns

// At most so many of an address work at once, and the others of that address wait. What the server does by itself needs no turn.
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
