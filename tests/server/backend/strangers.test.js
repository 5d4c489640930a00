// Tests attacks of strangers on the backend. One backend serves all tests.
const assert = require('node:assert/strict');
const {once} = require('node:events');
const fs = require('node:fs');
const http = require('node:http');
const {after, before, test} = require('node:test');
const {setTimeout: sleep} = require('node:timers/promises');
const {gzipSync} = require('node:zlib');
const {Backend, bytes} = require('./backend');
const askTwice = require('../two_questions');

const FORBIDDEN = 119, WRONG = 142;

let backend, anna;
before(async () => {
  backend = await Backend.start();
  anna = await backend.join('Anna');
  assert.ok(anna);
});
after(() => backend.stop());

const levelOf = more => ({name: 'Canyon', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(100), levelDataBytesBinary: bytes(100), isPublished: true, ...more});

test('whoever asks again before the answer has come loses the line', async () => {
  for (const path of ['/pictures/made-up', '/play', '/parse/classes/GameSettings']) assert.ok(await askTwice(backend.url, path) <= 1, path);
});

test('an upload with an endless name is refused, and others go on', async () => {
  const {code} = await backend.send('POST', `files/a${'%20'.repeat(100)}b.bin`, new Uint8Array(10), anna);
  assert.equal(code, 122);
  const file = await backend.send('POST', 'files/a%20b.bin', new Uint8Array(10), anna);
  assert.equal((await fetch(file.url)).headers.get('content-length'), '10');
});

test('nobody makes classes, fields or records, and the settings stay open to all', async () => {
  for (const name of ['Mine', 'GameSettings', 'PublishedLevel', '_Role', '_Installation'])
    assert.equal((await backend.send('POST', `classes/${name}`, {Key: 'speed', Value: '0'}, anna)).code, FORBIDDEN, name);
  for (const name of ['PublishedLevel', '_User']) assert.equal((await backend.send('GET', `classes/${name}`, undefined, anna)).code, FORBIDDEN, name);
  assert.equal((await backend.send('POST', 'users', {username: 'Odd', password: 'hunter2', email: 'o@example.org', isAlpha: 'yes', speed: {}})).code, FORBIDDEN);
  assert.ok(await backend.join('Even'));

  await backend.send('POST', 'classes/GameSettings', {Key: 'speed', Value: 'fast'}, 'master');
  assert.equal((await backend.send('GET', 'classes/GameSettings')).results.find(one => one.Key === 'speed').Value, 'fast');
});

test('only plain texts are looked for', async () => {
  const query = pattern => backend.send('GET', `classes/GameSettings?where=${encodeURIComponent(JSON.stringify({$and: [{Key: {$regex: pattern}}]}))}`);
  assert.equal((await query('(a*)*(b*)*\\1$')).code, FORBIDDEN);
  assert.equal((await query('\\Qa\\E(a*)*\\E')).code, FORBIDDEN);
  assert.equal((await query('\\Q\n|(a{1,200}){1,200}\\E')).code, FORBIDDEN);
  assert.equal((await query('\\Qspe\\E')).status, 200);
});

test('nobody writes into the database by the order of a list', async () => {
  const condition = {objectId: 'a', status: `a'; UPDATE "GameSettings" SET "Value" = 'changed'; --`}, where = encodeURIComponent(JSON.stringify(condition));
  for (const name of ['order', 'keys', 'include']) for (const value of ['disabledToggles.$5:raw', 'createdAt,disabledToggles.$5:raw', '-disabledToggles.$5:raw'])
    assert.equal((await backend.send('GET', `classes/ZOZizizaEvent?where=${where}&${name}=${value}`)).code, FORBIDDEN, `${name}=${value}`);
  for (const _method of ['GET', 'HEAD', 'head', ['GET']])
    assert.equal((await backend.send('POST', 'classes/ZOZizizaEvent', {_method, where: condition, order: 'disabledToggles.$5:raw'})).code, FORBIDDEN, String(_method));
  assert.equal(backend.sql(`SELECT count(*) FROM "GameSettings" WHERE "Value" = 'changed'`), '0');
  assert.equal((await backend.send('GET', 'classes/GameSettings?order=-createdAt,objectId&keys=Key,Value&limit=9&skip=0')).status, 200);
  const masters = backend.sql(`SELECT count(*) FROM pg_stat_activity JOIN pg_roles ON rolname = usename WHERE rolsuper AND backend_type = 'client backend' AND pid <> pg_backend_pid()`);
  assert.equal(masters, '0', 'who does that nonetheless runs no programs');
});

