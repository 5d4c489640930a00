// What the processes of a backend know together, also those on other machines. It lies in the database, in tables that hold nothing
// for long: a crash of the database empties them, which costs little and makes them fast.
const {setTimeout: sleep} = require('node:timers/promises');
const {InMemoryCacheAdapter} = require('parse-server/lib/Adapters/Cache/InMemoryCacheAdapter');
const {sql, connect} = require('./sql');

// `isNew`: the whole server has just started, so what is due each hour is due now.
async function prepare(isNew) {
  await sql('CREATE UNLOGGED TABLE IF NOT EXISTS "_Shared" (topic text, key text COLLATE "C", value jsonb, until bigint, PRIMARY KEY (topic, key))');
  await sql('CREATE UNLOGGED TABLE IF NOT EXISTS "_Counts" (id text PRIMARY KEY, count bigint, until bigint)');
  if (isNew) await sql(`DELETE FROM "_Shared" WHERE topic = 'hourly'`);
}

// ---- How long something is remembered

const CLOCKS = 60 * 1000;  // ms by which those of two machines may differ

// For what lasts `lifetime` from its beginning, and so until `until`. If more than that is left, the clock was set back since, and
// nobody should wait for it to catch up.
const isAlive = (until, lifetime) => until > Date.now() && until <= Date.now() + lifetime + CLOCKS;

// ---- A map

// Its entries are forgotten when nobody has set them anew for so many milliseconds.
class Shared {
  constructor(topic, lifetime) {
    Object.assign(this, {topic, lifetime});
  }
  living() {
    return [this.topic, Date.now(), Date.now() + this.lifetime + CLOCKS];  // as isAlive()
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
  // Set until the function that it gives is called, or until this process ends.
  async hold(key, value = true) {
    await this.set(key, value);
    const again = setInterval(() => this.set(key, value).catch(() => {}), this.lifetime / 3).unref();
    return () => {
      clearInterval(again);
      return this.delete(key).catch(() => {});
    };
  }
}

// ---- Counts

// Adds to several counts. Where one is over, it begins anew, and is over at the given time. Gives {count, until} by id.
async function countTogether(news) {
  if (!news.length) return new Map();
  const column = read => news.map(read);
  const rows = await sql(`
    INSERT INTO "_Counts" AS old SELECT * FROM unnest($1::text[], $2::bigint[], $3::bigint[]) AS news (id, count, until) ORDER BY id
    ON CONFLICT (id) DO UPDATE SET
      count = excluded.count + CASE WHEN old.until > $4 AND old.until <= excluded.until + $5 THEN old.count ELSE 0 END,
      until = CASE WHEN old.until > $4 AND old.until <= excluded.until + $5 THEN old.until ELSE excluded.until END
    RETURNING id, count::float8, until::float8`,
    [column(one => one.id), column(one => one.count), column(one => one.until), Date.now(), CLOCKS]);
  return new Map(rows.map(({id, ...total}) => [id, total]));
}

// ---- A connection of this process. Its locks end with it, however that happens

const CHANNEL = 'outdated';
let own;
function open() {
  own ??= connect(key => cache?.forget(key), () => { own = undefined; }).then(async sql => {
    await sql(`LISTEN ${CHANNEL}`);
    return sql;
  });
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

// ---- Who a session belongs to: the protocol's server remembers it for five seconds

// Each process remembers for itself, and tells the others what has changed.
class Cache extends InMemoryCacheAdapter {
  async del(key) {
    this.forget(key);
    await ask('SELECT pg_notify($1, $2)', [CHANNEL, key]).catch(() => {});
  }
  forget(key) {
    this.cache.del(key);
  }
}
let cache;
const newCache = () => cache = new Cache({});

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

// Does it when one of so many places is free.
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

// What is over takes no room. One from the future may be another machine's.
function forget() {
  for (const table of ['_Shared', '_Counts']) sql(`DELETE FROM "${table}" WHERE until < $1`, [Date.now() - CLOCKS]).catch(() => {});
}
setInterval(forget, 5 * CLOCKS).unref();

module.exports = {prepare, newCache, isAlive, countTogether, Shared, alone, inPlace, hourly};
