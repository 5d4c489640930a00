const assert = require('node:assert/strict');
const {EventEmitter} = require('node:events');
const {test} = require('node:test');
const {Arriving} = require('../../../server/arriving');
const {Pieces} = require('../../../server/pieces');

test('what comes letter by letter takes no more memory than its length, and stays in order', () => {
  const all = Array.from({length: 10}, () => new Pieces()), text = 'abcdefghij'.repeat(20_000);
  for (const pieces of all) for (const letter of text) pieces.add(Buffer.from(new Uint8Array([letter.charCodeAt(0)]).buffer));
  const {heapUsed, external} = process.memoryUsage();
  assert.ok(heapUsed + external < 200e6, `${heapUsed + external} bytes`);
  for (const pieces of all) assert.equal(String(pieces.take()), text);
  all[0].add(Buffer.from('next'));
  assert.equal(String(all[0].take()), 'next');
});

test('a line whose message comes letter by letter is closed before its letters fill the memory', async () => {
  for (const [length, total, isClosed] of [[1, 200_000, true], [1400, 36 << 20, false]]) {
    let closed = false;
    const socket = Object.assign(new EventEmitter(), {bytesRead: 0}), nothing = () => {};
    new Arriving().watch(Object.assign(new EventEmitter(), {pause: nothing, resume: nothing, terminate: () => { closed = true; }}), socket, '192.0.2.1');
    for (const part = Buffer.alloc(length); socket.bytesRead < total; await new Promise(setImmediate)) {
      socket.bytesRead += length;
      socket.emit('data', part);
    }
    assert.equal(closed, isClosed, `${length}`);
  }
});
