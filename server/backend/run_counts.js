// Counts the runs of each board by their scores, so that a run's rank is found quickly. Database triggers keep the counts up
// to date. A rank is the sum of a few counts, so it takes the same time however many players race.
const {createHash} = require('node:crypto');
const {order} = require('./schema');

// The widths of the ranges of scores that are counted, in points or milliseconds. To find a rank, the wide ranges before the
// run's own are added up, then the narrow ones within it, and the rest is counted run by run.
const WIDE = 16384, NARROW = 128;

// The columns that identify a board. Their values, joined with blanks, are the board's name, here in SQL and in the class
// Ladder.
const PLACES = {Leaderboards: ['"levelId"', 'period', '"GameMode"'], LevelGroupLeaderboards: ['"leagueId"', '"rotationStart"', 'place', '"GameMode"']};
const boardOf = className => `concat_ws(' ', ${PLACES[className].join(', ')})`;
// The column by which equal runs are ordered, the earlier first.
const TIME = {Leaderboards: '"updatedAt"', LevelGroupLeaderboards: '"scoredAt"'}, TYPE_OF_TIME = {Leaderboards: 'timestamptz', LevelGroupLeaderboards: 'float8'};

// ---- Queries. These functions return SQL; `board` and the other parameters are SQL too, such as $1.

const total = board => `(SELECT coalesce(sum(runs), 0)::int FROM "_RunCounts" WHERE board = ${board} AND span = ${WIDE})`;

const spansBefore = (board, span, from, to) =>
  `(SELECT coalesce(sum(runs), 0)::int FROM "_RunCounts" WHERE board = ${board} AND span = ${span} AND part >= ${from} AND part < ${to})`;
// The number of runs that come before one with this score (as in order.run) and time. `where` selects the board's runs in
// the table.
function before(className, where, board, worth, time) {
  const partOf = span => `floor(${worth}::float8 / ${span})::int`;
  return `(${spansBefore(board, WIDE, -(2 ** 31), partOf(WIDE))} + ${spansBefore(board, NARROW, `${WIDE / NARROW} * ${partOf(WIDE)}`, partOf(NARROW))} +
    (SELECT count(*)::int FROM "${className}" WHERE ${where} AND ${order.run} >= ${NARROW} * ${partOf(NARROW)} AND (${order.run}, ${TIME[className]}) < (${worth}::float8, ${time}::${TYPE_OF_TIME[className]})))`;
}

// ---- Keeping the counts up to date

const counted = (className, runs) => `
  INSERT INTO "_RunCounts" AS known (board, span, part, runs)
  SELECT ${boardOf(className)}, span, floor(${order.run} / span)::int, sum(change) FROM ${runs}, unnest(ARRAY[${WIDE}, ${NARROW}]) span
  WHERE "LevelScore" IS NOT NULL GROUP BY 1, 2, 3 HAVING sum(change) <> 0 ORDER BY 1, 2, 3  -- in one order, or two players could wait for each other
  ON CONFLICT (board, span, part) DO UPDATE SET runs = known.runs + excluded.runs`;
// Lists the columns one by one: OLD.* would fail in open connections when the table gets a new column.
const fieldsOf = (className, row) => [...PLACES[className], '"LevelScore"'].map(field => `${row}.${field}`).join(', ');
const trigger = className => `
  CREATE OR REPLACE FUNCTION "count${className}"() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    ${counted(className, `(SELECT ${fieldsOf(className, 'OLD')}, -1 AS change UNION ALL SELECT ${fieldsOf(className, 'NEW')}, 1) run`)};
    RETURN NULL;
  END $$`;

// Creates the triggers. If they have changed since the last start, all runs are counted again.
async function prepare(sql) {
  await sql('CREATE TABLE IF NOT EXISTS "_RunCounts" (board text COLLATE "C", span int, part int, runs int, PRIMARY KEY (board, span, part))');
  for (const className in PLACES) {
    const name = `counts_${createHash('sha256').update(trigger(className)).digest('hex').slice(0, 16)}`;
    const there = await sql(`SELECT tgname AS name FROM pg_trigger WHERE tgrelid = '"${className}"'::regclass AND tgname LIKE 'counts_%'`);
    if (there.some(one => one.name === name)) continue;
    for (const old of there) await sql(`DROP TRIGGER "${old.name}" ON "${className}"`);
    await sql(trigger(className));
    await sql(`CREATE TRIGGER "${name}" AFTER INSERT OR UPDATE OR DELETE ON "${className}" FOR EACH ROW EXECUTE FUNCTION "count${className}"()`);  // from here on, nobody else writes there
    await sql(`DELETE FROM "_RunCounts" WHERE board IN (SELECT ${boardOf(className)} FROM "${className}")`);
    await sql(counted(className, `(SELECT *, 1 AS change FROM "${className}") run`));
  }
}

module.exports = {boardOf, TIME, NARROW, total, before, prepare};
