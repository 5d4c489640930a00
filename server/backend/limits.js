// Limits the size of requests, and how much an account can send in a day. They are checked before a request is read. How
// often a function may be called stands beside its name.
const express = require('express');
const Database = require('./database');
const {forCareers, forRecords, forUploads, room} = require('./files');
const {turnToRead} = require('./reading');
const {open, playersOwn, sendable} = require('./schema');
const {Tries} = require('./cloud/tries');
const {PLAYERS, addressOf, turnsByAddress} = require('./senders');
const {fitsShare, takeShare} = require('./shares');
const {MOST_OF_ADDRESS} = require('./sql');
const wholeBody = require('../whole_body');

const LARGEST = 256 << 10;
// Limits for one body. Reading a million values would stop the process for half a second, and very deep ones would overflow
// the stack.
const MOST_VALUES = 100_000, MOST_DEPTH = 40, MOST_SIGNS = 2_000_000;  // the last: characters outside of texts
const FOR_A_QUOTE = 5;  // a text's quotation mark counts as so many characters, since finding it takes as long

// All paths and methods that the game uses. Everything else needs the master key.
const METHODS = {
  'users': ['POST'], 'users/\\w+': ['GET', 'PUT'], 'logout': ['POST'], 'functions/\\w+': ['POST'], 'files/[^/]+': ['POST'],
  [`classes/(${open.join('|')})(/\\w+)?`]: ['GET'],
};
const ROUTES = Object.keys(METHODS);
// The allowed parameters of an address. The protocol's server writes field names from there into its SQL, so they may only
// contain letters, digits and underscores.
const QUESTION = {where: /^/, limit: /^\d{1,9}$/, skip: /^\d{1,9}$/, order: /^-?\w*(,-?\w+)*$/, keys: /^\w+(,\w+)*$/};
// The allowed headers of the protocol. Others could change how the server reads a body, or which user it believes to hear.
// The last one is a name that the device chooses. It is stored with each session, and must not look like an address.
const HEADERS = {'x-parse-application-id': /^/, 'x-parse-windows-key': /^/, 'x-parse-session-token': /^/, 'x-parse-installation-id': /^[\w-]{1,100}$/};

// Functions that accept larger bodies, but only from accounts, in MB.
const LARGE = {
  SaveLevel_v6: 64, KeepLevelCopy: 64, SaveCommunityLevelProp: 64, SaveCommunityGameMode: 4, UploadScreenshot: 8, SaveGame: 32,
  AI_CreateLivery: 2, AI_EditLivery: 2, AI_Generate: 1, AI_BringPicture: 6, AI_BringTexture: 6, UploadUserLiveryTruck_v2: 8, ScriptAI_Turn: 2,
  buildworld_saveState_v2: 64, buildworld_addState: 64, buildplot_save_v2: 16, buildplot_addState: 16, buildworld_setScreenshot: 8,
};
const LARGEST_FILE = 64 << 20;
const CAREERS = '/functions/SaveGame';  // careers have a share of the disk of their own: see cloud/saves.js

// ---- Making requests unambiguous

// The protocol's server accepts many spellings of the same request: two slashes count as one, "include[]" is a list, a body
// may name another method, session or key, and HEAD works like GET. So only the game's own spelling is accepted. Otherwise
// the limits below could check one request, and the server would answer another.
const routes = Object.entries(METHODS).map(([route, methods]) => ({isHere: new RegExp(`^/${route}/?$`), methods}));
const methodsAt = path => routes.find(({isHere}) => isHere.test(path))?.methods ?? [];
const forbid = response => response.status(400).set('Connection', 'close').json({code: 119, error: 'Permission denied'});

function asTheGameSpells(request, response, next) {
  if (isOperators(request)) return next();
  const {method, path, query, headers} = request, methods = methodsAt(path);
  const isPlain = Object.entries(query).every(([name, value]) => Object.hasOwn(QUESTION, name) && typeof value === 'string' && QUESTION[name].test(value));
  if (!isPlain || !(methods.includes(method) || (method === 'POST' && methods.includes('PUT')))) return forbid(response);
  if (request.get('X-Parse-Application-Id') !== Parse.applicationId) return response.status(403).set('Connection', 'close').json({error: 'unauthorized'});
  for (const name of Object.keys(headers)) if (name === 'authorization' || (name.startsWith('x-parse-') && !HEADERS[name]?.test(headers[name]))) delete headers[name];
  if (!path.startsWith('/files/')) headers['content-type'] = 'application/json';
  Object.defineProperty(request, 'query', {value: query});  // a fixed value, or the library would read the query anew, by other rules
  request.methods = methods;
  next();
}

