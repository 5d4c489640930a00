const assert = require('node:assert/strict');
const {test} = require('node:test');
const {PLAYERS} = require('../../../server/backend/senders');
const Workers = require('../../../server/backend/workers');

test('many connections from one address hold up nobody else, and most of them are closed', () => {
  const workers = new Workers(), answered = [], worker = {send: (message, connection) => answered.push(connection.remoteAddress)};
  let closed = 0;
  const connect = remoteAddress => workers.take({remoteAddress, on() {}, destroy: () => closed++});
  for (let i = 0; i < 6000; i++) connect('::ffff:10.0.0.1');
  connect('10.0.0.2');
  connect('10.0.0.2');
  assert.equal(closed, 6000 - 32 * PLAYERS);
  for (let i = 0; i < 5; i++) workers.freed(worker);
  assert.deepEqual(answered.map(address => address.at(-1)), ['1', '2', '1', '2', '1']);
});
