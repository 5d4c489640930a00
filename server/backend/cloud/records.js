// Records that only our own functions read and write. They are read with SQL, which takes a tenth of the time of the
// protocol server's queries, and written by `record.save(fields, MASTER)`.
const {signedIn, wrong, isAdmin, isOwner, refuse} = require('./checks');
const files = require('../files');
const {classes} = require('../schema');
const {addressOf} = require('../senders');
const {alone} = require('../turns');
const {sql} = require('../sql');

// ---- Reading

// The name of an extra column, with the name of the player to whom the field points.
const named = field => `name of ${field}`;

// Converts a row to the form in which clients get it. Fields that point to deleted accounts are left out.
function jsonOf(className, row, players = []) {
  const json = {__type: 'Object', className};
  for (const key in row) {
    const value = row[key], type = classes[className][key];
    // Names that begin with "_" are the protocol server's own, such as that of passwords.
    if (value === null || key.startsWith('_') || key.startsWith(named(''))) continue;
    // `createdAt` and the like are no fields of the schema, and are sent as texts
    if (value instanceof Date) json[key] = type ? value : value.toISOString();
    else if (type === 'File') json[key] = {__type: 'File', name: value, url: files.adapter.getFileLocation(undefined, value)};
    else if (!Object.hasOwn(classes, type ?? '')) json[key] = value;
    else if (!players.includes(key)) json[key] = {__type: 'Pointer', className: type, objectId: value};
    else if (row[named(key)] !== null) json[key] = {__type: 'Object', className: type, objectId: value, username: row[named(key)]};
  }
  return json;
}

// Reads records in the form in which clients get them. `clause` is the SQL behind FROM "className", with $1 and so on for
// the values. `players` are the fields for which the player's name is wanted, too.
async function read(className, clause, values = [], ...players) {
  const known = players.filter(field => classes[className][field]);
  const names = known.map(field => `, (SELECT username FROM "_User" player WHERE player."objectId" = "${className}"."${field}") AS "${named(field)}"`);
  return (await sql(`SELECT "${className}".*${names.join('')} FROM "${className}" ${clause}`, values)).map(row => jsonOf(className, row, known));
}
// The same, but as Parse objects, which can be changed and saved.
const find = async (...asked) => (await read(...asked)).map(json => Parse.Object.fromJSON(json));

// Makes the WHERE clause for {Owner: user, ownId: 'x'}. For a field with an array, it asks whether the array contains the
// value.
function where(className, equal) {
  const keys = Object.keys(equal), unknown = keys.find(key => key !== 'objectId' && !Object.hasOwn(classes[className], key));
  if (unknown) throw new Error(`${className} has no field ${unknown}. See schema.js.`);
  const conditions = keys.map((key, index) => `"${key}" ${classes[className][key] === 'Array' ? '?' : '='} $${index + 1}`);
  return [keys.length ? `WHERE ${conditions.join(' AND ')}` : '',
          Object.values(equal).map(value => value instanceof Parse.Object ? value.id : value)];
}

const findAll = (className, equal = {}, ...players) => find(className, ...where(className, equal), ...players);
const findByIds = async (className, ids, ...players) => ids.length ? find(className, 'WHERE "objectId" = ANY($1)', [ids], ...players) : [];
async function findOne(className, equal, ...players) {
  const [clause, values] = where(className, equal);
  return (await find(className, `${clause} LIMIT 1`, values, ...players))[0];
}

async function byId(className, objectId) {
  const record = await findOne(className, {objectId}, 'Owner');
  if (!record) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return record;
}

// There may be thousands, with long texts. So they are neither read to be deleted, nor all read at once.
async function destroyAll(className, equal) {
  const [clause, values] = where(className, equal), some = `DELETE FROM "${className}" WHERE "objectId" IN (SELECT "objectId" FROM "${className}" ${clause} LIMIT 500) RETURNING 1`;
  while ((await sql(some, values)).length);
}
async function* each(className, equal) {
  const [clause, values] = where(className, equal), ids = (await sql(`SELECT "objectId" AS id FROM "${className}" ${clause}`, values)).map(one => one.id);
  for (let at = 0; at < ids.length; at += 50) yield* await findByIds(className, ids.slice(at, at + 50));
}

