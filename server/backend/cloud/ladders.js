// A board holds the best run of each player, best first; of equal runs the earlier one leads. Levels have such boards, and
// leagues have one for each event and season. Ranks come from run_counts.js.
const {MASTER} = require('./checks');
const {Words, Whole} = require('./forms');
const {read, find, findOne, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {worth, lead} = require('./scores');
const {TIME, NARROW, total, before} = require('../run_counts');
const {order} = require('../schema');
const {sql} = require('../sql');
const files = require('../files');

// What games send with each run: part of the forms of several functions.
const FIGURES = {levelScore: Whole, horsepower: Whole, truckoid: Whole, liveryId: Words(100), bestCombo: Whole};

class Ladder {
  // `place`: the fields and values that all runs of this board share.
  constructor(className, place) {
    const keys = Object.keys(place), values = Object.values(place), time = TIME[className];
    Object.assign(this, {className, place, values, board: values.join(' '), next: `$${keys.length + 1}`, time, sorts: `${order.run}, ${time}`});
    this.where = keys.map((key, index) => `"${key}" = $${index + 1}`).join(' AND ');
  }

  async total() {
    const [{count}] = await sql(`SELECT ${total('$1')} AS count`, [this.board]);
    return count;
  }
  // The rank of a run with this score. A new one comes behind its equals.
  async rankAt(score, at = 'infinity') {
    const [worthOf, time, board] = [1, 2, 3].map(more => `$${this.values.length + more}`);
    const [{count}] = await sql(`SELECT ${before(this.className, this.where, board, worthOf, time)} AS count`, [...this.values, worth(this.place.GameMode, score), at, this.board]);
    return 1 + count;
  }
  rankOf(run) {
    return this.rankAt(run.get('LevelScore'), run.get('scoredAt') ?? run.updatedAt);
  }

  runOf(user) {
    return user && findOne(this.className, {...this.place, user}, 'user');
  }
  async first() {
    return (await find(this.className, `WHERE ${this.where} ORDER BY ${this.sorts} LIMIT 1`, this.values, 'user'))[0];
  }
  // Stores a run with its FIGURES, and returns it, or undefined if the player already has a better one. Call it inside the
  // player's inTurn(). `more`: other fields, also in place of these.
  async take(user, {levelScore, horsepower, truckoid, liveryId, bestCombo}, more) {
    const best = await this.runOf(user);
    if (best && lead(this.place.GameMode, levelScore, scoreOf(best)) <= 0) return undefined;
    return (best ?? new Parse.Object(this.className, {...this.place, user})).save(
      {LevelScore: levelScore, HorsePower: horsepower, TruckOID: truckoid, liveryId, bestCombo, replayUrl: '', ...more}, MASTER);
  }
  // The runs as clients get them, with their ranks.
  async rows(first, count) {
    const runs = await read(this.className, `WHERE ${this.where} ORDER BY ${this.sorts} OFFSET ${first} LIMIT ${count}`, this.values, 'user');
    return addLiveries(runs.map((run, index) => rowOf(run, first + index + 1)));
  }
  async rowOf(user) {
    const run = await this.runOf(user);
    return run ? (await addLiveries([rowOf(wire(run), await this.rankOf(run))]))[0] : null;
  }
  // The rows around a score.
  async around(score, count) {
    const values = [...this.values, worth(this.place.GameMode, score)];
    const [better, others] = await Promise.all([['<', 'DESC'], ['>=', 'ASC']].map(([side, way]) => read(this.className, `
      WHERE ${this.where} AND ${order.run} ${side} ${this.next} ORDER BY ${order.run} ${way}, ${this.time} ${way} LIMIT ${count}`, values, 'user')));
    const all = [...better.toReversed(), ...others], first = Math.max(Math.min(better.length - Math.floor(count / 2), all.length - count), 0);
    const rank = await this.rankAt(score, '-infinity') - better.length + first;
    return addLiveries(all.slice(first, first + count).map((run, index) => rowOf(run, rank + index)));
  }
  // At most `most` runs, evenly spread from the first rank to the last.
  async samples(most) {
    const all = await this.total(), step = Math.ceil(all / most), [board, total, every] = [0, 1, 2].map(more => `$${this.values.length + 1 + more}`);
    return sql(`
      WITH parts AS (SELECT part, runs, sum(runs) OVER (ORDER BY part)::int - runs AS before FROM "_RunCounts" WHERE board = ${board} AND span = ${NARROW} AND runs > 0),
      ranks AS (
        SELECT part, before, rank FROM parts, generate_series((before + ${every} - 1) / ${every} * ${every} + 1, before + runs, ${every}) rank
        UNION SELECT part, before, ${total} FROM parts WHERE before + runs = ${total})
      SELECT rank, score, coalesce(username, '') AS name FROM ranks, LATERAL (
        SELECT "LevelScore" AS score, "user" AS player FROM "${this.className}"
        WHERE ${this.where} AND ${order.run} >= ${NARROW} * part AND ${order.run} < ${NARROW} * (part + 1) ORDER BY ${this.sorts} OFFSET rank - before - 1 LIMIT 1) run
      LEFT JOIN "_User" ON "objectId" = player ORDER BY rank`, [...this.values, this.board, all, Math.max(step, 1)]);
  }
}

// Runs are ranked by LevelScore. One that came after its season also has `drivenScore`, which is what players see.
const scoreOf = run => run.get('drivenScore') ?? run.get('LevelScore');
const rowOf = ({drivenScore, ...run}, rank) =>
  ({...run, LevelScore: drivenScore ?? run.LevelScore, Rank: rank, ...(run.replayUrl && {replayUrl: files.adapter.getFileLocation(undefined, run.replayUrl)})});

// Plain SQL keeps the run's date of change, by which equal runs are ranked. Only the file's name is stored, since the
// server's address may change.
const attachReplay = (run, file) => sql(`UPDATE "${run.className}" SET "replayUrl" = $1 WHERE "objectId" = $2`, [file.name(), run.id]);

module.exports = {FIGURES, Ladder, scoreOf, attachReplay};
