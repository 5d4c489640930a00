// Who sends, as far as it can be told. Whatever strangers may do, they may do only so often from one address.
const {BlockList, isIP} = require('node:net');

// So many players may share an address, as in a club or at a school. All limits for addresses are reckoned from it.
const PLAYERS = Number(process.env.GRAVELMAW_PLAYERS_PER_ADDRESS) || 8;

// Behind a proxy, such as one that speaks TLS, all players seem to have its address. The operator names it in
// GRAVELMAW_PROXY="127.0.0.1 10.0.0.0/24", and it says in X-Forwarded-For who sends. Nobody else is believed about that.
const proxies = new BlockList();
for (const word of (process.env.GRAVELMAW_PROXY ?? '').split(/[\s,]+/).filter(Boolean)) {
  const [address, bits] = word.split('/'), kind = isIP(address) && `ipv${isIP(address)}`;
  if (!kind) throw new Error(`GRAVELMAW_PROXY: ${word} is no address.`);
  proxies.addSubnet(address, Number(bits ?? (kind === 'ipv4' ? 32 : 128)), kind);
}

const plain = (address = '') => address.replace(/^::ffff:(?=[\d.]+$)/, '');
const isProxy = address => isIP(plain(address)) > 0 && proxies.check(plain(address), `ipv${isIP(plain(address))}`);

// A home has a whole block of IPv6 addresses, so they count as one: of 56 bits, as for the relay.
function blockOf(address = '') {
  if (!plain(address).includes(':')) return plain(address);
  const [head, tail] = address.split('::'), groups = head.split(':').filter(Boolean);
  if (tail !== undefined) groups.push(...Array(8 - groups.length - tail.split(':').filter(Boolean).length).fill('0'));
  return [...groups.slice(0, 3), groups[3].padStart(4, '0').slice(0, 2)].join(':');
}

// Each proxy adds whoever has asked it, so the last one that is no proxy of ours is the sender. What stands before that, anybody may write.
function senderOf({socket, headers}) {
  const passedOn = String(headers['x-forwarded-for'] ?? '').split(',').map(one => plain(one.trim()));
  let sender = plain(socket.remoteAddress);
  while (isProxy(sender) && isIP(passedOn.at(-1))) sender = passedOn.pop();
  return blockOf(sender);
}

module.exports = {PLAYERS, isProxy, blockOf, senderOf};
