const assert = require('node:assert/strict');
const {test} = require('node:test');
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
