// Tests how much a report can contain. It creates a disk of its own, so only root can run it.
const assert = require('node:assert/strict');
const {execFileSync, spawn} = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const zlib = require('node:zlib');
const {test} = require('node:test');
const {WebSocket} = require('../../../server/qa/node_modules/ws');

const MB = 1 << 20;

test('a small report cannot unfold until the disk is full, and others are heard meanwhile', {skip: process.getuid() !== 0 && 'only root can make a small disk'}, async t => {
  const disk = fs.mkdtempSync(path.join(os.tmpdir(), 'disk-'));
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=1400m', 'none', disk]);
  const service = spawn('setpriv', ['--pdeathsig=KILL', path.join(__dirname, '../../../server/qa/start'), disk, '0'], {stdio: ['ignore', 'pipe', 'ignore']});
  t.after(() => {
    service.kill('SIGKILL');
    execFileSync('umount', ['-l', disk]), fs.rmdirSync(disk);
  });
  const said = await new Promise(resolve => service.stdout.on('data', text => /^ready .*\n/.test(text) && resolve(String(text))));
  const [, url, key] = said.trim().split(' '), headers = {'X-Api-Key': key, 'X-Device-Id': 'anna'};
  const roomLeft = () => {
    const {bavail, bsize} = fs.statfsSync(disk);
    return bavail * bsize / MB;
  };
  const report = (title, files, more) => {
    const form = new FormData();
    form.set('metadata', JSON.stringify({type: 'bug', title, ...more}));
    for (const [name, bytes] of files) form.append('file', new Blob([bytes]), name);
    return fetch(`${url}/api/issues/ingest`, {method: 'POST', headers, body: form});
  };

  const bomb = zlib.gzipSync(Buffer.alloc(200 * MB));
  const bombing = report('Bomb', Array.from({length: 10}, (_, i) => [`${i}.log.qzgz`, bomb]));
  let unfolds = true;
  const unfolded = bombing.finally(() => { unfolds = false; });
  for (let i = 0; i < 5; i++) assert.equal((await fetch(`${url}/api/v1/config`, {headers})).status, 200);
  assert.ok(unfolds, 'the others waited for it');
  await unfolded;
  assert.ok(roomLeft() > 900, `${roomLeft()} MB are left`);
  assert.equal((await report('Wheels', [['log.log.qzgz', zlib.gzipSync('A line')]])).status, 200);
  const folder = fs.readdirSync(path.join(disk, 'reports')).find(name => name.includes('Wheels'));
  assert.equal(fs.readFileSync(path.join(disk, 'reports', folder, 'file log.log'), 'utf8'), 'A line');

  // Deeply nested values, which would become huge when they are indented, and talks with more and more players.
  const before = roomLeft(), deep = Array.from({length: 1000}).reduce(inner => [inner], Array(50_000).fill(1));
  await report('Deep', [], {deep});
  assert.ok(roomLeft() > before - 5, `${before - roomLeft()} MB for a small report`);
  const talk = number => fetch(`${url}/api/v1/chat/message`, {method: 'POST', headers: {...headers, 'X-Device-Id': `device ${number}`, 'Content-Type': 'application/json'},
    body: JSON.stringify({body: 'Hello', context: {long: 'x'.repeat(MB - 200)}})});
  let talks = 0;
  while (talks < 900 && (await talk(talks)).status === 200) talks++;
  assert.ok(roomLeft() > 600, `${roomLeft()} MB are left after ${talks} talks`);

  // A disk also has room for only so many files, and others need some, too.
  const {files, ffree} = fs.statfsSync(disk), mayHold = count => execFileSync('mount', ['-o', `remount,size=1400m,nr_inodes=${count}`, disk]);
  mayHold(Math.ceil(1.4 * (files - ffree)));
  assert.equal((await report('Many', Array.from({length: 90}, (_, i) => [`${i}.log`, 'x']))).status, 503);
  mayHold(files);

  // A message that can't be read doesn't end the service either.
  const stranger = new WebSocket(`${url.replace('http', 'ws')}/api/devices/report-tunnel`);
  await new Promise(open => stranger.on('open', open));
  stranger.send('{"type":"register","token":{"toString":1}}');
  await new Promise(end => stranger.on('close', end));

  // Connections without the key are soon closed.
  const line = new WebSocket(`${url.replace('http', 'ws')}/api/devices/report-tunnel`);
  await new Promise(open => line.on('open', open));
  line.on('error', () => {});
  const inner = fs.readFileSync(`/proc/${service.pid}/task/${service.pid}/children`, 'utf8').trim();  // main.js keeps it running
  fs.writeFileSync(`/proc/${inner}/clear_refs`, '5');  // resets the peak of its memory use
  const ended = new Promise(end => line.on('close', end)), memory = () => Number(fs.readFileSync(`/proc/${inner}/status`, 'utf8').match(/VmHWM:\s+(\d+)/)[1]) / 1024, least = memory();
  line.send(Buffer.alloc(60 * MB));
  await ended;
  assert.ok(memory() < least + 30, `it took ${memory() - least} MB`);
});
