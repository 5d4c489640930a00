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
// client's. The ones before it may be invented. A connection with TLS ends here and not at a proxy, so all of them are.
function clientOf({socket, headers}) {
  const passedOn = socket.encrypted ? [] : String(headers['x-forwarded-for'] ?? '').split(',').map(one => plain(one.trim()));
  let client = plain(socket.remoteAddress);
  while (isProxy(client) && isIP(passedOn.at(-1))) client = passedOn.pop();
  return client;
}
const senderOf = request => blockOf(clientOf(request));

// Whether the client speaks TLS, with us or with one of our proxies.
const isSecure = ({socket, headers}) => Boolean(socket.encrypted) || (isProxy(socket.remoteAddress) && /^https\b/i.test(headers['x-forwarded-proto']));

// For express, whose own rules know nothing of connections that a proxy merely passes on.
function tellClient(request, response, next) {
  Object.defineProperties(request, {ip: {value: clientOf(request)}, protocol: {value: isSecure(request) ? 'https' : 'http'}});
  if (request.socket.encrypted) delete request.headers['x-forwarded-for'];  // nobody else shall believe it either
  next();
}

module.exports = {PLAYERS, isProxy, blockOf, senderOf, tellClient};