async function countOf(className, equal) {
  const [clause, values] = where(className, equal), [{count}] = await sql(`SELECT count(*)::int AS count FROM "${className}" ${clause}`, values);
  return count;
}

// Throws if the player has `most` of these records already.
async function needPlace(className, equal, most, advice = 'Delete some.') {
  if (await countOf(className, equal) >= most) wrong(`You have too many of these. ${advice}`);
}

async function owned(request, className, objectId) {
  signedIn(request);
  const record = await byId(className, objectId);
  if (!isOwner(request, record) && !isAdmin(request)) refuse('This belongs to somebody else.');
  return record;
}

// Runs the calls for one key one after the other, in all processes. Otherwise two calls that both miss a record would both
// create it.
const turns = new Map();
function inTurn(key, work) {
  const result = (turns.get(key) ?? Promise.resolve()).then(() => alone(key, work));
  const settled = result.catch(() => {}).then(() => turns.get(key) === settled && turns.delete(key));
  turns.set(key, settled);
  return result;
}

// For what is limited for each player and for each address: one call counts after the other. Otherwise many at once would all
// find the same number, and slip through.
const inTurnOf = (topic, request, work) => inTurn(`${topic} from ${addressOf(request)}`, () => inTurn(`${topic} ${request.user.id}`, work));

// Converts a record to the form in which clients get it. Of a user, only the name is sent, since the record may hold the
// mail address as well.
function wire(record, {without = [], ...more} = {}) {
  if (!record) return null;
  const head = {__type: 'Object', className: record.className, objectId: record.id};
  if (record instanceof Parse.User) return {...head, username: record.get('username')};
  const fields = {};
  for (const [key, value] of Object.entries(record.attributes)) {
    if (key === 'ACL' || without.includes(key)) continue;
    fields[key] = value instanceof Parse.User ? wire(value) : value instanceof Parse.Object ? value.toPointer() : value;
  }
  return {...head, ...fields, createdAt: record.createdAt?.toISOString(), updatedAt: record.updatedAt?.toISOString(), ...more};
}

// ---- Lists. The functions that give them have PAGE in their form

// The page token is the number of records before the page.
const firstOf = request => Math.min(Math.max(Number.parseInt(request.params.pgToken) || 0, 0), 1_000_000);

// The page that the request asks for, of all records that match `clause`.
async function readPage(request, className, clause, values, ...players) {
  const first = firstOf(request), count = request.params.returnCount;
  const records = await read(className, `${clause} OFFSET ${first} LIMIT ${count + 1}`, values, ...players);
  return {records: records.slice(0, count), next_page: records.length > count ? String(first + count) : null};
}

function page(request, all, key, present = record => wire(record)) {
  const first = firstOf(request), end = first + request.params.returnCount;
  return {[key]: all.slice(first, end).map(present), next_page: end < all.length ? String(end) : null};
}

// Greatest first; of equal ones the newest.
const sortedBy = (records, worth) => records.toSorted((a, b) => worth(b) - worth(a) || b.createdAt - a.createdAt);

// A pattern for ILIKE that finds texts with these words.
const holding = words => `%${words.trim().replace(/[\\%_]/g, '\\$&')}%`;

const mentions = (request, ...fields) =>
  fields.some(field => (field ?? '').toLowerCase().includes(request.params.search.trim().toLowerCase()));

// Stores the parameter's bytes as a file. Undefined if the request has none.
const upload = (request, name, fileName, kind) => request.params[name] && files.save(fileName, request.params[name], kind);

module.exports = {jsonOf, read, readPage, find, countOf, findAll, findByIds, findOne, byId, destroyAll, each, needPlace, owned, inTurn, inTurnOf, wire, firstOf, page, sortedBy, holding, mentions, upload};
