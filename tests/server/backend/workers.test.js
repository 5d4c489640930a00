const assert = require('node:assert/strict');
const {test} = require('node:test');
const {PLAYERS} = require('../../../server/backend/senders');
const Workers = require('../../../server/backend/workers');

function stage(most) {
  const workers = new Workers();
  workers.most = most;
  workers.start = async () => workers.busy.set({}, 0);
  return workers;
}

test('many connections from one address hold up nobody else, and most of them are closed', () => {
  const workers = stage(0), answered = [], worker = {send: (message, connection) => answered.push(connection.remoteAddress)};
  let closed = 0;
  const connect = remoteAddress => workers.take({remoteAddress, on() {}, destroy: () => closed++});
  for (let i = 0; i < 6000; i++) connect('::ffff:10.0.0.1');
  connect('10.0.0.2');
  connect('10.0.0.2');
  assert.equal(closed, 6000 - 32 * PLAYERS);
  for (let i = 0; i < 5; i++) workers.freed(worker);
  assert.deepEqual(answered.map(address => address.at(-1)), ['1', '2', '1', '2', '1']);
});

test('a living room needs one process, and a crowd all of them at once', () => {
  for (const [players, processes] of [[60, 1], [2000, 8]]) {
    const workers = stage(8), worker = {send() {}};
    workers.start();
    for (let i = 0; i < players; i++) workers.take({remoteAddress: `10.0.${i >> 8}.${i & 255}`, on() {}, destroy() {}});
    workers.freed(worker);
    workers.freed(worker);
    assert.equal(workers.busy.size, processes);
  }
});
