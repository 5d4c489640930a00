const MINUTE = 60 * 1000, DAY = 24 * 3600 * 1000;

// Counts by a key, and begins anew when the period is over.
class Tries {
  constructor(most, period) {
    Object.assign(this, {most, period, counts: new Map()});
  }

  count(key) {
    for (const [old, {until}] of this.counts) {
      if (until > Date.now()) break;  // the oldest come first
      this.counts.delete(old);
    }
    return this.counts.get(key)?.count ?? 0;
  }
  isOver(key) {
    return this.count(key) >= this.most;
  }

  add(key, count = 1) {
    const entry = this.counts.get(key) ?? {count: 0, until: Date.now() + this.period};
    entry.count += count;
    this.counts.set(key, entry);
  }
}

// A home has a whole block of IPv6 addresses, so they count as one.
function addressOf({ip = ''}) {
  const plain = ip.replace(/^::ffff:(?=[\d.]+$)/, '');
  if (!plain.includes(':')) return plain;
  const [head, tail] = plain.split('::'), groups = head.split(':').filter(Boolean);
  if (tail !== undefined) groups.push(...Array(8 - groups.length - tail.split(':').filter(Boolean).length).fill('0'));
  return groups.slice(0, 4).join(':');
}

// Guards passwords and codes: ten wrong ones for each who guesses, in a quarter of an hour, and so many from all together in a
// day. Then right ones are refused as well.
class Guesses {
  constructor(fromAll) {
    Object.assign(this, {each: new Tries(10, 15 * MINUTE), all: new Tries(fromAll, DAY)});
  }

  // `isKnown`: others cannot shut this one out by their guesses.
  isOver(secret, who, isKnown = false) {
    return this.each.isOver(`${who} ${secret}`) || (!isKnown && this.all.isOver(secret));
  }

  // Runs `check`, which throws or gives nothing when the guess is wrong.
  async count(secret, who, check) {
    const tell = count => { this.each.add(`${who} ${secret}`, count), this.all.add(secret, count); };
    tell(1);  // before it is known, or many at once would slip through
    const found = await check();
    if (found) tell(-1);
    return found;
  }
}

module.exports = {Tries, Guesses, addressOf};
