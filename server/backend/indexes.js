// Makes the indexes that schema.js names, before the first player is served. With a new one, records from before it existed are brought
// to today's form.
const {createHash} = require('node:crypto');
const runCounts = require('./run_counts');
const {indexes} = require('./schema');
const {transaction} = require('./sql');

const OURS = 'made_';
// An index whose text has changed gets another name. From the name of a unique index, the protocol's server reads which field is taken.
const nameOf = index => `${OURS}${index[2] ? `unique_${index[2]}_` : ''}${createHash('sha256').update(index.join(' ')).digest('hex').slice(0, 16)}`;

const RENEWALS = [  // each of these may run more than once
  // Places in a league had an index behind the level's id.
  `UPDATE "LevelGroupLeaderboards" SET place = split_part(place, '#', 1) WHERE place LIKE '%#%'`,
  `UPDATE "LevelGroupLeaderboards" SET "scoredAt" = floor(extract(epoch FROM "updatedAt") * 1000) WHERE "scoredAt" IS NULL`,
  // Replays were kept by their address, which changes with the machine's. Now it is the file's name, in which only these signs were written otherwise.
  ...['Leaderboards', 'LevelGroupLeaderboards'].map(name =>
    `UPDATE "${name}" SET "replayUrl" = replace(replace(regexp_replace("replayUrl", '^.*/', ''), '%20', ' '), '%40', '@') WHERE "replayUrl" LIKE '%/%'`),
  `UPDATE "_User" SET "levelPlays" = made.plays
   FROM (SELECT "Owner", sum("HighestPlayCount") AS plays FROM "PublishedLevel" GROUP BY "Owner") made WHERE "objectId" = made."Owner" AND "levelPlays" IS NULL`,
  `UPDATE "LevelGroupProgress" own SET "scoredAt" = latest.at
   FROM (SELECT "leagueId", "rotationStart", "user", max("scoredAt") AS at FROM "LevelGroupLeaderboards" GROUP BY 1, 2, 3) latest
   WHERE own."scoredAt" IS NULL AND (own."leagueId", own."rotationStart", own."user") = (latest."leagueId", latest."rotationStart", latest."user")`,
];

// Of records from before an index was unique, the first keeps what several have.
const tellApart = ([className, column]) => `
  UPDATE "${className}" SET ${column.slice(1, -1)} = ${column.slice(1, -1)} || ' ' || "objectId" WHERE "objectId" IN
    (SELECT "objectId" FROM (SELECT "objectId", row_number() OVER (PARTITION BY ${column.slice(1, -1)} ORDER BY "createdAt") AS place FROM "${className}"
                             WHERE ${column.slice(1, -1)} IS NOT NULL) AS one WHERE place > 1)`;

exports.prepare = () => transaction(async sql => {
  await sql('SET LOCAL statement_timeout = 0');
  await sql(`SELECT pg_advisory_xact_lock(hashtext('indexes'))`);  // several backends may start at once
  const there = new Set((await sql(`SELECT indexname FROM pg_indexes WHERE indexname LIKE '${OURS}%'`)).map(one => one.indexname));
  const missing = indexes.filter(index => !there.has(nameOf(index))), wanted = new Set(indexes.map(nameOf));
  if (missing.length) for (const change of RENEWALS) await sql(change);
  if (missing.length) await sql('CREATE EXTENSION IF NOT EXISTS pg_trgm');  // finds words inside of names
  for (const index of missing) {
    if (index[2]) await sql(tellApart(index));
    await sql(`CREATE ${index[2] ? 'UNIQUE ' : ''}INDEX "${nameOf(index)}" ON "${index[0]}" ${index[1]}`);
  }
  for (const name of there) if (!wanted.has(name)) await sql(`DROP INDEX "${name}"`);
  await runCounts.prepare(sql);
  for (const className of new Set(missing.map(index => index[0]))) await sql(`ANALYZE "${className}"`);
});
