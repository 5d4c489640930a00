// Counts how often somebody has done something, to limit it. All processes of the backend count together.
const {PLAYERS, addressOf} = require('../senders');
const {countTogether, isAlive} = require('../shared');

const SECOND = 1000, QUARTER = 15 * 60 * SECOND, HOUR = 3600 * SECOND, DAY = 24 * HOUR;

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
    const id = `${this.name} ${key}`;
    if (!this.count(key)) {
      this.counts.set(key, {count: 0, until: Date.now() + this.period});
      untold.delete(id);  // that was in a period that is over
    }
    this.counts.get(key).count += count;

    const news = untold.get(id) ?? {tries: this, key, count: 0};
    news.count += count;
    untold.set(id, news);
  }

  hear(key, {count, until}, since) {
    if (isAlive(until, this.period)) this.counts.set(key, {count: count + since, until});  // else the next period has begun meanwhile
  }
}

// Plays and views make things popular, and a level that is played often can't be deleted. So each player counts only a few times a
// day for the same thing, and an address as often as all who may share it.
const popular = new Tries('plays and views', 5, DAY);
function makesPopular(id, request) {
  const player = request.user && `${id} ${request.user.id}`, address = `${id} ${addressOf(request)}`;
  if ((player && popular.isOver(player)) || popular.count(address) >= popular.most * PLAYERS) return false;
  if (player) popular.add(player);
  popular.add(address);
  return true;
}

// The time by which something new stands in the lists of what is new. Whatever comes from one address after the first few things
// of a day stands an hour further back than the one before, or a crowd could bury what everybody else has made. Shared replays go
// after a month, so it is never much of that.
const fresh = new Tries('new in lists', 3 * PLAYERS, DAY);
function timeInLists(request) {
  const address = addressOf(request);
  fresh.add(address);
  return Date.now() - Math.min(Math.max(fresh.count(address) - fresh.most, 0) * HOUR, 10 * DAY);
}

// Guards passwords and codes. Accounts are free, so guesses also count for the address that they come from. All strangers
// together have `fromAll` wrong guesses at one secret in a day, and an address only a quarter of them: it takes several to keep
// others out. After too many, even a right guess is refused. Each guess is counted in the database at once, so using several
// processes doesn't help.
const WRONG = 10;  // guesses of one player in a quarter of an hour

class Guesses {
  constructor(name, fromAll) {
    Object.assign(this, {name, fromAll});
  }

  // Runs `check`, which throws or returns nothing if the guess is wrong. Calls `refuse` if there were too many. `who`: the
  // player or machine that guesses. `isKnown`: they have been let in before, so only their own guesses count, and nobody can
  // lock them out.
  async count(secret, request, {check, refuse, who = request.user?.id ?? addressOf(request), isKnown = false}) {
    const address = addressOf(request), most = Math.min(WRONG * PLAYERS, this.fromAll / 4);
    const own = [{id: `${secret} ${who}`, most: WRONG, period: QUARTER}, {id: `${secret} ${who} today`, most, period: DAY}];
    const ofStrangers = [
      {id: `${secret} from ${address}`, most, period: DAY}, {id: `all from ${address}`, most: WRONG * PLAYERS, period: QUARTER},
      {id: secret, most: this.fromAll, period: DAY},
    ];
    const limits = isKnown ? own : [...own, ...ofStrangers];
    const tell = count => countTogether(limits.map(({id, period}) => ({id: `${this.name} ${id}`, count, until: Date.now() + period})));
    const counts = await tell(1);  // counted before the check, or many guesses at once would slip through
    const isOver = limits.some(({id, most}) => counts.get(`${this.name} ${id}`).count > most);
    const found = isOver || await check();
    if (found) await tell(-1);
    return isOver ? refuse() : found;
  }
}

module.exports = {Tries, Guesses, makesPopular, timeInLists};
