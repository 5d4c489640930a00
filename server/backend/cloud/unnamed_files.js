// Deletes files that no record uses: uploads that were never used, and files of replaced or deleted records. Players choose
// which uploads their records use, so several records may use one file.
const files = require('../files');
const {classes} = require('../schema');
const {hourly} = require('../turns');
const {transaction} = require('../sql');

const HOUR = 3600 * 1000, KEEPS = HOUR;  // ms after an upload in which a record must refer to it
const MARK = '[0-9a-f]{32}_';  // the random part with which each file's name begins

// The fields that can contain a file's name: file fields, addresses, lists, and the changes that wait for a league's next
// season.
const mayName = ([field, type]) => field !== SOURCES && (['File', 'Object', 'Array'].includes(type) || (type === 'String' && /(Url|File)$/.test(field)));
const SOURCES = 'Files';  // the files of scripts. They are texts, and by far the longest field, so they aren't searched

// Players decide how much there is to read, so this query has no time limit. If it were cut short, no file would ever be
// deleted.
const marksOfNamed = () => transaction(async sql => {
  const marks = new Set();
  await sql('SET LOCAL statement_timeout = 0');
  for (const [className, fields] of Object.entries(classes)) for (const [field] of Object.entries(fields).filter(mayName))
    for (const {mark} of await sql(`SELECT DISTINCT (regexp_matches("${field}"::text, '${MARK}', 'g'))[1] AS mark FROM "${className}"`)) marks.add(mark);
  return marks;
});

async function sweep() {
  const old = await files.olderThan(KEEPS);
  if (!old.length) return;
  const named = await marksOfNamed();
  for (const name of old) if (!named.has(name.match(MARK)?.[0])) await files.adapter.deleteFile(name).catch(() => {});
}

hourly('Unnamed files stay', sweep);
