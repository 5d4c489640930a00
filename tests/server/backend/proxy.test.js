// Tests whose address counts as the sender's when a request comes through a proxy.
const assert = require('node:assert/strict');
const {test} = require('node:test');
process.env.GRAVELMAW_PROXY = '127.0.0.1, 10.1.0.0/16 fd00::/8';
const {senderOf, tellClient} = require('../../../server/proxy');

const CASES = [
  ['192.168.0.9', '1.2.3.4', '192.168.0.9', 'nobody else is believed'],
  ['127.0.0.1', undefined, '127.0.0.1', 'somebody on the machine itself'],
  ['::ffff:127.0.0.1', '6.6.6.6, 1.2.3.4', '1.2.3.4', 'what came before was written by the sender'],
  ['fd00::5', '6.6.6.6, 2001:db8::7, 10.1.2.3', '2001:db8:0:00', 'one proxy behind another'],
  ['127.0.0.1', '1.2.3.4, unknown', '127.0.0.1', 'one that does not tell'],
];
test('a proxy that the operator names says who sends, and nobody else does', () => {
  for (const [remoteAddress, passedOn, sender, why] of CASES) assert.equal(senderOf({socket: {remoteAddress}, headers: {'x-forwarded-for': passedOn}}), sender, why);
});

test('a proxy that passes on TLS for us has written nothing', () => {
  const asked = (remoteAddress, encrypted, scheme) => {
    const request = {socket: {remoteAddress, encrypted}, headers: {'x-forwarded-for': '1.2.3.4', 'x-forwarded-proto': scheme}};
    tellClient(request, undefined, () => {});
    return `${request.protocol} ${request.ip} ${senderOf(request)}`;
  };
  assert.equal(asked('127.0.0.1', true, 'http'), 'https 127.0.0.1 127.0.0.1');
  assert.equal(asked('127.0.0.1', false, 'https'), 'https 1.2.3.4 1.2.3.4');
  assert.equal(asked('127.0.0.1', false, 'javascript'), 'http 1.2.3.4 1.2.3.4');
  assert.equal(asked('192.168.0.9', false, 'https'), 'http 192.168.0.9 192.168.0.9');
});
