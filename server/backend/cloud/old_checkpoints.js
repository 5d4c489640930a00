// When what somebody keeps here fills their share of the disk, old checkpoints of their worlds make room, the oldest first: those that
// were made by themselves, but never the last ones of a world or plot. Nothing else goes without being asked for.
const {adapter} = require('../files');
const {onFull} = require('../ledger');
const {inTurn} = require('./records');
const {sql} = require('../sql');

const STAYS = 4;  // checkpoints of each world, and of each plot

// The files that only such checkpoints name, with their ids. Several records may name one file.
const OLD_FILES = `
  WITH world AS (SELECT * FROM "BuildWorld" WHERE "Owner" = $1), plot AS (SELECT * FROM "BuildPlot" WHERE "worldId" IN (SELECT "objectId" FROM world)),
  checkpoint AS (SELECT *, kind = 'auto' AND row_number() OVER (PARTITION BY "worldId" ORDER BY "createdAt" DESC) > ${STAYS} AS "mayGo"
    FROM "BuildCheckpoint" WHERE "worldId" IN (SELECT "objectId" FROM world)),
  named AS (
    SELECT "objectId" AS id, now() AS at, false AS "mayGo", state, additions FROM world
    UNION ALL SELECT "objectId", now(), false, state, additions FROM plot
    UNION ALL SELECT "objectId", "createdAt", "mayGo", state, additions FROM checkpoint
    UNION ALL SELECT "objectId", "createdAt", "mayGo", noted ->> 'state', noted ->> 'additions' FROM checkpoint, jsonb_array_elements(plots) noted
    UNION ALL SELECT "objectId", "createdAt", row_number() OVER (PARTITION BY plot ORDER BY "createdAt" DESC) > ${STAYS}, state, additions
      FROM "BuildPlotState" WHERE plot IN (SELECT "objectId" FROM plot))
  SELECT file, bytes, array_agg(id) AS ids FROM named CROSS JOIN LATERAL unnest(ARRAY[state, additions]) AS file
  JOIN "KeptFile" ON "KeptFile"."objectId" = left(file, 32) GROUP BY file, bytes HAVING bool_and("mayGo") ORDER BY max(at)`;

onFull((owner, bytes) => inTurn(`old checkpoints ${owner}`, async () => {
  const old = await sql(OLD_FILES, [owner]), sum = old.reduce((all, file) => all + file.bytes, 0);
  let free = 0;
  if (sum >= bytes) for (const file of old) {
    if (free >= bytes) break;
    for (const name of ['BuildCheckpoint', 'BuildPlotState']) await sql(`DELETE FROM "${name}" WHERE "objectId" = ANY($1)`, [file.ids]);
    await adapter.deleteFile(file.file);
    free += file.bytes;
  }
  return free;
}));
