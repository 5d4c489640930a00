// Lets addresses take turns in this process. However much work one address causes at once, the others only ever wait for a
// single piece of it.
// Rounds in which new connections are accepted first; ms from which a piece of work counts as long.
const MOST_LOOKS = 200, LONG = 3;

class Turns {
  #waiting = new Map();  // by address: the pieces of work that wait. The address that had its turn last is at the end
  #heard = false;        // whether work has arrived since the last round
  #looks = 0;
  #took = 0;             // ms that the last piece of work took

  take(address, work) {
    if (!this.#waiting.size) setImmediate(() => this.#next());
    if (!this.#waiting.has(address)) this.#waiting.set(address, []);
    this.#waiting.get(address).push(work);
  }
  hear() {
    this.#heard = true;
  }
  // Between two pieces of work, Node accepts only one new connection. If the pieces are long, an address with many
  // connections would hold up all new ones. So all connections that wait are accepted before the next piece.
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
