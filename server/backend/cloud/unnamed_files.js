// Files that no record names. Players say themselves which uploads they mean, so several records may name one.
const {MASTER} = require('./checks');
const files = require('../files');
const {classes} = require('../schema');

const HOUR = 3600 * 1000, KEEPS = HOUR;  // from the upload to the record that names it

// Where a record can name a file: by itself, by its address, or among names.
const ways = {
  File: (query, field, file) => query.equalTo(field, file.name()),
  replayUrl: (query, field, file) => query.equalTo(field, file.url()),
  posterFiles: (query, field, file) => query.containsAll(field, [file.name()]),
};
const fields = Object.entries(classes).flatMap(([className, types]) => Object.entries(types)
  .map(([field, type]) => ({className, field, asks: ways[type] ?? ways[field]})).filter(one => one.asks));

// Deletes files that their record has let go of, unless another one names them. A file that stays behind is no reason to fail.
async function discard(old) {
  for (const file of old.filter(Boolean)) {
    const isNamed = ({className, field, asks}) => asks(new Parse.Query(className), field, file).first(MASTER);
    const named = await Promise.all(fields.map(isNamed)).catch(() => [true]);
    if (!named.some(Boolean)) await files.adapter.deleteFile(file.name()).catch(() => {});
  }
}

const namesIn = value => value instanceof Parse.File ? [value.name()] : Array.isArray(value) ? value
  : typeof value === 'string' ? [files.nameIn(value)] : [];

// Deletes all that nothing names: uploads that were never used, and what replaced or deleted records have left.
async function sweep() {
  const old = await files.olderThan(KEEPS), named = new Set();
  if (!old.length) return;
  for (const className of new Set(fields.map(one => one.className))) {
    const own = fields.filter(one => one.className === className).map(one => one.field);
    await new Parse.Query(className).select(...own).eachBatch(records => {
      for (const record of records) for (const field of own) for (const name of namesIn(record.get(field))) named.add(name);
    }, {...MASTER, batchSize: 500});
  }
  for (const name of old) if (!named.has(name)) await files.adapter.deleteFile(name).catch(() => {});
}

const sweepNow = () => sweep().catch(error => console.error('Unnamed files stay:', error.message));
setInterval(sweepNow, HOUR).unref();
setTimeout(sweepNow, 1000).unref();  // once the server answers

module.exports = {discard};
