// Data that all processes of a backend share, also on other machines. It is stored in database tables for short-lived data:
// they are fast because a crash of the database empties them, which does little harm.
const {sql} = require('./sql');

// `isNew`: the whole server has just started, so hourly work is done at once.
async function prepare(isNew) {
  await sql('CREATE UNLOGGED TABLE IF NOT EXISTS "_Shared" (topic text, key text COLLATE "C", value jsonb, until bigint, PRIMARY KEY (topic, key))');
  await sql('CREATE UNLOGGED TABLE IF NOT EXISTS "_Counts" (id text PRIMARY KEY, count bigint, until bigint)');
  if (isNew) await sql(`DELETE FROM "_Shared" WHERE topic = 'hourly'`);
  setInterval(forget, 5 * CLOCKS).unref();  // not earlier, since a busy machine may take minutes to start
}

// ---- How long something is remembered

const CLOCKS = 60 * 1000;  // ms by which the clocks of two machines may differ

// Whether something that lasts `lifetime` milliseconds, and ends at `until`, still counts. If more time is left than
// `lifetime`, the clock was set back meanwhile. Then it counts as over, so that nobody has to wait for the clock to catch
// up.
const isAlive = (until, lifetime) => until > Date.now() && until <= Date.now() + lifetime + CLOCKS;

// ---- Shared maps

// A map that all processes share. An entry is forgotten `lifetime` milliseconds after it was last set.
class Shared {
  constructor(topic, lifetime) {
    Object.assign(this, {topic, lifetime});
  }
  living() {
    return [this.topic, Date.now(), Date.now() + this.lifetime + CLOCKS];  // the same rule as in isAlive()
  }

  async get(key) {
    const [row] = await sql('SELECT value FROM "_Shared" WHERE topic = $1 AND until > $2 AND until <= $3 AND key = $4', [...this.living(), key]);
    return row?.value;
  }
  // [key, value] for all keys that begin with `prefix`. The entries that were set last come last.
  async entries(prefix = '') {
    const rows = await sql('SELECT key, value FROM "_Shared" WHERE topic = $1 AND until > $2 AND until <= $3 AND key ^@ $4 ORDER BY until', [...this.living(), prefix]);
    return rows.map(({key, value}) => [key, value]);
  }
  // By the first word of the keys: how many second words there are.
  async countByWords() {
    const rows = await sql(`SELECT split_part(key, ' ', 1) AS word, count(DISTINCT split_part(key, ' ', 2))::int AS count FROM "_Shared" WHERE topic = $1 AND until > $2 AND until <= $3 GROUP BY 1`, this.living());
    return new Map(rows.map(({word, count}) => [word, count]));
  }
  async set(key, value) {
    await sql(`INSERT INTO "_Shared" VALUES ($1, $2, $3, $4) ON CONFLICT (topic, key) DO UPDATE SET value = excluded.value, until = excluded.until`,
              [this.topic, key, JSON.stringify(value), Date.now() + this.lifetime]);
  }
  async delete(key) {
    await sql('DELETE FROM "_Shared" WHERE topic = $1 AND key = $2', [this.topic, key]);
  }
  // Keeps an entry alive until the returned function is called, or until this process ends.
  async hold(key, value = true) {
    await this.set(key, value);
    const again = setInterval(() => this.set(key, value).catch(() => {}), this.lifetime / 3).unref();
    return () => {
      clearInterval(again);
      return this.delete(key).catch(() => {});
    };
  }
}

// ---- Shared counts

// Adds to several counts, each {id, count, until}. A count whose time is over starts from zero, with the new `until`.
// Returns {count, until} by id.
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

// Deletes entries whose time is over. Entries with a time far in the future stay, since another machine's clock may be
// ahead.
function forget() {
  for (const table of ['_Shared', '_Counts']) sql(`DELETE FROM "${table}" WHERE until < $1`, [Date.now() - CLOCKS]).catch(() => {});
}

module.exports = {prepare, isAlive, countTogether, Shared};
