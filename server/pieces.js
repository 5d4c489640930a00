// Gathers what arrives in parts. In Node, a part takes 400 bytes of memory or more, and a client can send one letter at a time: a
// body of 256 KB would take 100 MB. So the parts are copied together as they come.
class Pieces {
  #room = Buffer.alloc(0);
  length = 0;

  add(part) {
    const length = this.length + part.length;
    if (!this.length) this.#room = part;  // most bodies have a single part
    else if (length > this.#room.length) this.#room = Buffer.concat([this.#room.subarray(0, this.length)], Math.max(length, 2 * this.length));
    if (this.length) part.copy(this.#room, this.length);
    this.length = length;
  }
  take() {
    const whole = this.#room.subarray(0, this.length);
    this.#room = Buffer.alloc(0), this.length = 0;
    return whole;
  }
}

module.exports = {Pieces};
