// Where the relays are, and who a player is to them. Settings, all optional:
//   GRAVELMAW_RELAYS="eu=relay.example.org:7460 us=10.1.2.3:7460"   the first is the one by default. "home=:7460"
//      is on the backend's own machine
//   GRAVELMAW_TICKET_KEY=/keys/ticket.pem   a private Ed25519 key, by its whole path. The relays get the public one, and then let nobody in without a ticket
const crypto = require('crypto');
const fs = require('fs');
const {hostName} = require('../address');
const {wrong} = require('./checks');
const {Maybe, Id, Text} = require('./forms');
const {define, account, perMinute} = require('./rights');
const {isSessionOf} = require('./session_names');
const {guestOf, writes} = require('./worlds');
const {versionFor} = require('./world_sessions');

const LASTS = 600;  // seconds, to get in with. Whoever is in stays
const keyFile = process.env.GRAVELMAW_TICKET_KEY;
const key = keyFile && crypto.createPrivateKey(fs.readFileSync(keyFile));

// What every game reads at its start.
exports.config = () => ({
  ...(process.env.GRAVELMAW_RELAYS && {MultiplayerRelays: process.env.GRAVELMAW_RELAYS.replaceAll('=:', `=${hostName()}:`)}),
  ...(key && {MultiplayerTickets: 1}),
});

// Into a world, nobody gets without a ticket that names its session. So the relay keeps out who is banned or hasn't given the
// password, and visitors can't lead while somebody is there who builds, whatever the games of the players say. Nor can a visitor open
// a world so that its owner can't get in: in another version, or with too few seats.
async function rightsIn(request) {
  const {worldId, session = ''} = request.params;
  if (!worldId) return {};
  const world = await guestOf('worldId')(request);
  if (!isSessionOf(world, session)) wrong('That is no session of this world.');
  return {session, leads: writes(request, world), version: await versionFor(world, session, request.user), players: world.get('maxPlayers'), owner: world.get('Owner')?.id};
}

define('GetRelayTicket', account, perMinute(60), {worldId: Maybe(Id), session: Maybe(Text(64))}, async request => {
  const user = request.user;
  if (!key) return {ticket: ''};
  const rights = await rightsIn(request);
  const payload = Buffer.from(JSON.stringify({
    id: user.id, name: user.get('username') ?? '', role: user.get('isAdmin') ? 'admin' : '',
    until: Math.floor(Date.now() / 1000) + LASTS, ...rights,
  })).toString('base64url');
  return {ticket: `${payload}.${crypto.sign(null, Buffer.from(payload), key).toString('base64url')}`};
});
