// What the service keeps of players who vote.
const assert = require('node:assert/strict');
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');

execFileSync(path.join(__dirname, '../../../server/install'), ['qa']);
const express = require('../../../server/qa/node_modules/express');
const {support} = require('../../../server/qa/support');
const {Talks} = require('../../../server/qa/talks');

test('an address is kept for as long as its vote', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'talks-'));
  t.after(() => fs.rmSync(folder, {recursive: true}));
  const talks = new Talks(folder), {id} = talks.begin('wish', {title: 'Ramps that spin', by: 'anna'});
  const server = express().use(support(talks, (request, response, next) => next(), () => {})).listen(0, '127.0.0.1');
  t.after(() => server.close());
  await new Promise(ready => server.once('listening', ready));
  const vote = async (device, email) => {
    const answer = await fetch(`http://127.0.0.1:${server.address().port}/api/feedback/${id}/vote`,
      {method: 'POST', headers: {'X-Device-Id': device, 'Content-Type': 'application/json'}, body: JSON.stringify({email})});
    assert.equal(answer.status, 200);
    return [...talks.read(id).emails.values()];
  };
  assert.deepEqual(await vote('ben', 'ben@example.org'), ['ben@example.org']);
  assert.deepEqual(await vote('eve', 'no address'), ['ben@example.org']);
  assert.deepEqual(await vote('ben', 'ben@example.org'), [], 'he took his vote back');
  assert.deepEqual(await vote('ben'), []);
});
