// The best run of each player on a board, best first; of equal ones the earlier leads. Levels have such boards, and leagues one for
// each event and season. Ranks are counted in the database's indexes.
const {read, findOne, wire} = require('./records');
const {addLiveries} = require('./worn_liveries');
const {worth} = require('./scores');
const {order} = require('../schema');
const {sql} = require('../sql');
const files = require('../files');

const TIME = {Leaderboards: '"updatedAt"', LevelGroupLeaderboards: '"scoredAt"'};

class Ladder {
  // `place` are the fields that all runs of the board have in common.
  constructor(className, place) {
    const keys = Object.keys(place), time = TIME[className];
    Object.assign(this, {className, place, values: Object.values(place), next: `$${keys.length + 1}`, afterNext: `$${keys.length + 2}`});
    this.where = `WHERE ${keys.map((key, index) => `"${key}" = $${index + 1}`).join(' AND ')}`;
    this.sorts = `${order.run}, ${time}`;
  }

  // How many runs fulfil a condition on more values. Counting ends at `most`.
  async count(condition = 'true', values = [], most = 2 ** 31 - 1) {
    const [{count}] = await sql(`SELECT count(*)::int AS count FROM (SELECT FROM "${this.className}" ${this.where} AND ${condition} LIMIT ${most}) runs`, [...this.values, ...values]);
    return count;
  }
  // The rank of a new run with this score.
  async rankOfNew(score) {
    return 1 + await this.count(`${order.run} <= ${this.next}`, [worth(this.place.GameMode, score)]);
  }
  // Who only asks whether a run is among the first so many says so: that is faster.
  async rankOf(run, most) {
    const values = [worth(this.place.GameMode, run.get('LevelScore')), run.get('scoredAt') ?? run.updatedAt];
    return 1 + await this.count(`(${this.sorts}) < (${this.next}, ${this.afterNext})`, values, most);
  }

  runOf(user) {
    return user && findOne(this.className, {...this.place, user}, 'user');
  }
  // As clients get them, with their ranks.
  async rows(first, count) {
    const runs = await read(this.className, `${this.where} ORDER BY ${this.sorts} OFFSET ${first} LIMIT ${count}`, this.values, 'user');
    return addLiveries(runs.map((run, index) => rowOf(run, first + index + 1)));
  }
  async rowOf(user) {
    const run = await this.runOf(user);
    return run ? (await addLiveries([rowOf(wire(run), await this.rankOf(run))]))[0] : null;
  }
  // The rows around a score.
  async around(score, count) {
    const better = await this.count(`${order.run} < ${this.next}`, [worth(this.place.GameMode, score)]);
    const first = Math.max(better - Math.floor(count / 2), 0), rows = await this.rows(first, count);
    return rows.length < count && first > 0 ? this.rows(Math.max(first + rows.length - count, 0), count) : rows;
  }
  // So many of them, evenly spread from the first to the last.
  samples(most) {
    return sql(`
      SELECT rank, score, coalesce(username, '') AS name
      FROM (SELECT row_number() OVER (ORDER BY ${this.sorts})::int AS rank, count(*) OVER ()::int AS total, "LevelScore" AS score, "user" AS player FROM "${this.className}" ${this.where}) runs
      LEFT JOIN "_User" ON "objectId" = player
      WHERE (rank - 1) % ceil(total / ${most}.0)::int = 0 OR rank = total ORDER BY rank`, this.values);
  }
}

const rowOf = (run, rank) =>
  ({...run, Rank: rank, ...(run.replayUrl && {replayUrl: files.adapter.getFileLocation(undefined, run.replayUrl)})});

// The run stays as old as it was. Only the file's name is kept, since the server's address may change.
const attachReplay = (run, file) => sql(`UPDATE "${run.className}" SET "replayUrl" = $1 WHERE "objectId" = $2`, [file.name(), run.id]);

module.exports = {Ladder, attachReplay};