test('nobody has the server read a whole class for a question', async () => {
  const inner = {className: 'ZOZizizaEvent', where: {}};
  for (const condition of [{$inQuery: inner}, {$notInQuery: inner}, {$select: {query: inner, key: 'truckName'}}, {$dontSelect: {query: inner, key: 'truckName'}}, {$text: {$search: {$term: 'a'}}}])
    for (const where of [{parentEvent: condition}, {$and: [{parentEvent: condition}]}])
      assert.equal((await backend.send('GET', `classes/ZOZizizaEvent?where=${encodeURIComponent(JSON.stringify(where))}`, undefined, anna)).code, FORBIDDEN, JSON.stringify(where));
});

// The longest time in milliseconds for which the server's main thread was busy until `done`, while another player waits.
// Only its own processor time counts, since a busy machine delays everything.
async function longestWorkUntil(done) {
  const worked = () => Number(fs.readFileSync(`/proc/${backend.process.pid}/schedstat`, 'utf8').split(' ')[0]) / 1e6;
  let isDone = false, longest = 0;
  done.finally(() => { isDone = true; });
  while (!isDone) {
    const before = worked();
    await backend.call('GetOnlineCounts_v2');
    longest = Math.max(longest, worked() - before);
  }
  return longest;
}

test('an endless question is refused at once, however it is sent', async () => {
  const include = 'user.'.repeat(40_000);
  for (const target of ['classes/GameSettings', 'users', 'users/me'])
    assert.equal((await backend.send('POST', target, {_method: 'GET', include})).status, 400, target);
  assert.equal((await backend.send('POST', 'classes/GameSettings', {_method: 'GET', where: {$or: Array(9000).fill({Key: 'a'})}})).status, 400);
  const {port, pathname} = new URL(backend.url), body = JSON.stringify({include});
  const asked = http.request({port, path: `${pathname}/classes/GameSettings`, method: 'GET', headers: {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'Content-Length': body.length}});
  asked.end(body);
  const [answer] = await once(asked, 'response');
  answer.resume();
  assert.equal(answer.statusCode, 400);
  for (const name of ['include', 'include[]', 'include%5Ba%5D', 'keys', 'where[Key]'])
    for (const target of ['classes/GameSettings', 'users', 'users/me', `users/${'a'.repeat(10)}`])
      for (const [method, body] of [['GET'], ['POST', {_method: 'GET', include: ''}]])
        assert.ok([102, 119, 130].includes((await backend.send(method, `${target}?${name}=${'Key.'.repeat(1000)}`, body)).code), `${method} ${target} ${name}`);
});

test('an address with two slashes passes by no limit', async () => {
  for (const address of ['/files/a.bin', 'files//a.bin', '/users', '/functions/GetOnlineCounts_v2'])
    assert.equal((await backend.send('POST', address, new Uint8Array(10), anna)).code, FORBIDDEN, address);
});

test('a request says who sends it, and how, where the game does', async () => {
  const post = (address, headers, body) => fetch(`${backend.url}/${address}`, {method: 'POST', headers: {'X-Parse-Windows-Key': backend.key, ...headers}, body, signal: AbortSignal.timeout(10_000)});
  const own = {'X-Parse-Application-Id': backend.id}, annas = {'X-Parse-Session-Token': anna}, inBody = {_ApplicationId: backend.id};
  assert.equal((await post('files/a.bin', annas, JSON.stringify({...inBody, base64: 'AAAA'}))).status, 403, 'or a file is read as a list of values');
  assert.equal((await post('functions/GetOnlineCounts_v2', {}, JSON.stringify(inBody))).status, 403);
  for (const more of [{_SessionToken: anna}, {_MasterKey: 'x'}, {_ContentType: 'x'}, {_context: {}}]) assert.equal((await post('functions/GetOnlineCounts_v2', own, JSON.stringify(more))).status, 400);
  for (const more of [{authData: {anonymous: {id: 'x'}}}, {objectId: 'mine'}]) assert.equal((await post('users', own, JSON.stringify({username: 'Odd', password: 'hunter2', email: 'o@example.org', ...more}))).status, 400);
});