// The game sends PUT as a POST with `_method` in the body, and marks an empty body with `_noBody`.
function asTheGameWraps(request, response, next) {
  const {_method = request.method, _noBody, ...values} = request.body ?? {}, names = Object.keys(values);
  const isPlain = request.baseUrl.endsWith('/users') ? names.every(name => playersOwn.includes(name)) : !names.some(name => name.startsWith('_'));
  if (isOperators(request) || (isPlain && request.methods.includes(_method))) next();
  else forbid(response);
}

// ---- Checking bodies

// Throws if reading the body would take too long. Characters inside texts don't count.
function checkValues(request, response, body) {
  const QUOTE = 0x22, BACKSLASH = 0x5c, COMMA = 0x2c, OPEN = [0x5b, 0x7b], CLOSE = [0x5d, 0x7d];
  let values = 0, depth = 0, signs = 0;
  for (let at = 0; at < body.length; at++, signs++) {
    const sign = body[at];
    if (sign === QUOTE) {
      do {
        at = body.indexOf(QUOTE, at + 1);
        if (at < 0 || (signs += FOR_A_QUOTE) > MOST_SIGNS) throw new Error('No end of a text');
      } while (isEscaped(at));
    } else if (sign === COMMA) values++;
    else if (OPEN.includes(sign)) values++, depth++;
    else if (CLOSE.includes(sign)) depth--;
    if (values > MOST_VALUES || depth > MOST_DEPTH || signs > MOST_SIGNS) throw new Error('Too many values');
  }

  function isEscaped(at) {
    let before = at;
    while (body[before - 1] === BACKSLASH) before--;
    return (at - before) % 2 === 1;
  }
}

// Compressed bodies are refused: one of 60 KB could become 60 MB, and the game never compresses.
const json = limit => express.json({limit, inflate: false, type: () => true, verify: checkValues});

// ---- Large bodies

async function accountOf(request) {
  const sessionToken = request.get('X-Parse-Session-Token');
  if (!sessionToken) return undefined;
  const session = await new Parse.Query(Parse.Session).equalTo('sessionToken', sessionToken).first({useMasterKey: true});
  return session && !(session.get('expiresAt') < new Date()) ? session.get('user')?.id : undefined;
}

const refuse = (response, status, error) => response.status(status).set('Connection', 'close').json({code: status === 429 ? 155 : 130, error});
// To games, a status from 500 on says that the server has some trouble, whatever the code. Of a file they must learn that the disk
// has no room for it, so that they can tell the player.
const statusIfFull = request => request.path.startsWith('/files/') ? 413 : 503;

// A body counts only once it has come whole: what somebody merely announces costs nobody else anything.
const forAccounts = (most, parser) => async (request, response, next) => {
  const account = await accountOf(request), address = addressOf(request), bytes = Number(request.get('Content-Length'));
  if (!account) return next();
  if (!(bytes >= 0)) return refuse(response, 411, 'Say how long it is.');
  if (bytes > most) return refuse(response, 413, 'That is too large.');
  if (request.get('Content-Encoding')) return refuse(response, 415, 'Send it as it is.');
  const kind = bytes > LARGEST || request.path.startsWith('/files/') ? 'uploads' : 'records';
  const leaves = {[CAREERS]: forCareers}[request.path] ?? (kind === 'uploads' ? forUploads : forRecords);
  const hasRoom = coming => room() - leaves() >= 2 * coming;  // what hasn't come whole takes a third of the room at most
  const hasShare = share => request.path === CAREERS || share(kind, {account, address}, bytes) || void refuse(response, 429, 'That was all for today. The server has no room for more.');
  if (!hasShare(fitsShare)) return;
  request.hasTurn = request.isCounted = true;
  const whole = await wholeBody.take(request, response, address, '.', hasRoom).catch(({status, message}) => void refuse(response, status === 503 ? statusIfFull(request) : status ?? 500, message));
  if (!whole) return;
  if (!hasShare(takeShare)) return;
  if (!await turnToRead({account, address}, bytes, response)) return refuse(response, 429, 'That was too much at once.');
  wholeBody.parse(parser)(whole, request, response, next);
};

