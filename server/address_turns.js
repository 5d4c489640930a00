// Addresses take turns in this process: however much one sends at once, all others wait for a single piece of it.
const MOST_LOOKS = 200;

class Turns {
  #waiting = new Map();  // by address, whoever had the last turn last: what is to be done
  #heard = false;        // another line since the last look
  #looks = 0;

  take(address, work) {
    if (!this.#waiting.size) setImmediate(() => this.#next());
    if (!this.#waiting.has(address)) this.#waiting.set(address, []);
    this.#waiting.get(address).push(work);
  }
  hear() {
    this.#heard = true;
  }
  // Node takes one new line between two pieces of work, so whoever opens many would hold up the lines of others. All that wait come first.
  #next() {
    if (this.#heard && ++this.#looks < MOST_LOOKS) {
      this.#heard = false;
      return void setImmediate(() => this.#next());
    }
    this.#looks = 0;
    const [[address, all]] = this.#waiting, work = all.shift();
    this.#waiting.delete(address);
    if (all.length) this.#waiting.set(address, all);
    if (this.#waiting.size) setImmediate(() => this.#next());
    work();
  }
}

module.exports = new Turns();
