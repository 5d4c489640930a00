// Scripts, and what players change on trucks, are long texts in records. They count towards their players' shares of the disk like
// files. Each hour, their sums are noted, since records come and go in many places.
const {placeOf} = require('../ledger');
const {hourly} = require('../turns');
const {sql} = require('../sql');

const OWNERS = {CommunityGameMode: '"Owner"', UserLiveryTruck: '"user"'};
const LEAST = 1 << 20;  // bytes. Less isn't worth a note

const SUMS = `
  SELECT owner, sum(bytes)::float8 AS bytes, (SELECT places FROM "_User" WHERE "objectId" = owner) AS places
  FROM (${Object.entries(OWNERS).map(([name, owner]) => `SELECT ${owner} AS owner, pg_column_size(record.*) AS bytes FROM "${name}" record`).join(' UNION ALL ')}) texts
  WHERE owner IS NOT NULL GROUP BY owner HAVING sum(bytes) > ${LEAST}`;
const NOTE = `
  INSERT INTO "KeptFile" ("objectId", "createdAt", "updatedAt", owner, place, kind, bytes) VALUES ($1, now(), now(), $2, $3, 'others', $4)
  ON CONFLICT ("objectId") DO UPDATE SET bytes = excluded.bytes, place = excluded.place, "updatedAt" = now()`;

hourly('Long texts are not counted', async () => {
  const begin = new Date();
  // Of the places from which somebody plays, some are machines; the others are addresses, with points or colons.
  for (const {owner, bytes, places} of await sql(SUMS)) {
    const address = places?.find(place => /[.:]/.test(place));
    await sql(NOTE, [`texts of ${owner}`, owner, address ? placeOf(address) : '', bytes]);
  }
  await sql(`DELETE FROM "KeptFile" WHERE "objectId" LIKE 'texts of %' AND "updatedAt" < $1`, [begin]);
});
