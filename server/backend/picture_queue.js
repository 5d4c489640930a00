// The orders that wait for the painter. Addresses take turns, and so do the players at one address. Accounts are free, but whoever
// orders many pictures only delays their own.
const MOST_BYTES = 96 << 20;  // of what waits in memory, mostly pictures that players have sent as examples

const first = map => map.entries().next().value;
const sum = numbers => [...numbers].reduce((all, one) => all + one, 0);
const greatest = (entries, worth) => [...entries].reduce((most, one) => worth(one[1]) > worth(most[1]) ? one : most);
const bytesOf = orders => sum(orders.map(one => one.bytes)), bytesAt = players => sum([...players.values()].map(bytesOf));

// Puts an entry behind all others, or takes it out if nothing is left of it.
function toTheEnd(map, key, value, size) {
  map.delete(key);
  if (size) map.set(key, value);
}

// How many come before the next one of somebody who has `own` in a line where all take turns.
const before = (own, others) => own + sum(others.map(count => Math.min(count, own + 1)));

class PictureQueue {
  #waiting = new Map();  // by address, then by player, each in the order of their turns: {bytes, begin, drop}
  #bytes = 0;

  // `begin` is called when it is this order's turn. `drop` is called instead if there is too much in memory, and most of it is
  // from this address.
  add({address, player}, bytes, begin, drop) {
    if (!this.#waiting.has(address)) this.#waiting.set(address, new Map());
    const players = this.#waiting.get(address);
    players.set(player, [...players.get(player) ?? [], {bytes, begin, drop}]);
    this.#bytes += bytes;
    while (this.#bytes > MOST_BYTES) this.#dropOne();
  }

  #take([address, players], [player, orders], order) {
    toTheEnd(players, player, orders.filter(one => one !== order), orders.length - 1);
    toTheEnd(this.#waiting, address, players, players.size);
    this.#bytes -= order.bytes;
    return order;
  }
  #dropOne() {
    const most = greatest(this.#waiting, bytesAt), player = greatest(most[1], bytesOf);
    this.#take(most, player, player[1].at(-1)).drop();
  }

  get isEmpty() {
    return !this.#waiting.size;
  }
  beginNext() {
    const next = first(this.#waiting), player = first(next[1]);
    this.#take(next, player, player[1][0]).begin();
  }

  // How many orders come before this player's next one.
  ahead({address, player}) {
    const here = this.#waiting.get(address) ?? new Map(), countAt = players => sum([...players.values()].map(orders => orders.length));
    const others = (map, own) => [...map].filter(([key]) => key !== own).map(([, value]) => value);
    const atAddress = before(here.get(player)?.length ?? 0, others(here, player).map(orders => orders.length));
    return before(atAddress, others(this.#waiting, address).map(countAt));
  }
}

module.exports = {PictureQueue};
