// What a report may bring. It needs a disk of its own, so only root can run it.
const assert = require('node:assert/strict');
const {execFileSync, spawn} = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const zlib = require('node:zlib');
const {test} = require('node:test');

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
  const report = (title, files) => {
    const form = new FormData();
    form.set('metadata', JSON.stringify({type: 'bug', title}));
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
  const {bavail, bsize} = fs.statfsSync(disk);
  assert.ok(bavail * bsize > 900 * MB, `${bavail * bsize / MB} MB are left`);
  assert.equal((await report('Wheels', [['log.log.qzgz', zlib.gzipSync('A line')]])).status, 200);
  const folder = fs.readdirSync(path.join(disk, 'reports')).find(name => name.includes('Wheels'));
  assert.equal(fs.readFileSync(path.join(disk, 'reports', folder, 'file log.log'), 'utf8'), 'A line');
});