test('nobody sends a large body packed as a small one', async () => {
  const packed = gzipSync(Buffer.alloc(60e6)), asPacked = {'Content-Encoding': 'gzip'};
  for (const address of ['files/a.bin', 'functions/SaveGame', 'functions/GetOnlineCounts_v2', 'users'])
    assert.equal((await backend.send('POST', address, packed, anna, asPacked)).status, 415, address);
});

test('large bodies are for accounts that save levels', async () => {
  const filled = (sign, size = 60e6, before = '') => Buffer.concat([Buffer.from(before), Buffer.alloc(size, sign)]);
  const flood = filled('1,', 8e6, '{"a":['), deep = filled('['), quotes = filled('\\"', 60e6, '{"a":"'), blanks = filled(' ');
  for (const [name, session, body] of [['GetGameConfig_v2', anna, flood], ['SaveLevel_v6', undefined, flood], ['SaveLevel_v6', 'r:guessed', flood],
    ['SaveLevel_v6', anna, flood], ['SaveLevel_v6', anna, deep], ['SaveLevel_v6', anna, quotes], ['SaveLevel_v6', anna, blanks], ['GetGameConfig_v2', undefined, deep.subarray(0, 2e5)]]) {
    const flooding = backend.call(name, body, session).catch(() => ({status: 0}));
    assert.ok(await longestWorkUntil(flooding) < 3000, `${name} ${body.subarray(0, 8)}`);
    assert.notEqual((await flooding).status, 200);
  }
  const saved = await backend.call('SaveLevel_v6', levelOf({levelDataBytes: bytes(5 << 20)}), anna);
  assert.equal((await fetch(saved.result.revision.levelFile.url)).headers.get('content-length'), String(5 << 20));
});

function memory() {
  const children = fs.readFileSync(`/proc/${backend.process.pid}/task/${backend.process.pid}/children`, 'utf8').trim().split(' ');
  const worker = children.find(pid => fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('worker'));
  return Number(fs.readFileSync(`/proc/${worker}/status`, 'utf8').match(/VmRSS:\s+(\d+)/)[1]) / 1024;
}

test('large answers that nobody reads take little memory', async () => {
  const before = memory(), headers = {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'X-Parse-Session-Token': anna}, held = [];
  const file = await backend.send('POST', 'files/large.bin', new Uint8Array(16 << 20), anna);
  await backend.call('SaveGame', {name: 'large', data: bytes(5 << 20)}, anna);
  const ask = (method, url, body) => held.push(http.request(url, {method, headers}, response => response.pause()).on('error', () => {}).end(body));
  for (let i = 0; i < 40; i++) ask('GET', file.url), ask('POST', `${backend.url}/functions/LoadSavedGame`, '{"name":"large"}');
  await new Promise(resolve => setTimeout(resolve, 2000));
  assert.ok(memory() < before + 300, `${memory() - before} MB`);
  assert.equal(Buffer.from(await (await fetch(file.url)).arrayBuffer()).length, 16 << 20);
  for (const request of held) request.destroy();
});

test('nor do lists, which one makes long and many ask for', async () => {
  const source = '\u4e00'.repeat(499_000), before = memory(), held = [];
  for (let i = 0; i < 4; i++) await backend.call('SaveCommunityGameMode', {kind: 'mode', name: `Long ${i}`, source, files: {a: source}, isPublished: true, apiVersion: 1}, anna);
  const headers = {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key};
  for (let i = 0; i < 80; i++)  // 960 MB
    held.push(http.request(`${backend.url}/functions/GetCommunityGameModes`, {method: 'POST', headers}, response => response.pause()).on('error', () => {}).end('{"returnCount":100,"kind":"mode","apiVersion":99}'));
  await new Promise(resolve => setTimeout(resolve, 4000));
  assert.ok(memory() < before + 500, `${memory() - before} MB`);
  assert.ok((await backend.call('GetOnlineCounts_v2')).result, 'others at that address go on');
  for (const request of held) request.destroy();
});

test('large bodies that never end take little memory, whoever sends them', async () => {
  const players = await Promise.all(Array.from({length: 6}, (_, i) => backend.join(`Holder ${i}`))), part = Buffer.alloc(1 << 20, 'x');
  const before = memory();
  const headers = {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'Content-Length': 60 << 20};
  const held = [...players, ...players].map(session => {
    const request = http.request(`${backend.url}/functions/SaveLevel_v6`, {method: 'POST', headers: {...headers, 'X-Parse-Session-Token': session}}).on('error', () => {});
    for (let i = 0; i < 59; i++) request.write(part);
    return request;
  });
  await new Promise(resolve => setTimeout(resolve, 2000));
  assert.ok(memory() < before + 250, `${memory() - before} MB`);
  assert.ok((await backend.call('GetOnlineCounts_v2')).result);
  for (const request of held) request.destroy();
});

