// What the processes of a backend know together, also those on other machines. It lies in the database, in tables that hold nothing
// for long: a crash of the database empties them, which costs little and makes them fast.
const {setTimeout: sleep} = require('node:timers/promises');
const {sql, connect} = require('./sql');

const CLOCKS = 60 * 1000;  // ms by which those of two machines may differ

const prepare = () => sql(`CREATE UNLOGGED TABLE IF NOT EXISTS "_Shared" (topic text, key text COLLATE "C", value jsonb, until bigint, PRIMARY KEY (topic, key))`);

// A map whose entries are forgotten when nobody has set them anew for so many milliseconds. Those from the future are as old: the
// clock was set back.
class Shared {
  constructor(topic, lifetime) {
    Object.assign(this, {topic, lifetime});
  }
  living() {
    return [this.topic, Date.now(), Date.now() + this.lifetime + CLOCKS];
  }

  async get(key) {
    const [row] = await sql('SELECT value FROM "_Shared" WHERE topic = $1 AND until > $2 AND until <= $3 AND key = $4', [...this.living(), key]);
    return row?.value;
  }
  // Pairs of key and value, of all keys that begin so. Whoever was set last comes last.
  async entries(prefix = '') {
    const rows = await sql('SELECT key, value FROM "_Shared" WHERE topic = $1 AND until > $2 AND until <= $3 AND key ^@ $4 ORDER BY until', [...this.living(), prefix]);
    return rows.map(({key, value}) => [key, value]);
  }
  async set(key, value) {
    await sql(`INSERT INTO "_Shared" VALUES ($1, $2, $3, $4) ON CONFLICT (topic, key) DO UPDATE SET value = excluded.value, until = excluded.until`,
              [this.topic, key, JSON.stringify(value), Date.now() + this.lifetime]);
  }
  async delete(key) {
    await sql('DELETE FROM "_Shared" WHERE topic = $1 AND key = $2', [this.topic, key]);
  }
}

// ---- Turns

let own;  // a connection of this process. Its locks end with it, however that happens
function lockKeeper() {
  own ??= connect(() => { own = undefined; }).catch(error => { own = undefined; throw error; });
  return own;
}

// One after the other, as the driver asks for it.
let last = Promise.resolve();
function ask(text, values) {
  const answer = last.then(async () => (await lockKeeper())(text, values));
  last = answer.catch(() => {});
  return answer;
}

// While it works, no other process does anything for the same key. In one process, inTurn() of records.js sees to that.
async function alone(key, work) {
  for (let pause = 2; ; pause = Math.min(2 * pause, 50)) {
    const [{isOurs}] = await ask('SELECT pg_try_advisory_lock(hashtextextended($1, 0)) AS "isOurs"', [key]);
    if (isOurs) break;
    await sleep(pause);
  }
  try {
    return await work();
  } finally {
    ask('SELECT pg_advisory_unlock(hashtextextended($1, 0))', [key]).catch(() => {});
  }
}

// ---- What has to be done now and then, by whichever process comes first

const HOUR = 3600 * 1000;
const done = new Shared('hourly', 0.9 * HOUR);

function hourly(name, work) {
  const run = () => alone(`hourly ${name}`, async () => {
    if (await done.get(name)) return;
    await done.set(name, true);
    await work();
  }).catch(error => console.error(`${name}: ${error.message}`));
  setInterval(run, HOUR).unref();
  setTimeout(run, 1000).unref();  // once the server answers
}

module.exports = {prepare, Shared, alone, hourly};
