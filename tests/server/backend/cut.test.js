const assert = require('node:assert/strict');
const {test} = require('node:test');
const cut = require('../../../server/cut');

test('the beginning of a long text keeps none of the rest in memory', () => {
  const texts = Array.from({length: 100}, (_, i) => cut(JSON.parse(`"${String(i).padEnd(4 << 20, 'x')}"`), 300));
  const {heapUsed, external} = process.memoryUsage();
  assert.ok(heapUsed + external < 200e6, `${texts.length} texts: ${heapUsed + external} bytes`);
});

test('no half of a letter is left at the end', () => {
  for (const [text, most, short] of [['ab\u{1F600}', 3, 'ab'], ['ab\u{1F600}', 4, 'ab\u{1F600}'], ['\u00e4b', 1, '\u00e4'], ['', 9, '']]) assert.equal(cut(text, most), short);
});