// Anybody may send small bodies.
const forAll = parser => async (request, response, next) => {
  if (request.hasTurn || request.method === 'GET') return next();
  const bytes = Math.min(Number(request.get('Content-Length') ?? LARGEST), LARGEST);
  if (!await turnToRead({address: addressOf(request)}, bytes, response)) return refuse(response, 429, 'That was too much at once.');
  const whole = await wholeBody.takeSmall(request, LARGEST);
  if (whole) wholeBody.parse(parser)(whole, request, response, next);
};

// Functions have their own limits. This one is for everything else that the protocol offers, for each address.
const asked = new Tries('asked', 120 * PLAYERS, 60 * 1000);
function isSeldom(request, response, next) {
  if (isOperators(request)) return next();
  const address = addressOf(request);
  if (asked.isOver(address)) return refuse(response, 429, 'That was too often. Wait a moment.');
  asked.add(address);
  next();
}

// GET requests with a body are refused. The protocol's server would read the body itself, without these limits, and the game
// never sends one.
const withoutBody = (request, response, next) =>
  ['GET', 'HEAD'].includes(request.method) && (Number(request.get('Content-Length') ?? 0) !== 0 || request.get('Transfer-Encoding')) ? refuse(response, 400, 'That cannot be sent here.') : next();

// Reads and checks all bodies. The protocol's server doesn't read them again.
function bodies() {
  const router = express.Router();
  router.use(asTheGameSpells, withoutBody);
  router.use(['/users', '/classes', '/logout'], isSeldom);
  for (const [name, megabytes] of Object.entries(LARGE)) router.post(`/functions/${name}`, forAccounts(megabytes << 20, json(megabytes << 20)));
  router.post('/files/:name', forAccounts(LARGEST_FILE, express.raw({limit: LARGEST_FILE, inflate: false, type: () => true})));
  router.use(['/functions', '/users', '/classes', '/logout'], forAll(json(LARGEST)), asTheGameWraps);
  router.use('/functions', only(IN_FORMS));
  router.use(['/users', '/classes'], only(sendable));
  router.use(['/users', '/classes'], partOfList);
  router.use('/classes', inTurn);
  return router;
}

// ---- The protocol's own objects

// The protocol's special objects are allowed where a function's form names them, and in records that the operator writes.
// Elsewhere they make no sense, and the server would fail when it reads them, or when it sends a record that contains one.
const IN_FORMS = ['File', 'Date', 'Bytes'];

const holdsOther = (value, kinds) => typeof value === 'object' && value !== null &&
  (('__type' in value && !kinds.includes(value.__type)) || '__op' in value || Object.values(value).some(one => holdsOther(one, kinds)));
const isOperators = request => request.get('X-Parse-Master-Key') === Parse.masterKey;
const only = kinds => (request, response, next) =>
  !isOperators(request) && holdsOther(request.body, kinds) ? response.status(400).json({code: 142, error: 'That cannot be sent here.'}) : next();

// ---- Lists

const LONGEST_LIST = 1000;
// The game's queries are short. Long conditions would hold up everybody, and the server copies a field's whole name for each
// dot in it.
const LONGEST_QUESTION = 1000;
const isPart = ({limit = 0, skip = 0}) => limit >= 0 && limit <= LONGEST_LIST && skip >= 0;
function partOfList({query}, response, next) {
  if (!isPart(query)) response.status(400).json({code: 102, error: `A list has 0 to ${LONGEST_LIST} records.`});
  else if (Object.values(query).some(text => text.length > LONGEST_QUESTION)) response.status(400).json({code: 102, error: 'That asks for too much at once.'});
  else next();
}

// These queries can keep the database busy for long, and there are few connections. So each address has only a few turns at
// once. A turn ends at the latest after the longest query, also when the client doesn't read the answer.
const takeTurn = turnsByAddress(MOST_OF_ADDRESS);
const inTurn = (request, response, next) => takeTurn(() => new Promise(resolve => {
  if (response.closed) return resolve();  // the client has gone meanwhile
  const latest = setTimeout(resolve, Database.LONGEST_STATEMENT);
  response.on('close', () => {
    clearTimeout(latest);
    resolve();
  });
  next();
}));

// ---- The disk

// PostgreSQL ends when the disk is full, and can't start again. So uploads stop first, then records. Logging in needs only
// little room.
const FOR_LOGINS = 24 << 20;
function needRoom(request, response, next) {
  if (request.method === 'GET' || room() >= FOR_LOGINS) next();
  else refuse(response, statusIfFull(request), 'The server is full.');
}

module.exports = {LARGEST, METHODS, ROUTES, bodies, needRoom};
