// The addresses of the relays, and tickets that tell a relay who a player is. Settings, all optional:
//   GRAVELMAW_RELAYS="eu=relay.example.org:7460 us=10.1.2.3:7460"   the first is the default. "home=:7460"
//      is on the backend's own machine
//   GRAVELMAW_TICKET_KEY=/keys/ticket.pem   the absolute path of a private Ed25519 key. The relays get the public one,
//      and then refuse players without a ticket
const crypto = require('crypto');
const fs = require('fs');
const {hostName} = require('../address');
const {wrong} = require('./checks');
const {Maybe, Id, Text} = require('./forms');
const {define, account, perMinute} = require('./rights');
const {isSessionOf} = require('./session_names');
const {guestOf, writes} = require('./worlds');
const {versionFor} = require('./world_sessions');

const LASTS = 600;  // seconds in which a ticket lets a player in. Players who are in a session can stay longer
const keyFile = process.env.GRAVELMAW_TICKET_KEY;
const key = keyFile && crypto.createPrivateKey(fs.readFileSync(keyFile));

// A part of the settings that every game reads when it starts.
exports.config = () => ({
  ...(process.env.GRAVELMAW_RELAYS && {MultiplayerRelays: process.env.GRAVELMAW_RELAYS.replaceAll('=:', `=${hostName()}:`)}),
  ...(key && {MultiplayerTickets: 1}),
});

// The relay lets nobody into a world without a ticket that names the session. So banned players and those without the
// password stay out, and a visitor can't lead the session while a builder is there, even if players have changed their game.
// Nor can a visitor open a world in a way that shuts its owner out: in another version, or with too few seats.
async function rightsIn(request) {
  const {worldId, session = ''} = request.params;
  if (!worldId) return {};
  const world = await guestOf('worldId')(request);
  if (!isSessionOf(world, session)) wrong('That is no session of this world.');
  return {session, leads: writes(request, world), version: await versionFor(world, session, request.user), players: world.get('maxPlayers'), owner: world.get('Owner')?.id};
}

// Tickets travel in the clear, so games name a key of their own, by its public half: only who has it can use the ticket. Older
// games name none.
define('GetRelayTicket', account, perMinute(60), {worldId: Maybe(Id), session: Maybe(Text(64)), key: Maybe(Text(44))}, async request => {
  const user = request.user;
  if (!key) return {ticket: ''};
  const rights = await rightsIn(request);
  const payload = Buffer.from(JSON.stringify({
    id: user.id, name: user.get('username') ?? '', role: user.get('isAdmin') ? 'admin' : '',
    until: Math.floor(Date.now() / 1000) + LASTS, key: request.params.key, ...rights,
  })).toString('base64url');
  return {ticket: `${payload}.${crypto.sign(null, Buffer.from(payload), key).toString('base64url')}`};
});
