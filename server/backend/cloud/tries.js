// Counts how often somebody has done something, to limit it. All processes of the backend count together.
const {countTogether, isAlive} = require('../shared');

const SECOND = 1000, MINUTE = 60 * SECOND, DAY = 24 * 3600 * SECOND;

// What this process has counted since it last wrote to the shared counts, by name and key.
const untold = new Map();

async function tell() {
  const news = [...untold].map(([id, {tries, key, count}]) => ({id, tries, key, count, until: tries.counts.get(key)?.until ?? Date.now() + tries.period}));
  untold.clear();
  const totals = await countTogether(news).catch(() => []);  // while the database starts, each process counts for itself
  for (const {tries, key, id} of news) if (totals.has?.(id)) tries.hear(key, totals.get(id), untold.get(id)?.count ?? 0);
}
setInterval(() => untold.size && tell(), SECOND).unref();

// Counts by a key, and starts from zero when the period is over. Asking the database at each call would make every call
// slower, so the processes exchange their counts once a second. Until then somebody may exceed a limit by using several
// processes at once, which does no harm. Where it would, Guesses is used instead.
class Tries {
  constructor(name, most, period) {
    Object.assign(this, {name, most, period, counts: new Map()});
  }

  count(key) {
    for (const [old, {until}] of this.counts) {
      if (isAlive(until, this.period)) break;  // the counts are sorted by age, so all others are still valid
      this.counts.delete(old);
    }
    const entry = this.counts.get(key);
    return entry && isAlive(entry.until, this.period) ? entry.count : 0;
  }
  isOver(key) {
    return this.count(key) >= this.most;
  }

  add(key, count = 1) {
    const entry = this.count(key) ? this.counts.get(key) : {count: 0, until: Date.now() + this.period};
    entry.count += count;
    this.counts.set(key, entry);

    const id = `${this.name} ${key}`, news = untold.get(id) ?? {tries: this, key, count: 0};
    news.count += count;
    untold.set(id, news);
  }

  hear(key, {count, until}, since) {
    this.counts.set(key, {count: count + since, until});
  }
}

// Guards passwords and codes. Each player or address has ten wrong guesses in a quarter of an hour, and all together have
// `fromAll` in a day. After that, even a right guess is refused. Each guess is counted in the database at once, so using
// several processes doesn't help.
class Guesses {
  constructor(name, fromAll) {
    Object.assign(this, {name, fromAll});
  }

  // Runs `check`, which throws or returns nothing if the guess is wrong. Calls `refuse` if there were too many. `isKnown`:
  // the limit for all together doesn't apply, so others can't lock this player out by guessing.
  async count(secret, who, {check, refuse, isKnown = false}) {
    const each = `${this.name} ${secret} ${who}`, all = `${this.name} ${secret}`;
    const tell = count => countTogether([{id: each, count, until: Date.now() + 15 * MINUTE}, {id: all, count, until: Date.now() + DAY}]);
    const counts = await tell(1);  // counted before the check, or many guesses at once would slip through
    const isOver = counts.get(each).count > 10 || (!isKnown && counts.get(all).count > this.fromAll);
    const found = isOver || await check();
    if (found) await tell(-1);
    return isOver ? refuse() : found;
  }
}

module.exports = {Tries, Guesses};