test('texts and lists of levels, scripts and accounts have an end', async () => {
  const long = 'x'.repeat(100_000), many = Array(10_000).fill('x');
  const kept = ({result}) => JSON.stringify(result ?? {}).length;
  for (const more of [{description: long}, {gameModes: Array(1000).fill(1)}, {gameModeData: Object.fromEntries(many.map((x, i) => [x + i, 1]))},
    {modIds: many}, {scriptedModeNames: [long]}, {gameModeData: {[long]: 1}}, {name: long}]) {
    const answer = await backend.call('SaveLevel_v6', levelOf(more), anna);
    assert.ok(answer.code === WRONG || kept(answer) < 10_000, Object.keys(more)[0]);
  }
  for (const more of [{files: {hud: long.repeat(6)}}, {files: Object.fromEntries(many.map((x, i) => [x + i, '']))}, {propertySchema: Array(5000).fill({key: 'x'})}, {tags: many}]) {
    const answer = await backend.call('SaveCommunityGameMode', {name: 'Tag', source: 'class Tag {}', ...more}, anna);
    assert.equal(answer.code, WRONG, Object.keys(more)[0]);
  }
  assert.equal((await backend.call('VGCC_ReportContent', {contentClassName: 'x', objectId: 'x', reportList: many}, anna)).code, WRONG);
  assert.equal((await backend.send('POST', 'users', {username: long, password: 'hunter2', email: 'l@example.org'})).code, WRONG);
});

test('a text in the place of an object is refused at once', async () => {
  const long = 'x'.repeat(4e6 - 1000);
  for (const [name, body] of [['SaveLevel_v6', levelOf({gameModeData: long})], ['SaveCommunityGameMode', {name: 'Tag', source: 'class Tag {}', files: long}]]) {
    const saving = backend.call(name, body, anna);
    assert.ok(await longestWorkUntil(saving) < 3000, name);
    assert.equal((await saving).code, WRONG, name);
  }
});

test('what all players read has only what the game can send', async () => {
  const level = (await backend.call('SaveLevel_v6', levelOf(), anna)).result.level.objectId;
  for (const [gamemode, levelScore] of [['Invented', 5000], ['Drag', 5], ['Freestyle', 60_000_000]])
    assert.equal((await backend.call('PostCommunityLevelScore_v8', {level, gamemode, levelScore}, anna)).code, WRONG, `${levelScore} in ${gamemode}`);
  const objectId = (await backend.call('buildworld_create_v3', {name: 'Mudtown', baseLevelId: '', maxPlayers: 4}, anna)).result.objectId;
  const save = plotAssignments => backend.call('buildworld_saveState_v2', {objectId, revision: 1, dataBytes: 'AAAA', plotAssignments}, anna);
  assert.equal((await save({plot: 'x'.repeat(1e6)})).code, WRONG);
  assert.equal((await save({plot: 'Anna'})).result.ok, true);
});

test('many wins sent at once are one', async () => {
  await Promise.all(Array.from({length: 10}, () => backend.call('PostEventWin_v2', {eventType: 'Tag'}, anna)));
  assert.equal((await backend.call('GetEventChampions', {days: 1, limit: 1})).result.champions[0].Wins, 1);
});

test('passwords and codes are not guessed', async () => {
  const logIn = (emailOrUsername, password) => backend.call('LogInAsyncCaseInsensitive', {emailOrUsername, password});
  await backend.join('Ben');
  for (let i = 0; i < 10; i++) assert.equal((await logIn('Ben', `guess ${i}`)).code, 101);
  assert.match((await logIn('ben@example.org', 'hunter2')).error, /Too many/);
  assert.ok((await logIn('Anna', 'hunter2')).result);
  assert.equal((await backend.send('POST', 'login', {username: 'Ben', password: 'hunter2'})).code, FORBIDDEN);
});

