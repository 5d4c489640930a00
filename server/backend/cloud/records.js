// Records that only our functions read and write. They are read in SQL, which takes a tenth of the time of the server's own
// queries, and written by `record.save(fields, MASTER)`.
const {MASTER, signedIn, wrong, optionalText, whole, isAdmin, isOwner, refuse} = require('./checks');
const {LARGEST_PAGE} = require('./forms');
const files = require('../files');
const {classes} = require('../schema');
const {alone} = require('../shared');
const {sql} = require('../sql');

// ---- Reading

const OF_PLAYERS = ['objectId', 'username', 'createdAt', 'isBannedFromEvents'];  // what records tell of the players they name

function jsonOf(className, row, named) {
  const json = {__type: 'Object', className};
  for (const [key, value] of Object.entries(row)) {
    if (value === null || key.startsWith('_')) continue;  // the server's own, such as passwords
    const type = classes[className][key];
    if (type === 'File') json[key] = {__type: 'File', name: value, url: files.adapter.getFileLocation(undefined, value)};
    else if (!Object.hasOwn(classes, type ?? '')) json[key] = value;
    else if (!named.has(key)) json[key] = {__type: 'Pointer', className: type, objectId: value};
    else if (named.get(key).has(value)) json[key] = named.get(key).get(value);
  }
  return json;
}

// The records that `rows` name in a field, by their ids. Those that are gone are missing there, and in the field.
async function namedIn(className, rows, field) {
  const type = classes[className][field], ids = [...new Set(rows.map(row => row[field]).filter(Boolean))];
  const columns = type === '_User' ? OF_PLAYERS.map(key => `"${key}"`).join() : '*';
  const found = ids.length ? await sql(`SELECT ${columns} FROM "${type}" WHERE "objectId" = ANY($1)`, [ids]) : [];
  return new Map(found.map(row => [row.objectId, jsonOf(type, row, new Map())]));
}

// `clause` follows FROM "className", with $1 and so on for the values. `include` names fields that point to records which are
// wanted as well.
async function find(className, clause, values = [], ...include) {
  const rows = await sql(`SELECT "${className}".* FROM "${className}" ${clause}`, values);
  const named = new Map(await Promise.all(include.filter(field => classes[className][field]).map(async field => [field, await namedIn(className, rows, field)])));
  return rows.map(row => Parse.Object.fromJSON(jsonOf(className, row, named)));
}

// As a clause: {Owner: user, ownId: 'x'}. A list needs to hold the value.
function where(className, equal) {
  const keys = Object.keys(equal), unknown = keys.find(key => key !== 'objectId' && !Object.hasOwn(classes[className], key));
  if (unknown) throw new Error(`${className} has no field ${unknown}. See schema.js.`);
  const conditions = keys.map((key, index) => `"${key}" ${classes[className][key] === 'Array' ? '?' : '='} $${index + 1}`);
  return [keys.length ? `WHERE ${conditions.join(' AND ')}` : '',
          Object.values(equal).map(value => value instanceof Parse.Object ? value.id : value)];
}

const findAll = (className, equal = {}, ...include) => find(className, ...where(className, equal), ...include);
const findByIds = async (className, ids, ...include) => ids.length ? find(className, 'WHERE "objectId" = ANY($1)', [ids], ...include) : [];
async function findOne(className, equal, ...include) {
  const [clause, values] = where(className, equal);
  return (await find(className, `${clause} LIMIT 1`, values, ...include))[0];
}

async function byId(className, objectId) {
  const record = await findOne(className, {objectId}, 'Owner');
  if (!record) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return record;
}

async function countOf(className, equal) {
  const [clause, values] = where(className, equal), [{count}] = await sql(`SELECT count(*)::int AS count FROM "${className}" ${clause}`, values);
  return count;
}

// A player may have so many of them.
async function needPlace(className, equal, most) {
  if (await countOf(className, equal) >= most) wrong('You have too many of these. Delete some.');
}

async function owned(request, className, objectId) {
  signedIn(request);
  const record = await byId(className, objectId);
  if (!isOwner(request, record) && !isAdmin(request)) refuse('This belongs to somebody else.');
  return record;
}

// Calls for one key run one after the other, in all processes, or two at once would both make the record that is missing.
const turns = new Map();
function inTurn(key, work) {
  const result = (turns.get(key) ?? Promise.resolve()).then(() => alone(key, work));
  const settled = result.catch(() => {}).then(() => turns.get(key) === settled && turns.delete(key));
  turns.set(key, settled);
  return result;
}

// As a client gets it. Of a user, that is only the name: the master key has fetched the mail address as well.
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

// ---- Lists

// The token is the number of records before the page.
const firstOf = request => Math.min(Math.max(Number.parseInt(optionalText(request, 'pgToken')) || 0, 0), 1_000_000);

// Of all that `clause` finds, the page that the request asks for.
async function findPage(request, className, clause, values, ...include) {
  const first = firstOf(request), count = whole(request, 'returnCount', 1, LARGEST_PAGE);
  const records = await find(className, `${clause} OFFSET ${first} LIMIT ${count + 1}`, values, ...include);
  return {records: records.slice(0, count), next_page: records.length > count ? String(first + count) : null};
}

function page(request, all, key, present = record => wire(record)) {
  const first = firstOf(request);
  const end = first + whole(request, 'returnCount', 1, LARGEST_PAGE);
  return {[key]: all.slice(first, end).map(present), next_page: end < all.length ? String(end) : null};
}

// Greatest first; of equal ones the newest.
const sortedBy = (records, worth) => records.toSorted((a, b) => worth(b) - worth(a) || b.createdAt - a.createdAt);

// For ILIKE: texts that hold these words.
const holding = words => `%${words.trim().replace(/[\\%_]/g, '\\$&')}%`;

const mentions = (request, ...fields) =>
  fields.some(field => (field ?? '').toLowerCase().includes(optionalText(request, 'search').trim().toLowerCase()));

// Undefined when none were sent.
const upload = (request, name, fileName) => request.params[name] && files.save(fileName, request.params[name]);

module.exports = {LARGEST_PAGE, find, findPage, countOf, findAll, findByIds, findOne, byId, needPlace, owned, inTurn, wire, firstOf, page, sortedBy, holding, mentions, upload};
