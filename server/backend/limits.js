// How much a request may bring, and an account in a day. Asked before anybody reads it; how often each function may be called
// stands beside its name.
const express = require('express');
const {RESERVE, room} = require('./files');
const {Tries, addressOf} = require('./cloud/tries');

const LARGEST = 256 << 10;
// Of one body. Reading a million values stops everybody for half a second, and deep ones are read by functions that call themselves.
const MOST_VALUES = 100_000, MOST_DEPTH = 40, MOST_SIGNS = 2_000_000;  // the last: outside of texts
const FOR_A_QUOTE = 5;  // signs: finding one takes as long

// Functions that may bring more, from accounts only.
const LARGE = {
  SaveLevel_v6: '64mb', SaveCommunityLevelProp: '64mb', SaveCommunityGameMode: '4mb', UploadScreenshot: '8mb', SaveGame: '32mb',
  AI_CreateLivery: '2mb', AI_EditLivery: '2mb', AI_Generate: '1mb', UploadUserLiveryTruck_v2: '8mb', ScriptAI_Turn: '2mb',
  buildworld_saveState_v2: '64mb', buildplot_save_v2: '16mb', buildworld_setScreenshot: '8mb',
};
const LARGEST_FILE = '64mb';
const MOST_A_DAY = 1 << 30;  // bytes of such bodies from one account. Large ones may take a third of the room that is left
const MOST_AT_ONCE = 2, MOST_WAITING = 20;  // such bodies of one account: each takes several times its size while it is read

const LEAST_COUNTED = 32 << 10;  // a small file takes its place, too

// ---- What a body holds

// Throws when it would take long to read. Signs inside texts count for nothing.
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

const json = limit => express.json({limit, type: () => true, verify: checkValues});

// ---- Large bodies

async function accountOf(request) {
  const sessionToken = request.get('X-Parse-Session-Token');
  if (!sessionToken) return undefined;
  const session = await new Parse.Query(Parse.Session).equalTo('sessionToken', sessionToken).first({useMasterKey: true});
  return session && !(session.get('expiresAt') < new Date()) ? session.get('user')?.id : undefined;
}

const sent = new Tries('bytes', MOST_A_DAY, 24 * 3600 * 1000);  // bytes, by account and by address

// Accounts are free, so an address has its share as well. It is a large one: whole schools have one address.
async function mayBring(account, address, bytes) {
  const free = bytes > LARGEST ? Math.max(await room() - RESERVE, 0) : Infinity;
  return sent.count(account) + bytes <= Math.min(free / 3, MOST_A_DAY) && sent.count(address) + bytes <= free / 2;
}

const turns = new Map();  // by account: {running, waiting}

// Resolves when it is this one's turn, which ends with the response.
function turnOf(account, response) {
  const own = turns.get(account) ?? {running: 0, waiting: []};
  turns.set(account, own);
  response.on('close', () => {
    own.waiting = own.waiting.filter(one => one.response !== response);
    if (response.hasTurn) own.running--;
    begin();
    if (!own.running && !own.waiting.length && turns.get(account) === own) turns.delete(account);
  });
  const begin = () => {
    while (own.running < MOST_AT_ONCE && own.waiting.length) {
      const next = own.waiting.shift();
      next.response.hasTurn = true;
      own.running++;
      next.resolve();
    }
  };
  return new Promise(resolve => {
    own.waiting.push({response, resolve});
    begin();
  });
}

const refuse = (response, status, error) => response.status(status).set('Connection', 'close').json({code: status === 429 ? 155 : 130, error});

const forAccounts = read => async (request, response, next) => {
  const account = await accountOf(request), address = addressOf(request), bytes = Number(request.get('Content-Length'));
  if (!account) return next();
  if (!(bytes >= 0)) return refuse(response, 411, 'Say how long it is.');
  if (turns.get(account)?.waiting.length >= MOST_WAITING) return refuse(response, 429, 'That was too much at once.');
  if (!await mayBring(account, address, bytes)) return refuse(response, 429, 'That was all for today. The server has no room for more.');
  for (const who of [account, address]) sent.add(who, Math.max(bytes, LEAST_COUNTED));
  if (response.destroyed) return;  // gone meanwhile: nothing would end its turn
  await turnOf(account, response);
  read(request, response, next);
};

// What it has read, the server does not read again.
function bodies() {
  const router = express.Router();
  for (const [name, limit] of Object.entries(LARGE)) router.post(`/functions/${name}`, forAccounts(json(limit)));
  router.post('/files/:name', forAccounts(express.raw({limit: LARGEST_FILE, type: () => true})));
  router.use(['/functions', '/users', '/classes', '/logout'], json(LARGEST));
  router.use('/functions', only(IN_FORMS));
  router.use(['/users', '/classes'], only([]));
  router.use('/classes', partOfList);
  return router;
}

// ---- The protocol's own objects

// They come in where a function's form names them, and, with its operations, in records that the operator writes. Others make no sense,
// and the server would fail while it reads them, or when it tells of a record that holds one.
const IN_FORMS = ['File', 'Date', 'Bytes'];

const holdsOther = (value, kinds) => typeof value === 'object' && value !== null &&
  (('__type' in value && !kinds.includes(value.__type)) || '__op' in value || Object.values(value).some(one => holdsOther(one, kinds)));
const only = kinds => (request, response, next) =>
  request.get('X-Parse-Master-Key') !== Parse.masterKey && holdsOther(request.body, kinds) ? response.status(400).json({code: 142, error: 'That cannot be sent here.'}) : next();

// ---- Lists

const LONGEST_LIST = 1000;
const isPart = ({limit = 0, skip = 0}) => limit >= 0 && limit <= LONGEST_LIST && skip >= 0;
const partOfList = (request, response, next) =>
  isPart({...request.query, ...request.body}) ? next() : response.status(400).json({code: 102, error: `A list has 0 to ${LONGEST_LIST} records.`});

// ---- The disk

// A database that finds no room ends, and does not start again. Uploads stop first, then records; logging in needs little.
const FOR_LOGINS = 24 << 20;
async function needRoom(request, response, next) {
  if (request.method === 'GET' || await room() >= FOR_LOGINS) next();
  else response.status(503).json({code: 1, error: 'The server is full.'});
}

module.exports = {LARGEST, bodies, needRoom};
