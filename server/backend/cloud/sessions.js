// The list of open multiplayer sessions. It isn't stored for good, since each session reports again within a minute.
const {MASTER, refuse} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Words, Count, Whole, Flag} = require('./forms');
const {findAll, findOne, inTurnOf} = require('./records');
const {playersInWorlds, livelyWorlds} = require('./world_sessions');
const {PLAYERS, addressOf} = require('../senders');
const {Shared} = require('../shared');

const FORGOTTEN_AFTER = 100_000;  // ms: two of the slowest reports may be missed
// After so many ms without a report, another player may report for the session: twice the time between two reports, which
// depends on the session's state
const silenceOf = ({kind, open, waiting}) => !open ? FORGOTTEN_AFTER : waiting ? 15_000 : kind === 'lobby' ? 35_000 : FORGOTTEN_AFTER;
const MOST_EACH = 4;              // sessions for which one player reports
const MOST_OF_ADDRESS = 2 * PLAYERS;  // sessions: each player may have one that is ending, and one that begins
const MOST_MACHINES = 20;         // of one player
const MOST_LISTED = 300;          // sessions in one answer
const TEXTS = ['kind', 'region', 'lobbyName', 'gameMode', 'levelName', 'levelId', 'runMode'];
const sessions = new Shared('sessions', FORGOTTEN_AFTER), inMenu = new Shared('in menu', 40_000);

const living = async () => (await sessions.entries()).map(([, session]) => session);
// Takes one session of each address first, then the second ones, so that nobody can fill the list with their own.
function fairly(all) {
  const turns = new Map();
  const inTurn = all.map(session => {
    const turn = turns.get(session.address) ?? 0;
    turns.set(session.address, turn + 1);
    return {session, turn};
  });
  return inTurn.sort((a, b) => a.turn - b.turn).slice(0, MOST_LISTED).map(one => one.session);
}
const ofVersion = async request => (await living()).filter(session => session.appVersion === request.params.appVersion);

// A machine keeps its code for ever. Whoever uses a code first also sends a secret of their machine, which is needed from
// then on. So nobody else can receive that player's friends under the code, even while the player is away. The secret changes
// when this server moves; then the code's first user brings the new one. `false`: the code belongs to somebody else.
async function mayUse(joinCode, machine, user) {
  if (!joinCode) return false;
  const known = await findOne('JoinCode', {joinCode});
  if (!known && machine && (await findAll('JoinCode', {user})).length < MOST_MACHINES) await new Parse.Object('JoinCode', {joinCode, machine, user}).save(null, MASTER);
  if (machine && known?.get('user')?.id === user.id && known.get('machine') !== machine) await known.save({machine}, MASTER);
  return !known || known.get('machine') === machine;
}

const BEAT = {
  sessionKey: Text(200), playerCount: Count(32), maxPlayers: Count(32), maxPing: Whole, appVersion: Words(64), joinCode: Words(16), machine: Words(64),
  ...Object.fromEntries(TEXTS.map(name => [name, Words(128)])), open: Flag, listed: Flag, waiting: Flag,
};

define('PostSessionHeartbeat_v2', account, perMinute(120), BEAT, async request => {
  const sessionKey = request.params.sessionKey.slice(0, 64), hear = () => hearOf(sessionKey, request);
  return await sessions.get(sessionKey) ? hear() : inTurnOf('sessions', request, hear);
});

// A session counts for the address from which it was listed first, whoever speaks for it later. Otherwise a crowd could list
// sessions from one address, move them to another, and list more. Its founder can always speak for it again, and nobody else ends
// it at once: this server may have been away for a minute, and a stranger the first to come back. Once the founder has been silent
// for long, the session is whoever's who speaks for it.
async function hearOf(sessionKey, request) {
  const speaker = request.user.id, all = await living(), known = all.find(({listing}) => listing.sessionKey === sessionKey), now = Date.now();
  const address = known?.address ?? addressOf(request), isFounders = !known || known.founder === speaker || now - known.founderHeard > FORGOTTEN_AFTER;
  if (known && known.speaker !== speaker && known.founder !== speaker && now - known.heard < known.silence) refuse('Another player speaks for it.');
  if (!known) {
    const own = all.filter(session => session.speaker === speaker), oldest = own.length >= MOST_EACH ? own[0] : undefined;
    if (all.filter(session => session !== oldest && session.address === address).length >= MOST_OF_ADDRESS) refuse('Too many sessions are listed from there.');
    if (oldest) await sessions.delete(oldest.listing.sessionKey);
  }

  const {playerCount: players, maxPlayers, maxPing, appVersion, joinCode, machine, open, listed, waiting} = request.params;
  const listing = {sessionKey, players, maxPlayers, maxPing, ...Object.fromEntries(TEXTS.map(name => [name, request.params[name]]))};
  const isTheirs = joinCode === known?.joinCode || await mayUse(joinCode, machine, request.user);
  if (!listing.players && isFounders) await sessions.delete(sessionKey);
  else
    await sessions.set(sessionKey, {
      speaker, address, founder: isFounders ? speaker : known.founder, founderHeard: isFounders ? now : known.founderHeard, since: known?.since ?? now,
      silence: silenceOf(request.params), listing, heard: now, shown: listing.players > 0 && open && (listed || waiting),
      appVersion, joinCode: listing.players && isTheirs ? joinCode : '',
    });
  return {};
}

define('ListSessions_v2', anybody, perMinute(120), {appVersion: Words(64), excludeSessionKey: Words(200)}, async request => {
  const others = (await ofVersion(request)).filter(session => session.listing.sessionKey !== request.params.excludeSessionKey);
  const players = new Map();
  for (const {listing} of others) players.set(listing.region, (players.get(listing.region) ?? 0) + listing.players);
  return {
    sessions: fairly(others.filter(session => session.shown)).map(session => ({...session.listing, ageMs: Date.now() - session.heard})),
    playersByRegion: Object.fromEntries(players),
    worlds: await livelyWorlds(request.user),
  };
});

// A machine always uses the same code, so the code leads to its session with the latest report. Somebody else who uses the
// same code gets no visitors, as long as a session of its owner is open.
define('FindSessionByJoinCode_v2', anybody, perMinute(60), {appVersion: Words(64), joinCode: Text(200)}, async request => {
  const code = request.params.joinCode.toUpperCase();
  const all = (await ofVersion(request)).filter(session => session.joinCode === code), [first] = all.toSorted((a, b) => a.since - b.since);
  const listing = all.findLast(session => session.founder === first.founder)?.listing;
  return listing ? {found: true, sessionKey: listing.sessionKey, region: listing.region, lobbyName: listing.lobbyName} : {found: false};
});

// A game asks this every half minute while its player has the multiplayer menu open, so whoever asks is there. Of those without
// an account, only one counts for each address.
define('GetOnlineCounts_v2', anybody, perMinute(120), {appVersion: Words(64)}, async request => {
  const {appVersion} = request.params;
  await inMenu.set(request.user?.id ?? addressOf(request), appVersion);
  const all = await ofVersion(request), playing = kind => all.filter(({listing}) => listing.kind === kind).reduce((sum, {listing}) => sum + listing.players, 0);
  return {
    matchmaking: playing('matchmaking'), lobby: playing('lobby'), freeroam: await playersInWorlds(),
    menu: (await inMenu.entries()).filter(([, version]) => version === appVersion).length,
  };
});
