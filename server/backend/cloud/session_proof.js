// For games that know no keys of servers; newer ones use key_proof.js. Proves that this is the server that gave a game its session. An
// address may lead to another server than yesterday, and servers tell their ids to everybody. So before such a game sends a session
// that it has kept, it asks whether the server knows it.
const {createHmac} = require('node:crypto');
const {lookup} = require('node:dns/promises');
const {BlockList, isIP} = require('node:net');
const {define, anybody, perMinute} = require('./rights');
const {Id, Text, Words} = require('./forms');
const tokenOf = require('./kept_sessions');
const failures = require('../failures');
const {isProxy} = require('../../proxy');

// Addresses that each house gives to its own machines.
const ofHouses = new BlockList();
for (const [net, bits, kind] of [['10.0.0.0', 8], ['127.0.0.0', 8], ['169.254.0.0', 16], ['172.16.0.0', 12], ['192.168.0.0', 16], ['::1', 128, 'ipv6'], ['fc00::', 7, 'ipv6'], ['fe80::', 10, 'ipv6']])
  ofHouses.addSubnet(net, bits, kind ?? 'ipv4');
// Addresses that a VPN gives to one's own machines. Providers give them to their customers, too, so whoever comes from one isn't
// in the house.
const ofNetworks = new BlockList();
ofNetworks.addSubnet('100.64.0.0', 10);
const plain = ip => ip.replace(/^::ffff:/, '').replace(/%.*/, '');
const isAmongThe = (nets, ip) => isIP(ip) > 0 && nets.check(ip, `ipv${isIP(ip)}`);
const isOfHouse = ip => isAmongThe(ofHouses, ip), isOfNetwork = ip => isAmongThe(ofNetworks, ip);

// The address in one spelling. In "fe80::1%eth0", each machine names the way there differently.
function spelt(address) {
  const plain = `http://${address.replace(/%[^\]]*/, '')}`;
  return URL.canParse(plain) ? new URL(plain) : undefined;
}
const digitsOf = ({hostname}) => hostname.replace(/[[\]]/g, '');
const inUrl = ip => ip.includes(':') ? `[${ip}]` : ip;

// Where the name leads that the operator has given us. It counts if another machine passes everything on to this one: we then see
// only addresses that players don't use.
const STAYS = 60 * 1000;  // ms for which the answer counts, since asking may take long
let lastAsked = 0, led = [];
async function addressesOf({hostname, port}) {
  if (Math.abs(Date.now() - lastAsked) > STAYS) {
    lastAsked = Date.now();
    led = (await lookup(digitsOf({hostname}), {all: true}).catch(() => [])).map(one => one.address);
  }
  return led.map(one => `${inUrl(one)}:${port || 80}`);
}

const isInHouse = address => isOfNetwork(digitsOf(address)) || isOfHouse(digitsOf(address));
// Whether the sender may be in the house, or in the network of one's own, where that address is.
const isNear = (address, sender) => isOfHouse(plain(sender)) || (isOfNetwork(digitsOf(address)) && isOfNetwork(plain(sender)));

// Whether games reach this server at that address. The game's own word isn't enough, or another server could pass our answer on
// as its own. One in another house may even have our address there, but then its questions come from outside, or by a tunnel that
// ends on this machine.
async function isOurs(address) {
  const {socket: {localAddress = '', localPort, remoteAddress}, ip: sender = ''} = failures.response().req, asked = spelt(address);
  if (!asked) return false;
  const isAmong = all => all.some(one => spelt(one)?.host === asked.host);
  const ip = plain(localAddress), isHere = /^127\.|^::1$/.test(ip);
  if (isInHouse(asked) && !isNear(asked, sender)) return false;
  if (isAmong([ip, ...isHere ? ['localhost'] : []].map(host => `${inUrl(host)}:${localPort}`))) return true;
  const named = new URL(Parse.serverURL), isTunnel = isHere && !isProxy(remoteAddress);
  return isInHouse(asked) ? !isTunnel && isAmong(await addressesOf(named)) : isAmong([named.host]);
}

const signed = (token, text) => createHmac('sha256', token).update(text).digest('hex');

// Behind a proxy in the house, only games know where they find this server. So there the word of whoever holds the session counts,
// that they got it at this address. Proofs contain a blank, so none can be passed off as that word. The proxy has to be one that the
// operator has named, and say who asks: else the question may come from another house.
function isSignedIn(address, token, word) {
  const {socket, headers, ip: sender = ''} = failures.response().req, asked = spelt(address);
  return asked && isInHouse(asked) && isProxy(socket.remoteAddress) && headers['x-forwarded-for'] && isNear(asked, sender) &&
    word === signed(token, `signed-in-at:${address}`);
}

// A machine in a friend's house may have our address there, and pass the question on by a VPN. So games also tell their own address
// on the line (`from`). If we see the question come from there, the proof is made with a key for that line, which nobody else can
// have us make. Routers may change addresses on the way, and older games tell none: they get the proof that is the same everywhere.
const keyFor = (token, from) => from && from === plain(failures.response().req.ip ?? '') ? signed(token, from) : token;

// `session`: the digest of the session's token. `address`: where the game has found us, if that is new to it; then the proof
// holds for this address alone. `word`, `from`: see above.
const QUESTION = {player: Id, session: Text(64), question: Text(64), address: Words(300), word: Words(64), from: Words(64)};
define('ProveSession', anybody, perMinute(300), QUESTION, async ({params: {player, session, question, address, word, from}}) => {
  const known = await tokenOf(player, session);
  if (!known || (address && !isSignedIn(address, known, word) && !await isOurs(address))) return {};
  return {proof: signed(keyFor(known, from), `${question} ${address}`)};
});
