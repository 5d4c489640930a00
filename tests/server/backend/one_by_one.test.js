// Tests the HTTP server that all services use.
const assert = require('node:assert/strict');
const http = require('node:http');
const {once} = require('node:events');
const {test} = require('node:test');
const {createServer} = require('../../../server/one_by_one');

const ask = (port, localAddress) => new Promise((resolve, reject) =>
  http.get({port, localAddress, host: '127.0.0.1', agent: false}, response => response.resume().on('end', resolve)).on('error', reject));

test('whoever asks on many lines holds up themselves alone, and has so many', async t => {
  const work = () => { for (const until = performance.now() + 5; performance.now() < until;); };
  const server = createServer({}, (request, response) => (work(), response.end())).listen(0, '127.0.0.1'), answered = [];
  t.after(() => server.close());
  await once(server, 'listening');
  const {port} = server.address(), flood = Array.from({length: 150}, () => ask(port, '127.0.0.2').then(() => answered.push('flood')));
  await Promise.all([...flood, ask(port, '127.0.0.3').then(() => answered.push('other'))]);
  assert.ok(answered.indexOf('other') < 20, `${answered.indexOf('other')} came first`);
  const lines = await Promise.allSettled(Array.from({length: 700}, () => ask(port, '127.0.0.2')));
  assert.ok(lines.some(one => one.status === 'rejected') && lines.filter(one => one.status === 'fulfilled').length > 400);
  await ask(port, '127.0.0.2');
});
