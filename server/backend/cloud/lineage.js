// Tells which of two copies of a player's work has gone on from the other: careers, levels and uploads ask here, as the game asks
// `Lineage`. The game names the present state of what it sends, and the states that this has come from, with blanks between
// them, the last one at the end. Names and dates don't decide: people copy folders, and play on two machines. A copy may only be
// replaced by one that has gone on from it, or by its player.
const {Text, Words, Maybe} = require('./forms');

const LONGEST = 64 << 10, MOST_STATES = 4000;
const latest = past => past.split(' ').slice(-MOST_STATES).join(' ');

class Lineage {
  constructor({state, past}) {
    this.state = state ?? '';
    this.known = new Set([this.state, ...latest(past ?? '').split(' ')]);
  }
  knows(state) { return Boolean(state) && this.known.has(state); }
  hasGoneOnFrom(earlier) { return this.knows(earlier.state); }  // also if both are the same
}

// For the form of a function that stores a copy. Its record needs the same fields.
const LINEAGE = {state: Maybe(Text(40)), past: Words(LONGEST)};

// Leagues, scripts and packs get a new state with each save, their `edition`. The game says what it was `basedOn`, unless it is an
// older one, and what that had come from.
const EDITION = {edition: Words(40), basedOn: Maybe(Words(100)), past: Words(LONGEST)};
const mayReplace = (edition, {basedOn, past}) => basedOn === undefined || basedOn === edition || new Lineage({state: basedOn, past}).knows(edition);

module.exports = {Lineage, LINEAGE, latest, EDITION, mayReplace};
