// Records that only our functions read and write. Lists are filtered and sorted here, not in the database: this backend
// serves a few machines.
const {MASTER, signedIn, wrong, optionalText, whole, isAdmin, isOwner, refuse} = require('./checks');
const {LARGEST_PAGE} = require('./forms');
const files = require('../files');
const {alone} = require('../shared');

function queryOf(className, equal) {
  const query = new Parse.Query(className);
  for (const [key, value] of Object.entries(equal)) query.equalTo(key, value);
  return query;
}

const findAll = (className, equal = {}, ...include) => queryOf(className, equal).include(include).findAll(MASTER);
const findByIds = (className, ids, ...include) => new Parse.Query(className).containedIn('objectId', ids).include(include).findAll(MASTER);
const findOne = (className, equal, ...include) => queryOf(className, equal).include(include).first(MASTER);

async function byId(className, objectId) {
  const record = await findOne(className, {objectId}, 'Owner');
  if (!record) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return record;
}

// A player may have so many of them.
async function needPlace(className, equal, most) {
  if (await queryOf(className, equal).count(MASTER) >= most) wrong('You have too many of these. Delete some.');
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

// The token is the number of records before the page.
const firstOf = request => Math.max(Number.parseInt(optionalText(request, 'pgToken')) || 0, 0);
function page(request, all, key, present = record => wire(record)) {
  const first = firstOf(request);
  const end = first + whole(request, 'returnCount', 1, LARGEST_PAGE);
  return {[key]: all.slice(first, end).map(present), next_page: end < all.length ? String(end) : null};
}

// Greatest first; of equal ones the newest.
const sortedBy = (records, worth) => records.toSorted((a, b) => worth(b) - worth(a) || b.createdAt - a.createdAt);

const mentions = (request, ...fields) =>
  fields.some(field => (field ?? '').toLowerCase().includes(optionalText(request, 'search').trim().toLowerCase()));

// Undefined when none were sent.
const upload = (request, name, fileName) => request.params[name] && files.save(fileName, request.params[name]);

module.exports = {LARGEST_PAGE, queryOf, findAll, findByIds, findOne, byId, needPlace, owned, inTurn, wire, firstOf, page, sortedBy, mentions, upload};