test('who guesses from many places shuts out strangers, not the player himself', async () => {
  const from = device => (emailOrUsername, password) => backend.send('POST', 'functions/LogInAsyncCaseInsensitive', {emailOrUsername, password}, undefined, {'X-Parse-Installation-Id': device});
  const owner = from('0b6f4c1e-owner'), stranger = from('5d0a77aa-stranger');
  await backend.join('Cara');
  assert.ok((await owner('Cara', 'hunter2')).result);
  const codes = await Promise.all(Array.from({length: 40}, (_, i) => stranger('Cara', `guess ${i}`)));  // all at once
  assert.equal(codes.filter(one => /Too many/.test(one.error)).length, 30);
  assert.ok((await owner('Cara', 'hunter2')).result);
});

test('a clock that is set back shuts nobody out', async () => {
  const dora = await backend.join('Dora'), report = () => backend.call('VGCC_ReportContent', {contentClassName: 'Replay', objectId: 'x', reportList: ['spam']}, dora);
  for (let i = 0; i < 30; i++) await report();
  assert.match((await report()).error, /too often/);
  const now = backend.now();
  await backend.setClock(now - 24 * 3600 * 1000);
  assert.ok((await report()).result);
  await backend.setClock(now);
});

test('what was done in one hour counts no more in the next', async () => {
  const finn = await backend.join('Finn'), report = () => backend.call('VGCC_ReportContent', {contentClassName: 'Replay', objectId: 'x', reportList: ['spam']}, finn);
  const now = backend.now();
  for (const hour of [0, 1, 2]) {
    await backend.setClock(now + hour * 3601_000, {stands: true});
    for (let i = 0; i < 28; i++) assert.equal((await report()).error, undefined);
  }
  await sleep(1500);  // by then, all processes have told each other
  assert.equal((await report()).error, undefined);
  await backend.setClock(now);
});

test('names are plain, and nobody passes for another', async () => {
  const anna = await backend.join('Annabel'), {objectId} = await backend.send('GET', 'users/me', undefined, anna);
  for (const username of ['Annabel ', 'Ann\nabel', '<b>Ann</b>', 'An', 'x'.repeat(30), 'Ann\u200babel'])
    assert.equal((await backend.send('PUT', `users/${objectId}`, {username}, anna)).code, WRONG, JSON.stringify(username));
  for (const username of ['\u0410nnabel', 'ANNABEL', 'AnnabeI', 'Annabe1', 'Annabel\u3164', 'Ann\u0251bel', 'Anna\u034fbel']) assert.ok(!await backend.join(username), username);
  assert.ok((await backend.call('ChangeUsername', {username: 'Annab\u00e9l 2'}, anna)).result);
  assert.ok(await backend.join('Karl') && await backend.join('Kari'), 'a small i is no l');
});

test('a session is spoken for by its own host, and keeps its code', async () => {
  const [host, thief] = [await backend.join('Host'), await backend.join('Thief')], beat = {appVersion: '1', kind: 'lobby', playerCount: 1, open: true, listed: true, joinCode: 'ABCDE'};
  const tell = (who, more) => backend.call('PostSessionHeartbeat_v2', {...beat, sessionKey: 'arena', ...more}, who);
  const found = async () => (await backend.call('FindSessionByJoinCode_v2', {appVersion: '1', joinCode: 'ABCDE'})).result.sessionKey;
  await tell(host);
  await backend.setClock(backend.now() + 16_000);
  assert.equal((await tell(thief, {playerCount: 0})).code, FORBIDDEN);
  assert.ok((await tell(thief, {sessionKey: 'trap'})).result);
  assert.equal(await found(), 'arena');
  await tell(host, {sessionKey: 'arena 2'});
  assert.equal(await found(), 'arena 2');
  await backend.setClock(backend.now() + 60_000);
  assert.ok((await tell(thief)).result, 'the host is gone');
  for (const more of [{playerCount: 0}, {open: false, joinCode: ''}]) await tell(thief, more);
  assert.ok((await tell(host)).result, 'he only was away');
  assert.equal(await found(), 'arena');
  assert.equal((await tell(thief)).code, FORBIDDEN);

  // A machine's code belongs to it even while nobody plays there. All players of that machine can use it again.
  const [sister] = [await backend.join('Sister')], code = {joinCode: 'HOME1'};
  const whose = async () => (await backend.call('FindSessionByJoinCode_v2', {appVersion: '1', ...code})).result.sessionKey;
  await tell(host, {...code, sessionKey: 'home', machine: 'secret'});
  await tell(host, {...code, sessionKey: 'home', playerCount: 0});
  for (const machine of [undefined, 'guessed']) await tell(thief, {...code, sessionKey: 'trap 2', machine});
  assert.equal(await whose(), undefined);
  await tell(sister, {...code, sessionKey: 'sister', machine: 'secret'});
  assert.equal(await whose(), 'sister');
});

