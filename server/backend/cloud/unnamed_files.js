// Files that no record names: uploads that were never used, and what replaced or deleted records have left. Players say themselves which
// uploads they mean, so several records may name one.
const files = require('../files');
const {classes} = require('../schema');
const {hourly} = require('../turns');
const {transaction} = require('../sql');

const HOUR = 3600 * 1000, KEEPS = HOUR;  // from the upload to the record that names it
const MARK = '[0-9a-f]{32}_';  // each file's name begins with one of its own

// Wherever it stands: by itself, in an address or a list, or in what waits for a league's next season.
const mayName = ([field, type]) => field !== SOURCES && (['File', 'Object', 'Array'].includes(type) || (type === 'String' && /(Url|File)$/.test(field)));
const SOURCES = 'Files';  // of scripts: texts, and by far the longest

// Players decide how much there is to read, so it may take its time: if it were cut short, all files would stay for ever.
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
