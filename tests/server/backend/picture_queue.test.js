const assert = require('node:assert/strict');
const {test} = require('node:test');
const {PictureQueue} = require('../../../server/backend/picture_queue');

const MB = 1 << 20;

// What is ordered, as "address player bytes", and what becomes of it.
function run(orders) {
  const queue = new PictureQueue(), done = [];
  let ahead;
  for (const [at, order] of orders.entries()) {
    const [address, player, bytes = 0] = order.split(' ');
    ahead = queue.ahead({address, player});
    queue.add({address, player}, Number(bytes), () => done.push(at), () => done.push(-at));
  }
  while (!queue.isEmpty) queue.beginNext();
  return {done, ahead};
}

test('addresses take turns, and the players at each', () => {
  const {done, ahead} = run(['a 1', 'a 1', 'a 1', 'a 2', 'a 3', 'b 4', 'c 5', 'b 4']);
  assert.deepEqual(done, [0, 5, 6, 3, 7, 4, 1, 2]);
  assert.equal(ahead, done.indexOf(7), 'the last one was told how many are ahead');
});

test('who fills the memory loses their own last orders', () => {
  const {done} = run([`b 4 ${20 * MB}`, ...Array(5).fill(`a 1 ${10 * MB}`), `a 2 ${30 * MB}`, `c 5 ${MB}`]);
  assert.deepEqual(done, [-5, 0, 6, 7, 1, 2, 3, 4]);
});
