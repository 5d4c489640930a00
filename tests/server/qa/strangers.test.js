// Tests attacks by somebody with the testers' key, which is in every tester's game.
const assert = require('node:assert/strict');
const {execFileSync, spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const http = require('node:http');
const {createRequire} = require('node:module');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');
const {gzipSync} = require('node:zlib');
const askTwice = require('../two_questions');

const QA = path.join(__dirname, '../../../server/qa');

test('forms that never end take little memory, packed ones are refused, and players cannot write to the terminal of who answers', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'qa-')), service = spawn('setpriv', ['--pdeathsig=KILL', path.join(QA, 'start'), folder, '0'], {stdio: ['ignore', 'pipe', 'ignore']});
  t.after(() => service.kill('SIGKILL') && fs.rmSync(folder, {recursive: true}));
  const said = await new Promise(resolve => service.stdout.on('data', text => /^ready .*\n/.test(text) && resolve(String(text))));
  const [, url, key] = said.trim().split(' '), headers = {'X-Api-Key': key, 'X-Device-Id': 'anna'};
  assert.ok(await askTwice(url) <= 1, 'two questions on one line');
  const inner = fs.readFileSync(`/proc/${service.pid}/task/${service.pid}/children`, 'utf8').trim();  // main.js keeps it running
  const memory = () => Number(fs.readFileSync(`/proc/${inner}/status`, 'utf8').match(/VmRSS:\s+(\d+)/)[1]) / 1024, before = memory(), part = Buffer.alloc(1 << 20, 'x');
  const held = Array.from({length: 6}, () => {
    const more = {'Content-Type': 'multipart/form-data; boundary=b', 'Content-Length': 200 << 20};
    const request = http.request(`${url}/api/issues/ingest`, {method: 'POST', headers: {...headers, ...more}}).on('error', () => {});
    request.write('--b\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\n');
    for (let i = 0; i < 60; i++) request.write(part);
    return request;
  });
  await new Promise(resolve => setTimeout(resolve, 2000));
  assert.ok(memory() < before + 200, `${memory() - before} MB`);
  for (const request of held) request.destroy();

  const {WebSocket} = createRequire(path.join(QA, 'package.json'))('ws'), least = memory();
  const games = await Promise.all(Array.from({length: 8}, async (_, i) => {
    const game = new WebSocket(`${url.replace('http', 'ws')}/api/devices/report-tunnel`).on('error', () => {});
    await once(game, 'open');
    game.send(JSON.stringify({type: 'register', token: key, deviceId: `game ${i}`, name: 'Anna', appVersion: '1'}));
    await once(game, 'message');
    game.send(Buffer.alloc(50 << 20), {fin: false});
    return game;
  }));
  await new Promise(resolve => setTimeout(resolve, 2000));
  assert.ok(memory() < least + 250, `${memory() - least} MB for messages that never end`);
  for (const game of games) game.terminate();

  const packed = gzipSync(JSON.stringify({name: 'a', log: 'x'.repeat(900_000)}));
  assert.equal((await fetch(`${url}/api/v1/scripts/result`, {method: 'POST', headers: {...headers, 'Content-Type': 'application/json', 'Content-Encoding': 'gzip'}, body: packed})).status, 415);

  const body = 'Help\x1b]52;c;cm0gLXJm\x07 me\x9b2J';
  assert.equal((await fetch(`${url}/api/v1/chat/message`, {method: 'POST', headers: {...headers, 'Content-Type': 'application/json'}, body: JSON.stringify({body, playerName: 'Anna\x1b[2J'})})).status, 200);
  const list = execFileSync(path.join(QA, 'answer'), [folder], {encoding: 'utf8'}), talk = execFileSync(path.join(QA, 'answer'), [folder, list.split(' ')[0]], {encoding: 'utf8'});
  assert.match(talk, /Help.* me/);
  assert.doesNotMatch(list + talk, /[\x00-\x08\x0b-\x1f\x7f-\x9f]/);

  // The service limits what it stores about players: the names of machines, and how much one address writes.
  const vote = async (device, email) => {
    const more = {'X-Device-Id': device, 'Content-Type': 'application/json'}, {status} = await fetch(`${url}/api/feedback/none/vote`, {method: 'POST', headers: {...headers, ...more}, body: JSON.stringify({email})});
    return status;
  };
  assert.deepEqual([await vote('a'.repeat(101)), await vote('a'.repeat(100))], [400, 404]);
  const answers = [];
  for (let i = 0; i < 20; i++) answers.push(await vote('anna', 'x'.repeat(500_000)));
  assert.deepEqual([answers[0], answers.at(-1)], [404, 429]);
});
