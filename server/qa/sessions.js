// Tests that need several games at once. Each game takes a seat with a secret word, and can be reached by the seat's name.
const {randomBytes} = require('node:crypto');

const MOST_SEATS = 32;

class Sessions {
  #seats = new Map();  // by the secret word
  #newest = '';

  // Creates a session with a seat for each role: "host", "guest", "guest". The second guest's seat is called guest-2.
  begin(roles) {
    if (!roles.length || roles.length > MOST_SEATS) throw Object.assign(new Error(`A session has 1 to ${MOST_SEATS} seats.`), {status: 400});
    const id = this.#newest = randomBytes(4).toString('hex'), count = {};
    return roles.map(role => {
      count[role] = (count[role] ?? 0) + 1;
      const seat = count[role] > 1 ? `${role}-${count[role]}` : role, word = randomBytes(16).toString('hex');
      this.#seats.set(word, {id, seat, role, device: ''});
      return {seat, word};
    });
  }

  join(word, device) {
    const seat = this.#seats.get(word);
    if (!seat) throw Object.assign(new Error('There is no such seat.'), {status: 403});
    if (seat.device && seat.device !== device) throw Object.assign(new Error('Somebody else has this seat.'), {status: 409});
    seat.device = device;
    return {session_id: seat.id, seat: seat.seat, role_hint: seat.role};
  }

  seatOf(device) { return [...this.#seats.values()].find(({id, device: own}) => id === this.#newest && own === device)?.seat; }

  // The game in this seat of the newest session; undefined: there is none.
  deviceAt(name) {
    return [...this.#seats.values()].find(({id, seat}) => id === this.#newest && seat === name)?.device || undefined;
  }
}

module.exports = {Sessions};