test('lists have an end, whatever a player adds', async () => {
  assert.equal((await backend.call('PostEventRecord_v2', {eventType: 'Invented', score: 5}, anna)).code, WRONG);
  const source = 'x'.repeat(450_000);
  for (let i = 0; i < 12; i++) await backend.call('SaveCommunityGameMode', {name: `Long ${i}`, kind: 'mod', source, apiVersion: 1, isPublished: true}, anna);
  let modes = [], pgToken = '', pages = 0;
  do {
    const {result} = await backend.call('GetCommunityGameModes', {kind: 'mod', apiVersion: 1, returnCount: 50, pgToken});
    assert.ok(JSON.stringify(result).length < 4e6);
    modes = [...modes, ...result.modes], pgToken = result.next_page, pages++;
  } while (pgToken);
  assert.deepEqual([new Set(modes.map(one => one.objectId)).size, pages > 1], [12, true]);
});

test('codes of leagues are not guessed', async () => {
  const gus = await backend.join('Gus'), guess = inviteCode => backend.call('GetLevelGroup_v3', {inviteCode}, gus);
  const level = (await backend.call('SaveLevel_v6', levelOf(), anna)).result.level.objectId;
  const {inviteCode} = (await backend.call('SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], groupName: 'Ours', published: false}, anna)).result;
  for (let i = 0; i < 10; i++) await guess(`ZZ${i}Z`);
  assert.equal((await guess(inviteCode)).result.levelGroupId, undefined);
});

test('a record that makes no sense ends nothing', async () => {
  const {objectId} = await backend.send('GET', 'users/me', undefined, anna), odd = [{__type: 'File', name: 'x'}, {__type: 'Object', className: 'X'}, {__type: 'Date', iso: 'x'}];
  for (const value of odd) {
    assert.equal((await backend.send('PUT', `users/${objectId}`, {posterAssignments: {a: value}}, anna)).status, 400);
    assert.equal((await backend.send('POST', 'users', {username: 'Odd one', password: 'hunter2', email: value})).status, 400);
    assert.equal((await backend.send('POST', 'users', {username: 'Odd one', password: 'hunter2', email: value}, 'master')).status, 400);
  }
  assert.equal((await backend.send('GET', 'users/me', undefined, anna)).status, 200);
});

test('nobody finds by sorting what others asked the painter for', async () => {
  for (const order of ['userPrompt', '%20userPrompt', '-userPrompt', 'createdAt,%20-userPrompt'])
    assert.equal((await backend.send('GET', `classes/ZOZizizaEvent?order=${order}`, undefined, anna)).code, FORBIDDEN, order);
});

test('who looks into an account as an administrator does so for an hour at most, and only as long as they are one', async () => {
  const [vera, walt] = await Promise.all(['Vera', 'Walt'].map(name => backend.join(name))), {objectId} = await backend.send('GET', 'users/me', undefined, vera);
  const make = isAdmin => backend.send('PUT', `users/${objectId}`, {isAdmin}, 'master');
  const look = async () => (await backend.call('AdminImpersonatePlayer', {username: 'Walt', reason: 'A test'}, vera)).result.sessionToken;
  const sees = async session => (await backend.send('GET', 'users/me', undefined, session)).username;
  await make(true);
  const first = await look(), second = await look();
  assert.equal(await sees(second), 'Walt');
  await make(false);
  for (const session of [first, second]) assert.equal(await sees(session), undefined);
  assert.equal(await sees(walt), 'Walt');
  await make(true);
  const third = await look();
  await backend.setClock(backend.now() + 3601_000);
  assert.equal(await sees(third), undefined);
});

test('new passwords take a while, so each player sets a few at a time', async () => {
  const xena = await backend.join('Xena'), {objectId} = await backend.send('GET', 'users/me', undefined, xena);
  const codes = [];
  for (let i = 0, session = xena; i < 8; i++) {
    const {code, sessionToken} = await backend.send('PUT', `users/${objectId}`, {password: `hunter ${i}`}, session);
    session = sessionToken ?? session;
    codes.push(code);
  }
  assert.deepEqual(codes.slice(0, 5), Array(5).fill(undefined));
  assert.ok(codes.slice(5).every(Boolean));
});

test('uploads whose player has gone before their turn hold up nobody', async () => {
  const olga = await backend.join('Olga'), upload = signal => fetch(`${backend.url}/files/icon.png`, {
    method: 'POST', signal, body: Buffer.alloc(1000),
    headers: {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'X-Parse-Session-Token': olga, 'Content-Type': 'image/png'},
  });
  backend.process.kill('SIGSTOP');  // like a machine that goes to sleep
  const givenUp = await Promise.allSettled([1, 2, 3].map(() => upload(AbortSignal.timeout(300))));
  backend.process.kill('SIGCONT');
  assert.deepEqual(givenUp.map(one => one.status), Array(3).fill('rejected'));
  assert.equal((await upload(AbortSignal.timeout(10_000))).status, 201);
});

test('of those who want one name at the same moment, one gets it', async () => {
  await backend.setClock(backend.now() + 2 * 3600_000);
  const register = (username, email) => backend.send('POST', 'users', {username, password: 'hunter2', email});
  const names = await Promise.all(['Greta', 'GRETA', 'greta', 'gReTa'].map((name, i) => register(name, `greta${i}@example.org`)));
  assert.deepEqual(names.map(one => one.code).sort(), [202, 202, 202, undefined]);
  const addresses = await Promise.all(['hilda@x.org', 'Hilda@x.org', 'HILDA@x.org'].map((email, i) => register(`Hilda ${i}`, email)));
  assert.deepEqual(addresses.map(one => one.code).sort(), [203, 203, undefined]);
});

test('no new name looks like that of another player', async () => {
  await backend.setClock(backend.now() + 2 * 3600_000);
  await backend.join('Annalise');
  const codeOf = async (username, i) => (await backend.send('POST', 'users', {username, password: 'hunter2', email: `twin${i}@example.org`})).code;
  const twins = ['Annalise\u034f', 'Annalise\u3164', 'Annalise\u2800', '\u0410nnalise', 'AnnaIise', 'Ann\u0251lise', 'ANNALlSE', 'ANNAL\u0399SE', '\u0410nn\u0251\u04cfise'];
  for (const [i, name] of twins.entries()) assert.equal(await codeOf(name, i), 202, escape(name));
  assert.equal(await codeOf('Annalisa', 'less'), undefined);
  await backend.join('Marcel'), await backend.join('Hans');
  // The last one only looks alike on screens that show names in capitals.
  for (const [i, name] of ['Mar\u03f2el', 'Marce\u04cf', 'Marce\ua7fe', '\u03b7ans'].entries()) assert.equal(await codeOf(name, `more${i}`), 202, escape(name));
});

// All copies of a player are compared with each other, so a copy can't have an endless list of earlier states.
test('what a saved game tells of its past has an end', async () => {
  const pat = await backend.join('Pat'), past = `${'x '.repeat(30_000)}home`;
  assert.equal((await backend.call('SaveGame', {name: 'MANUAL', data: bytes(10), career: {state: 'home', past}}, pat)).code, undefined);
  assert.equal(backend.sql(`SELECT past FROM "SavedGame" WHERE name = 'MANUAL'`).trim(), `${'x '.repeat(999)}home`);
});

test('one address fills neither the list of sessions nor the server with questions', async () => {
  await backend.setClock(backend.now(), {stands: true});
  const tell = (who, sessionKey) => backend.call('PostSessionHeartbeat_v2', {appVersion: 'many', kind: 'lobby', playerCount: 1, open: true, listed: true, sessionKey}, who);
  for (let i = 0; i < 6; i++) {
    const who = await backend.join(`Lister ${i}`);
    for (let n = 0; n < 4; n++) await tell(who, `${i} ${n}`);
  }
  assert.equal((await backend.call('ListSessions_v2', {appVersion: 'many'})).result.sessions.length, 16);

  const ask = as => backend.send('GET', 'classes/GameSettings?limit=1', undefined, as), answers = [];
  for (let i = 0; i < 20; i++) answers.push(...await Promise.all(Array.from({length: 50}, () => ask())));
  assert.equal(answers.filter(one => one.status === 200).length < 965, true);
  assert.equal((await ask()).code, 155);
  assert.equal((await ask('master')).status, 200);
  await backend.setClock(backend.now() + 61_000);
  assert.equal((await ask()).status, 200);
});
