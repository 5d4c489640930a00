// Bodies that are announced, but come slowly or not at all.
const assert = require('node:assert/strict');
const fs = require('node:fs');
const http = require('node:http');
const {setTimeout: sleep} = require('node:timers/promises');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const LEVEL = {name: 'Canyon', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(1_500_000), levelDataBytesBinary: bytes(9), isPublished: false};

// A request from another address of this machine, whose body is written later.
function begin(address, as, length) {
  const {port, pathname} = new URL(backend.url);
  const request = http.request({port, path: `${pathname}/functions/SaveLevel_v6`, method: 'POST', localAddress: address, headers: {
    'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'X-Parse-Session-Token': as, 'Content-Length': length,
  }});
  request.on('error', () => {});
  return request;
}

test('what is announced but does not come holds up nobody, and a poor line that pauses ends well', async () => {
  const [anna, ben] = [await backend.join('Anna'), await backend.join('Ben')], level = Buffer.from(JSON.stringify(LEVEL));
  const strangers = ['127.0.0.2', '127.0.0.2', '127.0.0.3', '127.0.0.3', '127.0.0.1', '127.0.0.1'].map(address => begin(address, ben, 60 << 20));
  for (const one of strangers) one.write('{');

  const slow = begin('127.0.0.4', anna, level.length), answer = new Promise(resolve => slow.on('response', resolve));
  slow.write(level.subarray(0, 1_000_000));
  await sleep(500);
  const began = Date.now();
  assert.equal((await backend.call('SaveLevel_v6', LEVEL, anna)).code, undefined);
  assert.ok(Date.now() - began < 5000, `${Date.now() - began} ms`);
  slow.end(level.subarray(1_000_000));
  assert.equal((await answer).statusCode, 200);

  for (const one of strangers) one.destroy();
  assert.equal((await backend.call('SaveLevel_v6', LEVEL, ben)).code, undefined, 'nor did it count for him');
});

// Node ends a process that has lost sight of an open file.
test('whoever goes while the body comes, or just after, leaves no file open', async () => {
  const carl = await backend.join('Carl'), level = Buffer.from(JSON.stringify(LEVEL));
  const processes = fs.readFileSync(`/proc/${backend.process.pid}/task/${backend.process.pid}/children`, 'utf8').trim().split(' ');
  const names = id => fs.readdirSync(`/proc/${id}/fd`).flatMap(file => { try { return fs.readlinkSync(`/proc/${id}/fd/${file}`); } catch { return []; } });
  const left = () => processes.flatMap(names).filter(name => name.includes('coming_')).length;
  for (let i = 0; i < 40; i++) {
    const one = begin('127.0.0.5', carl, level.length);
    if (i % 4) one.end(level, () => setTimeout(() => one.destroy(), i));
    else one.write(level.subarray(0, 1000), () => one.destroy());
    await sleep(20);
  }
  for (let tenths = 0; tenths < 100 && left(); tenths++) await sleep(100);
  assert.equal(left(), 0);
  assert.equal((await backend.call('SaveLevel_v6', LEVEL, carl)).code, undefined);
});
