// Tests how the service stores players' wishes, and what it answers.
const assert = require('node:assert/strict');
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');

execFileSync(path.join(__dirname, '../../../server/install'), ['qa']);
const express = require('../../../server/qa/node_modules/express');
const {links} = require('../../../server/qa/links');
const {support} = require('../../../server/qa/support');
const {Talks} = require('../../../server/qa/talks');

const PICTURE = Buffer.from('89504e470d0a1a0a', 'hex'), FILM = Buffer.from('\0\0\0 ftypisom and so on', 'latin1');

async function open(t) {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'talks-'));
  const talks = new Talks(folder);
  const server = express().use(support(talks, (request, response, next) => next(), () => {})).listen(0, '127.0.0.1');
  t.after(() => server.close());
  t.after(() => fs.rmSync(folder, {recursive: true}));
  await new Promise(ready => server.once('listening', ready));
  const ask = async (device, where, body) => {
    const answer = await fetch(`http://127.0.0.1:${server.address().port}${where}`,
      {method: body ? 'POST' : 'GET', headers: {'X-Device-Id': device, 'Content-Type': 'application/json'}, body: body && JSON.stringify(body)});
    assert.equal(answer.status, 200);
    return answer.json();
  };
  return {talks, ask};
}

test('a film opens in a browser, which has no key, by a link that holds for a while', async t => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'talks-')), talks = new Talks(folder), film = `/api/files/${talks.keepPicture(FILM)}`;
  const needKey = (request, response, next) => request.get('X-Api-Key') === 'key' ? next() : response.sendStatus(401);
  const server = express().use(links(talks, needKey)).listen(0, '127.0.0.1');
  t.after(() => (server.close(), fs.rmSync(folder, {recursive: true})));
  await new Promise(ready => server.once('listening', ready));
  const get = (where, headers) => fetch(`http://127.0.0.1:${server.address().port}${where}`, {headers});
  const sign = `/api/files/sign?path=${encodeURIComponent(film)}`;
  assert.equal((await get(sign)).status, 401);
  const {url} = await (await get(sign, {'X-Api-Key': 'key'})).json();
  const shown = await get(url, {Range: 'bytes=4-7'});
  assert.deepEqual([shown.status, shown.headers.get('Content-Type'), await shown.text()], [206, 'video/mp4', 'ftyp']);
  for (const bad of [film, url.replace('until=', 'until=9'), url.replace(film, `/api/files/${talks.keepPicture(FILM)}`)]) assert.equal((await get(bad)).status, 403);
  t.mock.timers.enable({apis: ['Date'], now: Date.now() + 2 * 3600 * 1000});
  assert.equal((await get(url)).status, 403);
});

test('an address is kept for as long as its vote', async t => {
  const {talks, ask} = await open(t), {id} = talks.begin('wish', {title: 'Ramps that spin', by: 'anna'});
  const vote = async (device, email) => {
    await ask(device, `/api/feedback/${id}/vote`, {email});
    return [...talks.read(id).emails.values()];
  };
  assert.deepEqual(await vote('ben', 'ben@example.org'), ['ben@example.org']);
  assert.deepEqual(await vote('eve', 'no address'), ['ben@example.org']);
  assert.deepEqual(await vote('ben', 'ben@example.org'), [], 'he took his vote back');
  assert.deepEqual(await vote('ben'), []);
  await ask('ben', `/api/feedback/${id}/comments`, {body: 'And jump', email: 'ben@example.org'});
  assert.deepEqual(await vote('ben'), ['ben@example.org'], 'he wants answers to what he said');
});

test('only whoever has reported a bug reads what they wrote', async t => {
  const {talks, ask} = await open(t), {id} = talks.begin('bug', {title: 'My truck sinks', body: 'At home, on my own level', by: 'anna'});
  const read = device => ask(device, `/api/v1/issues/bug_report/${id}`);
  assert.equal((await read('anna')).issue.description, 'At home, on my own level');
  await assert.rejects(read('ben'), {actual: 404});
});

test('a wish comes back with its tags and pictures, and says what is new to whom', async t => {
  const {talks, ask} = await open(t), picture = talks.keepPicture(PICTURE), url = `/api/feedback/attachments/${picture}`;
  const film = `/api/files/${talks.keepPicture(FILM)}`;
  const {id} = await ask('anna', '/api/feedback', {title: 'Ramps that spin', attachments: [{type: 'image', url}, {type: 'video', url: film}], tags: ['arenas', 'unknown']});
  const see = async device => (await ask(device, '/api/feedback?sort=votes&page=1&pageSize=25')).items[0];
  const comments = async device => (await ask(device, `/api/feedback/${id}/comments`)).comments;
  const {tags, attachments, createdBy} = await see('anna');
  assert.deepEqual([tags.map(({name}) => name), attachments, createdBy], [['Arenas'], [{type: 'image', url, mime: 'image/png'}, {type: 'video', url: film, mime: 'video/mp4'}], 'device:anna']);
  talks.say(id, 'team', 'We will build them');
  assert.deepEqual([(await see('anna')).unreadReplyCount, (await see('ben')).unreadReplyCount], [1, 0]);
  assert.deepEqual([(await comments('anna'))[0].isUnread, (await comments('ben'))[0].isUnread], [true, false]);
  await ask('anna', `/api/v1/feedback/${id}/read`, {});
  assert.deepEqual([(await see('anna')).unreadReplyCount, (await comments('anna'))[0].isUnread], [0, false]);
});

test('whatever a machine calls itself, a talk stays short', async t => {
  const {talks, ask} = await open(t), endless = Array.from({length: 100_000}, () => ({}));
  const size = id => fs.statSync(path.join(talks.folder, `${id}.talk`)).size;
  assert.ok(size(talks.begin('bug', {title: 'Stuck', by: endless}).id) < 1000);
  const {thread: {threadId}} = await ask('anna', '/api/v1/chat/message', {body: 'Help', context: {endless}});
  await ask('anna', '/api/v1/chat/message', {body: 'Help', context: {scene: 'Quarry'}});
  assert.ok(size(threadId) < 2000);
  assert.deepEqual(talks.read(threadId).said.map(({says, context}) => [says, context]), [['Help', undefined], ['Help', {scene: 'Quarry'}]]);
  assert.throws(() => talks.add(threadId, {endless}), {status: 413});
});

test('a long question for similar wishes holds up nobody', async t => {
  const {talks, ask} = await open(t);
  for (let i = 0; i < 60; i++) talks.begin('wish', {title: `Ramps that spin ${i}`, by: 'anna'});
  const similar = async title => (await ask('eve', '/api/feedback/similarity', {title})).matches.length;
  assert.equal(await similar('Spinning ramps, please: ramps that spin'), 5);
  const words = Array.from({length: 18_000}, (_, i) => i.toString(36).padStart(4, 'z')).join(' '), before = process.cpuUsage();
  await similar(words);
  const {user} = process.cpuUsage(before);
  assert.ok(user < 300_000, `${user / 1e6} s`);
});

test('nobody begins talks without end', async t => {
  const {ask} = await open(t);
  let begun = 0;
  await assert.rejects(async () => {
    for (; begun < 400; begun++) await ask(`device ${begun}`, '/api/feedback', {title: 'Ramps that spin'});
  }, /429/);
  assert.ok(begun > 200);
});
