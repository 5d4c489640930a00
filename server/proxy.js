// Finds out which address a request comes from. What strangers may do is limited by their address.
const {BlockList, isIP} = require('node:net');

// The number of players who may share an address, as in a club or at a school. All limits for addresses are multiples of it.
const PLAYERS = Number(process.env.GRAVELMAW_PLAYERS_PER_ADDRESS) || 8;

// Behind a proxy, such as one that adds TLS, all requests seem to come from the proxy. The operator names it in
// GRAVELMAW_PROXY="127.0.0.1 10.0.0.0/24". Its header X-Forwarded-For tells the real sender. This header is ignored if it
// comes from anybody else.
const proxies = new BlockList();
for (const word of (process.env.GRAVELMAW_PROXY ?? '').split(/[\s,]+/).filter(Boolean)) {
  const [address, bits] = word.split('/'), kind = isIP(address) && `ipv${isIP(address)}`;
  if (!kind) throw new Error(`GRAVELMAW_PROXY: ${word} is no address.`);
  proxies.addSubnet(address, Number(bits ?? (kind === 'ipv4' ? 32 : 128)), kind);
}

const plain = (address = '') => address.replace(/^::ffff:(?=[\d.]+$)/, '');
const isProxy = address => isIP(plain(address)) > 0 && proxies.check(plain(address), `ipv${isIP(plain(address))}`);

// A home usually has a whole block of IPv6 addresses, so addresses with the same first 56 bits count as one. The relay does
// the same.
function blockOf(address = '') {
  if (!plain(address).includes(':')) return plain(address);
  const [head, tail] = address.split('::'), groups = head.split(':').filter(Boolean);
  if (tail !== undefined) groups.push(...Array(8 - groups.length - tail.split(':').filter(Boolean).length).fill('0'));
  return [...groups.slice(0, 3), groups[3].padStart(4, '0').slice(0, 2)].join(':');
}

// Each proxy appends the address that has sent it the request. So the last address that isn't one of our proxies is the
// sender. The ones before it may be invented.
function senderOf({socket, headers}) {
  const passedOn = String(headers['x-forwarded-for'] ?? '').split(',').map(one => plain(one.trim()));
  let sender = plain(socket.remoteAddress);
  while (isProxy(sender) && isIP(passedOn.at(-1))) sender = passedOn.pop();
  return blockOf(sender);
}

module.exports = {PLAYERS, isProxy, blockOf, senderOf};
