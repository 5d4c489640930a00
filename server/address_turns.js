// Addresses take turns in this process: however much one sends at once, all others wait for a single piece of it.
const MOST_LOOKS = 200, LONG = 3;  // the latter: ms of work

class Turns {
  #waiting = new Map();  // by address, whoever had the last turn last: what is to be done
  #heard = false;        // another line since the last look
  #looks = 0;
  #took = 0;             // the last piece, in ms

  take(address, work) {
    if (!this.#waiting.size) setImmediate(() => this.#next());
    if (!this.#waiting.has(address)) this.#waiting.set(address, []);
    this.#waiting.get(address).push(work);
  }
  hear() {
    this.#heard = true;
  }
  // Node takes one new line between two pieces of work. If those are long, whoever opens many lines would hold up those of others. So all that
  // wait to be taken come first.
  #next() {
    if (this.#heard && this.#took > LONG && ++this.#looks < MOST_LOOKS) {
      this.#heard = false;
      return void setImmediate(() => this.#next());
    }
    this.#looks = 0;
    const [[address, all]] = this.#waiting, work = all.shift();
    this.#waiting.delete(address);
    if (all.length) this.#waiting.set(address, all);
    if (this.#waiting.size) setImmediate(() => this.#next());
    const began = performance.now();
    work();
    this.#took = performance.now() - began;
  }
}

module.exports = new Turns();
