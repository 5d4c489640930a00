// While players save, the server's processes are killed one by one. Each must start again, and everything that was confirmed
// must still be there.
//
// ROUNDS=30 server/node --test tests/server/backend/kills.test.js kills each of them thirty times, and then again while two games drive a
// match. That takes an hour, and needs the built game. On a busy machine, where an arena takes minutes to load, MATCHES=10 spreads the
// rounds over ten matches in place of thirty.
const assert = require('node:assert/strict');
const {execFileSync} = require('node:child_process');
const {once} = require('node:events');
const {test} = require('node:test');
const {setTimeout: sleep} = require('node:timers/promises');
const {Backend} = require('./backend');
const {Club} = require('./club');

const ROUNDS = Number(process.env.ROUNDS) || 1, MATCHES = Number(process.env.MATCHES) || ROUNDS;
const WRITERS = 6, PAUSE = 100;  // ms between a player's saves

// ---- Players who save

const textOf = number => `${number} ${'x'.repeat(50_000)}`;
const base64 = text => Buffer.from(text).toString('base64');

class Writer {
  saved = 0;
  constructor(backend, session) {
    Object.assign(this, {backend, session});
  }
  call(name, parameters) {
    return this.backend.call(name, parameters, this.session).catch(() => ({}));
  }

  // Some calls fail, and some answers get lost. Only confirmed saves count.
  async write(isOver) {
    for (let number = 1; !isOver(); number++, await sleep(PAUSE)) {
      const {status} = await this.call('SaveGame', {name: 'run', data: {__type: 'Bytes', base64: base64(textOf(number))}});
      if (status === 200) this.saved = number;
    }
  }
  // The first query after the database has started again may fail.
  async read() {
    for (let tries = 0; tries < 600; tries++, await sleep(100)) {
      const {result} = await this.call('LoadSavedGame', {name: 'run'});
      if (result) return Buffer.from(result.data.base64, 'base64').toString();
    }
  }
}
const writersAt = backend => Promise.all(Array.from({length: WRITERS}, async (_, index) => new Writer(backend, await backend.join(`Writer ${index}`))));

async function killWhileTheyWrite(backend, writers, round, name, kill) {
  let isOver = false;
  for (const writer of writers) writer.saved = 0;
  const writing = writers.map(one => one.write(() => isOver));
  while (writers.some(one => !one.saved)) await sleep(50);
  await sleep(20 * (round % 10));  // so that the processes are killed at different moments of the players' work
  await kill();
  for (let tries = 0; (await backend.call('GetGameConfig_v2').catch(() => ({}))).result === undefined; tries++) {
    assert.ok(tries < 3000, `${name} doesn't come back`);
    await sleep(100);
  }
  isOver = true;
  await Promise.all(writing);
  for (const writer of writers) {
    const text = await writer.read(), number = parseInt(text);
    assert.ok(number >= writer.saved && text === textOf(number), `${name}: ${writer.saved} was confirmed, and ${text?.slice(0, 20)} is there`);
  }
}

// ---- The backend alone

process.env.GRAVELMAW_PROCESSES = '2';
const childrenOf = (id, name) => execFileSync('pgrep', ['-P', id, '-f', name], {encoding: 'utf8'}).trim().split('\n').map(Number);
const killsOf = backend => ({
  'a process that answers': () => process.kill(childrenOf(backend.process.pid, 'worker.js')[0], 'SIGKILL'),
  'the database': () => process.kill(childrenOf(backend.process.pid, 'postgres')[0], 'SIGKILL'),
  async 'the first process'() {
    backend.process.kill('SIGKILL');
    await once(backend.process, 'exit');
    await backend.run();
  },
});

test('whichever process ends, the others go on, and nothing confirmed is lost', async t => {
  const backend = await Backend.start(), writers = await writersAt(backend);
  t.after(() => backend.stop());
  for (let round = 0; round < ROUNDS; round++) for (const [name, kill] of Object.entries(killsOf(backend))) {
    await killWhileTheyWrite(backend, writers, round, name, kill);
    await backend.setClock(backend.now() + 61_000);  // a minute later, since players can save only so often in a minute
  }
});

// ---- With a match that two games play

test('a match goes on without a backend; without a relay its players are in the menu, and read why', {skip: !process.env.ROUNDS}, async t => {
  const club = await Club.open(MATCHES);
  t.after(() => club.close());
  const writers = await writersAt(club.backend);
  for (let match = 0; match < MATCHES; match++) {
    await club.see(`driving_${match}`, 900);
    for (let round = match; round < ROUNDS; round += MATCHES) {
      for (const name of ['worker.js', 'postgres', 'main.js']) await killWhileTheyWrite(club.backend, writers, round, name, () => club.kill(name));
      club.stillDrive();
      t.diagnostic(`round ${round}: nothing is lost, and both drive on`);
    }
    club.kill('relay');
    t.diagnostic(`match ${match}: in the menu after ${await club.see(`menu_${match}`, 300)} s`);
  }
});
