// Tests files that the operator writes by hand, with a mistake in them.
const assert = require('node:assert/strict');
const {spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');

const QA = path.join(__dirname, '../../../server/qa');

test('the maker hears of each mistake in config.json once, and games keep what they have until it is mended', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'qa-')), config = path.join(folder, 'config.json');
  fs.writeFileSync(config, '{"feature.chat": false,}');
  const service = spawn('setpriv', ['--pdeathsig=KILL', path.join(QA, 'start'), folder, '0'], {stdio: ['ignore', 'pipe', 'pipe']});
  t.after(() => service.kill('SIGKILL') && fs.rmSync(folder, {recursive: true}));
  let errors = '';
  service.stderr.on('data', text => errors += text);
  const said = await new Promise(resolve => service.stdout.on('data', text => /^ready .*\n/.test(text) && resolve(String(text))));
  const [, url, key] = said.trim().split(' '), ask = () => fetch(`${url}/api/v1/config`, {headers: {'X-Api-Key': key, 'X-Device-Id': 'anna'}});
  for (let i = 0; i < 2; i++) assert.equal((await ask()).status, 503);
  assert.equal(errors.match(/config\.json can't be read/g)?.length, 1, errors);

  fs.writeFileSync(config, '{"feature.chat": false}');
  assert.deepEqual(await (await ask()).json(), {'feature.chat': false});
});

test('the service starts again by itself, where games look for it', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'qa-'));
  const service = spawn('setpriv', ['--pdeathsig=KILL', path.join(QA, 'start'), folder, '0'], {stdio: ['ignore', 'pipe', 'ignore']});
  t.after(() => service.kill('SIGKILL') && fs.rmSync(folder, {recursive: true}));
  const ready = () => new Promise(resolve => service.stdout.once('data', text => resolve(String(text)))), first = await ready();
  process.kill(Number(fs.readFileSync(`/proc/${service.pid}/task/${service.pid}/children`, 'utf8')), 'SIGKILL');
  assert.equal(await ready(), first);
  const [, url, key] = first.trim().split(' ');
  assert.equal((await fetch(`${url}/api/v1/config`, {headers: {'X-Api-Key': key}})).status, 200);
  service.kill('SIGTERM');
  assert.deepEqual(await once(service, 'exit'), [0, null]);
});
