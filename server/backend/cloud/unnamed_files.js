// Deletes files that no record uses: uploads that were never used, and files of replaced or deleted records. Players choose
// which uploads their records use, so several records may use one file.
const files = require('../files');
const ledger = require('../ledger');
const {classes} = require('../schema');
const {hourly} = require('../turns');
const {transaction} = require('../sql');

const HOUR = 3600 * 1000, KEEPS = HOUR;  // ms after an upload in which a record must refer to it
const MARK = '[0-9a-f]{32}_';  // the random part with which each file's name begins

// The fields that can contain a file's name: file fields, addresses, lists, and the changes that wait for a league's next
// season.
const mayName = ([field, type]) => field !== SOURCES && (['File', 'Object', 'Array'].includes(type) || (type === 'String' && /(Url|File)$/.test(field)));
const SOURCES = 'Files';  // the files of scripts. They are texts, and by far the longest field, so they aren't searched

// Whose the records are. Those of worlds lead to the world's owner.
const ofWorld = id => `(SELECT "Owner" FROM "BuildWorld" WHERE "objectId" = ${id})`;
const OWNERS = {BuildPlot: ofWorld('"worldId"'), BuildCheckpoint: ofWorld('"worldId"'), BuildPlotState: ofWorld('(SELECT "worldId" FROM "BuildPlot" WHERE "objectId" = plot)')};
const ownerOf = (className, fields) => OWNERS[className] ?? Object.entries(fields).filter(([, type]) => type === '_User').map(([field]) => `"${field}"`)[0] ?? `''`;
const kindOf = (className, field) => className === 'SavedGame' ? 'careers' : ['levelFile', 'binaryFile'].includes(field) ? 'levels' : 'others';

// {owner, kind} by the random parts of those files that records name. Players decide how much there is to read, so this query has no
// time limit. If it were cut short, no file would ever be deleted. They can also write millions of such parts, so only those of
// `files` leave the database.
const findNamed = files => transaction(async sql => {
  const found = new Map();
  await sql('SET LOCAL statement_timeout = 0');
  for (const [className, fields] of Object.entries(classes)) for (const [field] of Object.entries(fields).filter(mayName))
    for (const {mark, owner} of await sql(`
      SELECT DISTINCT mark, owner FROM (SELECT (regexp_matches("${field}"::text, '${MARK}', 'g'))[1] AS mark, ${ownerOf(className, fields)} AS owner FROM "${className}") named
      JOIN unnest($1::text[]) file ON file = mark`, [files]))
      found.set(mark, {owner: owner ?? '', kind: kindOf(className, field)});
  return found;
});

async function sweep() {
  const old = await files.olderThan(KEEPS);
  if (!old.length) return;
  const partOf = name => name.match(MARK)?.[0], named = await findNamed(old.map(partOf).filter(Boolean)), noted = await ledger.isNoted();
  for (const name of old) {
    const found = named.get(partOf(name));
    if (!found) await files.adapter.deleteFile(name).catch(() => {});
    // Before an update, nobody noted for whom files were kept.
    else if (!noted.has(ledger.markOf(name))) await ledger.note(name, found.kind, await files.sizeOf(name).catch(() => 0), {owner: found.owner, place: ''});
  }
}

hourly('Unnamed files stay', sweep);
