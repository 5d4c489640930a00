// Who does what when several processes could, also on other machines: locks in the database, which end with the process that has them.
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

// One after the other, as the driver asks for it.
let last = Promise.resolve();
function ask(text, values) {
  const answer = last.then(async () => (await open())(text, values));
  last = answer.catch(() => {});
  return answer;
}

// ---- Turns

const lock = async key => (await ask('SELECT pg_try_advisory_lock(hashtextextended($1, 0)) AS "isOurs"', [key]))[0].isOurs;
const unlock = key => void ask('SELECT pg_advisory_unlock(hashtextextended($1, 0))', [key]).catch(() => {});

// While it works, no other process does anything for the same key. In one process, inTurn() of records.js sees to that.
async function alone(key, work) {
  for (let pause = 2; !await lock(key); pause = Math.min(2 * pause, 50)) await sleep(pause);
  try {
    return await work();
  } finally {
    unlock(key);
  }
}

// Does the work when one of so many places is free.
const places = new Set();  // taken by this process: the database would give it the same one twice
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

// ---- What one process does each hour, whichever comes first

const HOUR = 3600 * 1000;
const done = new Shared('hourly', 0.9 * HOUR);

// `failure`: what the operator reads before the reason, as in "Unnamed files stay".
function hourly(failure, work) {
  const run = () => alone(`hourly ${failure}`, async () => {
    if (await done.get(failure)) return;
    await done.set(failure, true);
    await work();
  }).catch(error => console.error(`${failure}: ${error.message}`));
  setInterval(run, HOUR).unref();
  setTimeout(run, 1000).unref();  // once the server answers
}

module.exports = {alone, inPlace, hourly};
