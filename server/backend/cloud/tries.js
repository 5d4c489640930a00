// Counts wrong guesses by a key. After too many, all further ones are refused until the period is over, also a right one.
class Tries {
  constructor(most, period) {
    Object.assign(this, {most, period, wrong: new Map()});
  }

  isOver(key) {
    for (const [old, {until}] of this.wrong) {
      if (until > Date.now()) break;  // the oldest come first
      this.wrong.delete(old);
    }
    return this.wrong.get(key)?.count >= this.most;
  }

  add(key) {
    const entry = this.wrong.get(key) ?? {count: 0, until: Date.now() + this.period};
    entry.count++;
    this.wrong.set(key, entry);
  }
}

module.exports = {Tries};
