// Proves to a game that this is the server that gave it its session. An address may lead to another server than yesterday, and
// servers tell their ids to everybody. So before a game sends a session that it has kept, it asks whether the server knows it.
const {createHash, createHmac} = require('node:crypto');
const {BlockList, isIP} = require('node:net');
const {define, anybody, perMinute} = require('./rights');
const {Id, Text, Words} = require('./forms');
const failures = require('../failures');
const {sql} = require('../sql');

// Addresses that each house gives to its own machines.
const ofHouses = new BlockList();
for (const [net, bits, kind] of [['10.0.0.0', 8], ['127.0.0.0', 8], ['169.254.0.0', 16], ['172.16.0.0', 12], ['192.168.0.0', 16], ['::1', 128, 'ipv6'], ['fc00::', 7, 'ipv6'], ['fe80::', 10, 'ipv6']])
  ofHouses.addSubnet(net, bits, kind ?? 'ipv4');
const isOfHouse = ip => isIP(ip) > 0 && ofHouses.check(ip, `ipv${isIP(ip)}`);

const hostOf = address => URL.canParse(`http://${address}`) ? new URL(`http://${address}`).host : undefined;

// Whether games reach this server at that address. The game's own word isn't enough, or another server could pass our answer
// on as its own. One in another house may even have our address there, but then its questions come from outside.
function isOurs(address) {
  const {socket: {localAddress = '', localPort}, ip: sender = ''} = failures.response().req, ip = localAddress.replace(/^::ffff:/, '');
  if (isOfHouse(new URL(`http://${hostOf(address) ?? 'nowhere'}`).hostname.replace(/[[\]]/g, '')) && !isOfHouse(sender.replace(/^::ffff:/, ''))) return false;
  const isHere = /^127\.|^::1$/.test(ip), own = [ip.includes(':') ? `[${ip}]` : ip, ...isHere ? ['localhost'] : []].map(host => `${host}:${localPort}`);
  return [...own, new URL(Parse.serverURL).host].some(one => hostOf(one) === hostOf(address));
}

// `session`: the digest of the session's token. `address`: where the game has found us, if that is new to it; then the proof
// holds for this address alone.
define('ProveSession', anybody, perMinute(300), {player: Id, session: Text(64), question: Text(64), address: Words(300)}, async ({params: {player, session, question, address}}) => {
  if (address && !isOurs(address)) return {};
  const all = await sql('SELECT "sessionToken" AS token FROM "_Session" WHERE "user" = $1 AND ("expiresAt" IS NULL OR "expiresAt" > $2)', [player, new Date()]);
  const known = all.find(({token}) => createHash('sha256').update(token).digest('hex') === session);
  return known ? {proof: createHmac('sha256', known.token).update(`${question} ${address}`).digest('hex')} : {};
});
