// Tests requests of the team to a player: only that player can answer, and only while the request is open.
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

test('files lie where a person finds them, and nobody else can send or answer', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'talks-'));
  t.after(() => fs.rmSync(folder, {recursive: true}));
  const talks = new Talks(folder);
  const form = (request, response, next) => (request.files = [{fieldname: 'file', originalname: '../../run.json', buffer: Buffer.from('{}')}], next());
  const server = express().use(support(talks, form, () => {})).listen(0, '127.0.0.1');
  t.after(() => server.close());
  await new Promise(ready => server.once('listening', ready));
  const ask = async (device, where, body) => {
    const headers = {'X-Device-Id': device, 'Content-Type': 'application/json'};
    const answer = await fetch(`http://127.0.0.1:${server.address().port}/api/v1/chat/${where}`, {method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify(body)});
    return answer.ok ? answer.json() : answer.status;
  };

  assert.equal(await ask('anna', 'upload', {}), 404, 'nobody asked');
  const id = talks.want('anna', 'Anna', 'file', 'persistentDataPath/Replays');
  const [{id: messageId, type, requestState}] = (await ask('anna', 'thread')).messages;
  assert.deepEqual([type, requestState], ['dataRequest', 'pending']);
  assert.equal(await ask('ben', 'request/result', {messageId, status: 'ok', log: 'mine'}), 404);

  const {ref} = await ask('anna', 'upload', {});
  assert.equal(path.dirname(path.dirname(path.join(talks.sent, ref))), talks.sent, 'its name leads nowhere else');
  await ask('anna', 'request/result', {messageId, status: 'ok', log: '[uploaded]', attachments: [{url: ref}]});
  assert.deepEqual(talks.read(id).said[0].sent, [ref]);
  assert.equal(await ask('anna', 'upload', {}), 404, 'she has answered');
});
