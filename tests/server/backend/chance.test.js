// Sends random nonsense to every address and function. Each request must get an answer, and none may fail inside the server.
// They are the same ones each time. SEED=5 sends others, and FOR=600 goes on for ten minutes.
const assert = require('node:assert/strict');
const fs = require('node:fs');
const path = require('node:path');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const CLOUD = path.join(__dirname, '../../../server/backend/cloud'), AT_ONCE = 8;
const SEED = Number(process.env.SEED ?? 1), SECONDS = Number(process.env.FOR ?? 0), REQUESTS = 3000;

let state = SEED;
function chance() {
  state = (state + 0x6D2B79F5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), state | 1);
  mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
}
const one = list => list[Math.floor(chance() * list.length)];

let backend, players, ids;
before(async () => {
  backend = await Backend.start();
  players = await Promise.all(['Anna', 'Ben', 'Carla'].map(name => backend.join(name)));
  const [anna] = players, result = async (name, parameters) => (await backend.call(name, parameters, anna)).result;
  const content = {name: 'Canyon', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  const level = (await result('SaveLevel_v6', content)).level.objectId;
  ids = [
    level, (await result('SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], published: true})).levelGroupId,
    (await result('buildworld_create_v3', {name: 'Den', maxPlayers: 4})).objectId, (await backend.send('GET', 'users/me', undefined, anna)).objectId,
    (await result('SaveCommunityGameMode', {name: 'Tag', kind: 'mode', source: 'class Tag {}', isPublished: true})).objectId,
  ];
});
after(() => backend.stop());

// ---- Values

const ODD = [
  null, '', ' ', '\0', '\ud800', '%00', '../..', '$ne', '__proto__', 'x'.repeat(3000), 0, -1, 1.5, 2 ** 53, 1e308, -1e308, true, false, [], {}, [[[]]], [null], {a: null},
  {$ne: 1}, {$regex: '(a*)*$'}, {length: 1e9}, {toString: 1}, {toJSON: 1}, {then: 1}, {constructor: {prototype: 1}}, JSON.parse('{"__proto__": {"isAdmin": true}}'),
  {__type: 'Date', iso: 'x'}, {__type: 'Date'}, {__type: 'Bytes', base64: 7}, {__type: 'File', name: 'x'}, {__type: 'File', name: 5, url: {}}, {__type: 'File'},
];
// The protocol's special objects and operations, which must be refused before a function runs.
const OWN = [
  {__op: 'Delete'}, {__op: 'Increment', amount: 'x'}, {__op: 'AddRelation', objects: [1]}, {__op: 'Batch', ops: 1}, {__type: 'Object', className: 'X'}, {__type: 'Object'},
  {__type: 'Pointer', className: '_User', objectId: 'x'}, {__type: 'Pointer'}, {__type: 'GeoPoint', latitude: 1e9}, {__type: 'Polygon', coordinates: 1}, {__type: 'Relation', className: 'X'}, {__type: 'Unknown'},
];
const right = {
  Id: () => one(ids), Text: () => one(['FREESTYLE', 'Freestyle', 'home', '1']), Words: () => one(['', 'Canyon']), OneOf: () => one(['Freestyle', 'Tag', 'mode', 'favoriteLevels', 'yearly']),
  Whole: () => one([0, 1, 2, 9000]), Count: () => one([0, 1, 50]), Decimal: () => one([0, 0.5, Date.now()]), Flag: () => chance() < 0.5, Moment: () => ({__type: 'Date', iso: new Date().toISOString()}),
  Bytes: () => bytes(9), Upload: () => ({__type: 'File', name: 'x', url: 'http://x/x'}), List: () => one([[], ids, ['FREESTYLE']]), Table: () => one([{}, {FREESTYLE: 1}]),
};

// All names in all forms, with their kinds. Each function picks the ones that it needs.
const source = fs.readdirSync(CLOUD).map(file => fs.readFileSync(path.join(CLOUD, file), 'utf8')).join('\n');
const kinds = new Map();
for (const [, name, kind] of source.matchAll(/(\w+): (?:Maybe\()?([A-Z][a-z]\w*)/g))
  if (Object.hasOwn(right, kind)) kinds.set(name, [...kinds.get(name) ?? [], kind]);
const functions = [...new Set([...source.matchAll(/define\w*\('(\w+)'/g)].map(([, name]) => name))];
const values = () => ({
  ...Object.fromEntries([...kinds].filter(() => chance() < 0.9).map(([name, those]) => [name, chance() < 0.06 ? one(ODD) : right[one(those)]()])),
  ...chance() < 0.1 && {[one([...kinds.keys()])]: one(OWN)},
});

// ---- Requests

const RECORDS = ['users', 'users/me', 'classes/GameSettings', 'classes/ZOZizizaEvent', 'classes/AIGenericEvent', 'classes/_User', 'classes/BuildWorld', 'classes/__proto__'];
const odd = () => one([one(ODD), one(OWN), {[one(['username', 'password', 'email', 'where', '_method', '_ApplicationId', '_SessionToken', '_MasterKey', 'ACL', 'authData', 'x'])]: one([...ODD, ...OWN]), username: `n${chance()}`.slice(0, 19), password: 'hunter2'}]);
const HEADERS = [...Array(60).fill({}), {'Content-Type': 'text/plain'}, {'Content-Type': 'multipart/form-data'}, {'Content-Encoding': 'gzip'}, {'X-Parse-Session-Token': 'r:x'}, {'X-Parse-Installation-Id': '\\"'},
  {'X-Parse-Cloud-Context': '['}, {'X-Parse-Request-Id': 'x'}, {'X-Parse-Client-Version': '('}, {Authorization: 'Basic x'}, {'X-HTTP-Method-Override': 'DELETE'}, {Range: 'bytes=9-1'}];

// The protocol's server writes names and values of queries into its SQL. If one of these got out of its quotation marks,
// this record would be created.
const RECORD = 'bychance', INSERT = `a'; INSERT INTO "GameSettings" ("objectId") VALUES ('${RECORD}') ON CONFLICT DO NOTHING; --`;
const name = () => `${one(['', '-', 'Key,'])}${one(['disabledToggles', 'transparentDebug', 'Key'])}${one(['', '.a', `.$${1 + Math.floor(9 * chance())}`, `.$${1 + Math.floor(9 * chance())}:raw`, `.a${INSERT}`])}`;
const condition = () => ({objectId: 'a', [one(['status', 'truckName', name()])]: one([INSERT, {$ne: INSERT}, {$in: [INSERT]}, {$regex: `\\Q${INSERT}\\E`}, {$exists: INSERT}])});
const question = () => `${one(['', '/'])}classes/${one(['ZOZizizaEvent', 'AIGenericEvent', 'GameSettings'])}?where=${encodeURIComponent(JSON.stringify(condition()))}&${one(['order', 'order', 'keys', 'include', 'order[]'])}=${encodeURIComponent(name())}`;
const wrapped = () => ({_method: one(['GET', 'HEAD', 'get', 'OPTIONS', 'PUT']), where: condition(), [one(['order', 'keys', 'include'])]: name()});

function request(count) {
  const as = one([...players, ...players, undefined]);
  if (chance() < 0.2) return ['GET', question(), undefined, as, {}];
  if (chance() < 0.05) return ['POST', one(RECORDS), wrapped(), as, {}];
  if (chance() < 0.7) return ['POST', `functions/${functions[count % functions.length]}`, values(), as, one(HEADERS)];
  const query = chance() < 0.5 ? '' : `?${one(['where', 'order', 'limit', 'skip', 'keys', 'include', 'count', 'x[y]'])}=${encodeURIComponent(one([JSON.stringify(one(ODD)), JSON.stringify({user: one(ODD)}), '%', '-1']))}`;
  const target = one([...RECORDS, `users/${ids[3]}`, 'logout', 'files/a.png', 'files/%00', 'files/%E0%A4%A', 'functions/x', 'functions/toString', 'login', 'batch']);
  const method = one(['GET', 'POST', 'PUT', 'DELETE']), body = one([odd, odd, odd, () => '{"a":', () => '[1', () => '"x"'])();
  return [method, target + query, method === 'GET' ? undefined : body, as, one(HEADERS)];
}

// The protocol's server answers odd queries with errors of its own, which are fine.
const hasFailed = (target, {status, code, error}) =>
  !status || error === 'The server could not do that.' || (target.startsWith('functions/') && (status === 500 || (code === 141 && !/^Invalid function/.test(error))));

test(`odd requests end only themselves (SEED=${SEED})`, async () => {
  const end = Date.now() + 1000 * SECONDS, failed = new Map();
  let count = 0;
  const go = async () => {
    while (SECONDS ? Date.now() < end : count < REQUESTS) {
      const asked = request(count++), answer = await Promise.race([backend.send(...asked).catch(error => ({error: String(error.cause ?? error)})), new Promise(resolve => setTimeout(resolve, 100_000, {error: 'no answer'}).unref())]);
      if (hasFailed(asked[1], answer)) failed.set(`${asked[0]} ${asked[1]}`, `${answer.error ?? answer.message} ${JSON.stringify(asked.slice(2))}`);
    }
  };
  await Promise.all(Array.from({length: AT_ONCE}, go));
  assert.deepEqual(Object.fromEntries(failed), {});
  assert.equal(backend.sql(`SELECT count(*) FROM "GameSettings" WHERE "objectId" = '${RECORD}'`), '0', 'a question has written into the database');
});
