// Rules for all classes, whoever writes or queries them.
const {isAdmin, refuse} = require('./checks');
const {forRecords, forCareers, room} = require('../files');
const {classes, open} = require('../schema');
const failures = require('../failures');
const {takeShare, senderOf} = require('../shares');

// A quoted text on one line, the only pattern that the game searches for. Other patterns may take for ever.
const SERVERS_PATTERN = /^\\Q((?!\\E).)*\\E$/;

// Fields that the server itself adds: ACL to all classes, the others to accounts.
const EVERYWHERE = ['ACL', 'username', 'email', 'password'];

// With the master key, saving an unknown field would add a column to the table. So a misspelt field in a function is refused
// here.
function checkFields(object) {
  const unknown = object.dirtyKeys().find(key => !EVERYWHERE.includes(key) && !Object.hasOwn(classes[object.className], key.split('.')[0]));
  if (unknown) refuse(`${object.className} has no field ${unknown}. See schema.js.`);
}

const CAREERS = 'SavedGame';  // saved games have room of their own: see saves.js

// When the disk is nearly full, records can't be saved any more. Uploads have stopped earlier, and logging in still works.
function needRoom(className) {
  if (room() < (className === CAREERS ? forCareers : forRecords)()) throw new Parse.Error(Parse.Error.INTERNAL_SERVER_ERROR, 'The server is full.');
}

// The size of each saved record counts towards its sender's share of the disk. Large bodies were counted when they arrived.
function needShare(object) {
  const request = failures.response()?.req;
  if (!request || request.isCounted || object.className === CAREERS) return;
  const size = object.dirtyKeys().reduce((sum, key) => sum + (JSON.stringify(object.get(key))?.length ?? 0), 0);
  if (!takeShare('records', senderOf(request), size)) throw new Parse.Error(Parse.Error.REQUEST_LIMIT_EXCEEDED, 'That was all for today. The server has no room for more.');
}

for (const name of Object.keys(classes)) if (name !== '_User') Parse.Cloud.beforeSave(name, ({object}) => {
  checkFields(object);
  needRoom(object.className);
  needShare(object);
});

// The protocol knows many more conditions, and for some its server reads a whole class.
const CONDITIONS = ['$and', '$ne', '$lt', '$in', '$exists', '$regex'];  // the conditions that the game uses

function checkConditions(condition) {
  if (typeof condition !== 'object' || condition === null) return;
  for (const [key, value] of Object.entries(condition)) {
    if (key.startsWith('$') && !CONDITIONS.includes(key)) refuse('Nobody asks for that here.');
    if (key === '$regex' && !SERVERS_PATTERN.test(value)) refuse('Only plain texts can be looked for.');
    checkConditions(value);
  }
}

Parse.Cloud.beforeFind('GameSettings', ({query, master}) => master || checkConditions(query.toJSON().where));

// ---- Pictures made for players. Everybody sees them, but only the player may read the words that they were made from, or
// search for them.

const PRIVATE = ['userPrompt', 'editPrompt', 'selectedPills', 'moderationReason', 'unknownWords', 'user'];

const keysIn = value => typeof value !== 'object' || value === null ? []
  : Object.entries(value).flatMap(([key, inner]) => [key.split('.')[0], ...keysIn(inner)]);

function checkPrivate({query, user, master}) {
  const {where = {}, order = ''} = query.toJSON();
  if (master) return;
  checkConditions(where);
  if (isAdmin({user}) || (user && where.user?.objectId === user.id)) return;
  const sorts = order.split(',').map(key => key.trim().replace('-', '').trim());
  if ([...keysIn(where), ...sorts].some(key => PRIVATE.includes(key))) refuse('That is for whoever had it made.');
  if (!user && typeof where.objectId !== 'string') throw new Parse.Error(Parse.Error.INVALID_SESSION_TOKEN, 'Invalid session token');
}

function hidePrivate({objects, user, master}) {
  if (master || isAdmin({user})) return;
  for (const object of objects)
    if (!user || object.get('user')?.id !== user.id) for (const key of PRIVATE) object.unset(key);
}

for (const [name] of Object.entries(classes).filter(([name, fields]) => open.includes(name) && 'user' in fields)) {
  Parse.Cloud.beforeFind(name, checkPrivate);
  Parse.Cloud.afterFind(name, hidePrivate);
}

module.exports = {checkFields, needRoom, needShare};
