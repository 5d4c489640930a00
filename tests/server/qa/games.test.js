// Tests how testers name one of several games, and what each crash brings with it.
const assert = require('node:assert/strict');
const {spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');
const {WebSocket} = require('../../../server/qa/node_modules/ws');

const QA = path.join(__dirname, '../../../server/qa');

async function start(t) {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'qa-'));
  const service = spawn('setpriv', ['--pdeathsig=KILL', path.join(QA, 'start'), folder, '0'], {stdio: ['ignore', 'pipe', 'ignore']});
  t.after(() => service.kill('SIGKILL') && fs.rmSync(folder, {recursive: true}));
  const said = await new Promise(resolve => service.stdout.on('data', text => /^ready .*\n/.test(text) && resolve(String(text))));
  const [, url, key] = said.trim().split(' ');
  return {folder, url, key};
}

// A game that answers each question with who plays it, or as it is told.
async function play({url, key}, deviceId, player, answer = () => ({player})) {
  const line = new WebSocket(`${url.replace('http', 'ws')}/api/devices/report-tunnel`), asked = [];
  await once(line, 'open');
  line.on('message', data => {
    const {type, requestId, path} = JSON.parse(data);
    if (type !== 'request') return;
    asked.push(path);
    line.send(JSON.stringify({type: 'response', requestId, status: 200, contentType: 'application/json', body: JSON.stringify(answer(path))}));
  });
  const isHeard = once(line, 'message');
  line.send(JSON.stringify({type: 'register', name: 'vm', token: key, deviceId, appVersion: '1'}));
  await isHeard;
  const pong = once(line, 'message');
  line.send(JSON.stringify({type: 'heartbeat', player, scene: 'garage'}));
  await pong;
  return {line, asked};
}

test('two games on one machine are told apart', async t => {
  const service = await start(t), games = [await play(service, 'a1', 'Anna'), await play(service, 'b2', 'Ben')];
  t.after(() => games.forEach(({line}) => line.close()));
  const ask = async (...words) => {
    const child = spawn(path.join(QA, 'ask'), [service.folder, ...words], {stdio: ['ignore', 'pipe', 'ignore']});
    let text = '';
    child.stdout.on('data', part => text += part);
    await once(child, 'close');
    return JSON.parse(text);
  };
  assert.deepEqual((await ask()).map(({player, scene}) => `${player} ${scene}`), ['Anna garage', 'Ben garage']);
  assert.match((await ask('vm', '/tools')).error, /a1 \(Anna\), b2 \(Ben\)/);
  assert.deepEqual(games.map(({asked}) => asked.length), [0, 0]);
  assert.equal((await ask('Ben', '/tools')).player, 'Ben');
});

test('a party that breaks leaves no game busy', async t => {
  const service = await start(t);
  const host = await play(service, 'host', 'Anna', path => ({ok: true, runId: '1', state: path.includes('cancel') ? 'cancelled' : 'running'}));
  t.after(() => host.line.close());
  const file = path.join(service.folder, 'wait.script');
  fs.writeFileSync(file, 'await ActionExecutor.Wait(9);');
  const party = spawn(path.join(QA, 'party'), [service.folder, `host=${file}`, `guest=${file}`], {stdio: 'ignore'});
  assert.deepEqual(await once(party, 'close'), [1, null], 'there is no guest');
  assert.ok(host.asked.includes('/run-test/cancel?id=1'), host.asked.join());
});

test('each crash brings its film, other errors only the first time', async t => {
  const {url, key} = await start(t);
  const collected = async (type, title) => {
    const form = new FormData();
    form.set('metadata', JSON.stringify({type, title, at: Math.random(), attachmentsAvailable: ['video']}));
    const answer = await fetch(`${url}/api/issues/ingest`, {method: 'POST', headers: {'X-Api-Key': key, 'X-Device-Id': 'anna'}, body: form});
    return (await answer.json()).collect.join();
  };
  for (const [type, films] of [['crash', ['video', 'video']], ['exception', ['video', '']]])
    for (const film of films) assert.equal(await collected(type, 'SIGSEGV'), film, type);
});
