// Creates the indexes of schema.js before the first player is served. When an index is new, older records are brought to the
// present format first.
const {createHash} = require('node:crypto');
const runCounts = require('./run_counts');
const {indexes} = require('./schema');
const {transaction} = require('./sql');

const OURS = 'made_';
// The name contains a hash of the definition, so a changed index gets another name. The protocol's server reads from the
// name of a unique index which field's value is taken.
const nameOf = index => `${OURS}${index[2] ? `unique_${index[2]}_` : ''}${createHash('sha256').update(index.join(' ')).digest('hex').slice(0, 16)}`;

const RENEWALS = [  // each of these may run more than once
  // Older records have the event's position behind the level's id.
  `UPDATE "LevelGroupLeaderboards" SET place = split_part(place, '#', 1) WHERE place LIKE '%#%'`,
  `UPDATE "LevelGroupLeaderboards" SET "scoredAt" = floor(extract(epoch FROM "updatedAt") * 1000) WHERE "scoredAt" IS NULL`,
  // Older records hold the replay's whole address, which changes with the server's. Now only the file's name is stored,
  // where just these two characters were encoded.
  ...['Leaderboards', 'LevelGroupLeaderboards'].map(name =>
    `UPDATE "${name}" SET "replayUrl" = replace(replace(regexp_replace("replayUrl", '^.*/', ''), '%20', ' '), '%40', '@') WHERE "replayUrl" LIKE '%/%'`),
  `UPDATE "_User" SET "levelPlays" = made.plays
   FROM (SELECT "Owner", sum("HighestPlayCount") AS plays FROM "PublishedLevel" GROUP BY "Owner") made WHERE "objectId" = made."Owner" AND "levelPlays" IS NULL`,
  `UPDATE "LevelGroupProgress" own SET "scoredAt" = latest.at
   FROM (SELECT "leagueId", "rotationStart", "user", max("scoredAt") AS at FROM "LevelGroupLeaderboards" GROUP BY 1, 2, 3) latest
   WHERE own."scoredAt" IS NULL AND (own."leagueId", own."rotationStart", own."user") = (latest."leagueId", latest."rotationStart", latest."user")`,
];

// Makes a column's values unique before its index is created: of several records with the same value, the oldest keeps it,
// and the others get their id appended.
const tellApart = ([className, column]) => `
  UPDATE "${className}" SET ${column.slice(1, -1)} = ${column.slice(1, -1)} || ' ' || "objectId" WHERE "objectId" IN
    (SELECT "objectId" FROM (SELECT "objectId", row_number() OVER (PARTITION BY ${column.slice(1, -1)} ORDER BY "createdAt") AS place FROM "${className}"
                             WHERE ${column.slice(1, -1)} IS NOT NULL) AS one WHERE place > 1)`;

// The protocol's server sorts lists by name by the column itself. People expect "green" before "Zebra", and Ärger before
// Zorro, whatever the rest of the database does. Which texts are equal doesn't change. Older databases are changed to this, too.
const SORT_AS_PEOPLE_DO = `DO $$ DECLARE change text; BEGIN
  FOR change IN
    SELECT format('ALTER TABLE %I ALTER %I TYPE text COLLATE "und-x-icu"', table_name, column_name) FROM information_schema.columns
    WHERE table_name = 'AIGenericEvent' AND column_name IN ('userPrompt', 'truckName') AND collation_name IS DISTINCT FROM 'und-x-icu'
      AND EXISTS (SELECT FROM pg_collation WHERE collname = 'und-x-icu')  -- there may be a PostgreSQL without it
  LOOP EXECUTE change; END LOOP;
END $$`;

exports.prepare = () => transaction(async sql => {
  await sql('SET LOCAL statement_timeout = 0');
  await sql(`SELECT pg_advisory_xact_lock(hashtext('indexes'))`);  // several backends may start at once
  const there = new Set((await sql(`SELECT indexname FROM pg_indexes WHERE indexname LIKE '${OURS}%'`)).map(one => one.indexname));
  const missing = indexes.filter(index => !there.has(nameOf(index))), wanted = new Set(indexes.map(nameOf));
  if (missing.length) for (const change of RENEWALS) await sql(change);
  // An extension that speeds up the search for parts of names.
  if (missing.length) await sql('CREATE EXTENSION IF NOT EXISTS pg_trgm');
  for (const index of missing) {
    if (index[2]) await sql(tellApart(index));
    await sql(`CREATE ${index[2] ? 'UNIQUE ' : ''}INDEX "${nameOf(index)}" ON "${index[0]}" ${index[1]}`);
  }
  for (const name of there) if (!wanted.has(name)) await sql(`DROP INDEX "${name}"`);
  await sql(SORT_AS_PEOPLE_DO);
  await runCounts.prepare(sql);
  for (const className of new Set(missing.map(index => index[0]))) await sql(`ANALYZE "${className}"`);
});
