// Who may call a function of the game, how often, and with which parameters. Each function states all three beside its name,
// and they are checked here before it runs. The forms of parameters are explained in forms.js:
//   define('GetLevel_v3', anybody, perMinute(300), {level: Id}, async ({params: {level}}) => …);
//   define('RenameCommunityLevelProp', ownerOf('CommunityLevelProp', 'objectId'), perMinute(60), {objectId: Id, name: Text(200)}, async (request, pack) => …);
// A right is a function of the request. It throws, or returns what it has found, such as a record, which is passed on to the
// function. Rights in worlds are in worlds.js.
const {MASTER, signedIn, isAdmin, refuse} = require('./checks');
const {fill} = require('./forms');
const {owned} = require('./records');
const {Tries} = require('./tries');
const {PLAYERS, addressOf} = require('../senders');

const anybody = () => undefined;
const account = signedIn;  // returns the user
const administrator = request => isAdmin(request) ? request.user : refuse('Only an administrator may do that.');
// Returns the record that the parameter names, if the player owns it. Administrators have the same rights as the owner.
const ownerOf = (className, key) => request => owned(request, className, request.params[key]);
// The same, for functions that create a new record if the parameter is missing.
const ownerOrMaker = (className, key) => request => request.params[key] ? owned(request, className, request.params[key]) : void signedIn(request);

// How often an account may call a function. Accounts are free, so there is a limit for each address as well: as much as for
// all players who may share it.
const perMinute = most => new Tries('', most, 60 * 1000);
const perHour = most => new Tries('', most, 3600 * 1000);

function needTry(rate, request) {
  const account = request.user?.id, address = addressOf(request);
  if (rate.isOver(account) || rate.count(address) >= rate.most * PLAYERS) throw new Parse.Error(Parse.Error.REQUEST_LIMIT_EXCEEDED, 'That was too often. Wait a moment.');
  if (account) rate.add(account);
  rate.add(address);
}

const defineFunction = Parse.Cloud.define;
Parse.Cloud.define = name => { throw new Error(`${name} must say who may call it, how often, and with what: see cloud/rights.js`); };

function define(name, right, rate, form, work) {
  if (typeof right !== 'function' || !(rate instanceof Tries) || typeof form !== 'object' || typeof work !== 'function') Parse.Cloud.define(name);
  rate.name = name;
  defineFunction(name, async request => {
    needTry(rate, request);
    request.params = fill(form, request.params);
    return work(request, await right(request));
  });
}

// For functions that delete a record. The game repeats a call that takes too long. If the first call has deleted the record
// by then, the second one succeeds without doing anything.
async function unlessGone(doing) {
  try {
    return await doing();
  } catch (error) {
    if (error.code !== Parse.Error.OBJECT_NOT_FOUND) throw error;
  }
}
function defineDeletion(name, right, rate, form, work = (request, record) => record.destroy(MASTER)) {
  define(name, request => unlessGone(() => right(request)), rate, form, async (request, record) => {
    if (record) await unlessGone(() => work(request, record));
    return true;
  });
}

module.exports = {define, defineDeletion, anybody, account, administrator, ownerOf, ownerOrMaker, perMinute, perHour, needTry};
