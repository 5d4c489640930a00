// Makes sure that only one process does something at a time, also on other machines. It uses locks in the database, which
// end when their process ends.
const {setTimeout: sleep} = require('node:timers/promises');
const {Shared} = require('./shared');
const {connect} = require('./sql');

// ---- A connection of this process, for its locks

let own;
function open() {
  own ??= connect(() => { own = undefined; });
  own.catch(() => { own = undefined; });
  return own;
}

// Queries run one after the other, since the driver allows only one at a time on a connection.
let last = Promise.resolve();
function ask(text, values) {
  const answer = last.then(async () => (await open())(text, values));
  last = answer.catch(() => {});
  return answer;
}

// ---- Turns

const lock = async key => (await ask('SELECT pg_try_advisory_lock(hashtextextended($1, 0)) AS "isOurs"', [key]))[0].isOurs;
const unlock = key => void ask('SELECT pg_advisory_unlock(hashtextextended($1, 0))', [key]).catch(() => {});

// Runs `work` while no other process runs something for the same key. Within one process, use inTurn() of records.js.
async function alone(key, work) {
  for (let pause = 2; !await lock(key); pause = Math.min(2 * pause, 50)) await sleep(pause);
  try {
    return await work();
  } finally {
    unlock(key);
  }
}

// Runs `work` as soon as fewer than `count` others run under this name.
const places = new Set();  // the places that this process has taken. The database would let it lock the same one twice
async function inPlace(name, count, work) {
  for (;; await sleep(100)) for (let i = 0; i < count; i++) {
    const place = `${name} ${i}`;
    if (places.has(place)) continue;
    places.add(place);
    try {
      if (await lock(place)) return await work().finally(() => unlock(place));
    } finally {
      places.delete(place);
    }
  }
}

// ---- Hourly work, which only one process does

const HOUR = 3600 * 1000;
const done = new Shared('hourly', 0.9 * HOUR);

// `failure`: the beginning of the message if it fails, such as "Unnamed files stay".
function hourly(failure, work) {
  const run = () => alone(`hourly ${failure}`, async () => {
    if (await done.get(failure)) return;
    await done.set(failure, true);
    await work();
  }).catch(error => console.error(`${failure}: ${error.message}`));
  setInterval(run, HOUR).unref();
  setTimeout(run, 1000).unref();  // soon after the server has started
}

module.exports = {alone, inPlace, hourly};
