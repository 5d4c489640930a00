// What holds for every class, whoever writes or asks.
const {refuse} = require('./checks');
const {room} = require('../files');
const {classes, open} = require('../schema');

const SERVERS_PATTERN = /^\\Q((?!\\E)[^])*\\E$/;  // a plain text, as the game asks for it; others may take for ever

const EVERYWHERE = ['ACL', 'username', 'email', 'password'];  // the server's own fields, the last three of accounts

// The master key may add fields, so a slip in a function would become a column, with the type of whatever came first.
function checkFields(object) {
  const unknown = object.dirtyKeys().find(key => !EVERYWHERE.includes(key) && !Object.hasOwn(classes[object.className], key.split('.')[0]));
  if (unknown) refuse(`${object.className} has no field ${unknown}. See schema.js.`);
}

// Uploads stop earlier, logging in goes on.
const FOR_RECORDS = 96 << 20;  // bytes of the disk
async function needRoom() {
  if (await room() < FOR_RECORDS) throw new Parse.Error(Parse.Error.INTERNAL_SERVER_ERROR, 'The server is full.');
}

for (const name of Object.keys(classes)) if (name !== '_User') Parse.Cloud.beforeSave(name, ({object}) => {
  checkFields(object);
  return needRoom();
});

function checkPatterns(condition) {
  if (typeof condition !== 'object' || condition === null) return;
  for (const [key, value] of Object.entries(condition)) {
    if (key === '$regex' && !SERVERS_PATTERN.test(value)) refuse('Only plain texts can be looked for.');
    checkPatterns(value);
  }
}

for (const name of open) Parse.Cloud.beforeFind(name, ({query, master}) => master || checkPatterns(query.toJSON().where));

module.exports = {checkFields, needRoom};
