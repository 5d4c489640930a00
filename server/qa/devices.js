// The games of testers that allow questions from the team. Each keeps a connection to this service, over which it gets the
// questions.
const {randomUUID} = require('node:crypto');
const {WebSocketServer} = require('ws');
const {Arriving} = require('../arriving');
const cut = require('../cut');
const {senderOf} = require('../proxy');

const LARGEST_MESSAGE = 64 << 20, PATIENCE = 60_000;
// Codes with which a connection is closed. After either, the game doesn't try again.
const MISSING = 4000, WRONG_KEY = 4001;
const FIRST_WITHIN = 10_000, LONGEST_FIRST = 4096;  // ms and bytes for the first message, before the game has shown its key
const LONGEST_NAME = 500;

// Explains why a game was away, from the game's own report.
const describe = ({consecutiveFailures, outageMs, lastError}) =>
  `${Math.round(Number(outageMs) / 1000)} s, ${Number(consecutiveFailures)} tries: ${cut(String(lastError), 200)}`;

class Devices {
  #games = new Map();
  #arriving = new Arriving();
  #isRight;

  constructor(listener, isRight) {
    this.#isRight = isRight;
    const server = new WebSocketServer({noServer: true, maxPayload: LARGEST_MESSAGE});
    listener.on('upgrade', (request, socket, head) => {
      if (request.url !== '/api/devices/report-tunnel') return socket.destroy();
      server.handleUpgrade(request, socket, head, line => {
        this.#arriving.watch(line, socket, senderOf(request));
        this.#take(line, socket);
      });
    });
  }

  #take(line, socket) {
    let game = null;
    // Closes the connection if the first message is too long, while it still arrives
    const before = socket.bytesRead;
    const count = () => socket.bytesRead - before > LONGEST_FIRST && line.terminate();
    socket.on('data', count);
    const waiting = setTimeout(() => line.terminate(), FIRST_WITHIN);
    line.on('error', () => line.terminate());
    // An error in a message closes the sender's connection, but doesn't end the service.
    line.on('message', data => {
      try { hear(JSON.parse(data)); } catch { line.close(MISSING); }
    });
    const hear = message => {
      if (message?.type === 'register') {
        if (!this.#isRight(message.token)) return line.close(WRONG_KEY);
        if (![message.deviceId, message.name, message.appVersion].every(text => text && typeof text === 'string' && text.length <= LONGEST_NAME)) return line.close(MISSING);
        clearTimeout(waiting);
        socket.off('data', count);
        if (game && this.#games.get(game.id) === game) this.#games.delete(game.id);
        game = {id: message.deviceId, name: message.name, version: message.appVersion, line, waiting: new Map()};
        this.#games.get(game.id)?.line.terminate();
        this.#games.set(game.id, game);
        return line.send('{"type":"registered"}');
      }
      if (!game) return line.close(MISSING);
      if (message?.type === 'heartbeat') {
        for (const fact of ['player', 'scene']) if (typeof message[fact] === 'string') game[fact] = cut(message[fact], LONGEST_NAME);
        line.send('{"type":"pong"}');
      }
      if (message?.type === 'clockSync') line.send(JSON.stringify({type: 'clockSync', t0: message.t0, t1: Date.now(), t2: Date.now()}));
      if (message?.type === 'tunnelDiagnostics') game.outage = describe(message);
      if (message?.type === 'response') game.waiting.get(message.requestId)?.(message);
    };
    line.on('close', () => {
      clearTimeout(waiting);
      if (!game) return;
      if (this.#games.get(game.id) === game) this.#games.delete(game.id);
      for (const answer of game.waiting.values()) answer(null);
    });
  }

  list() { return [...this.#games.values()].map(({id, name, version, player, scene, outage}) => ({id, name, version, player, scene, outage})); }

  // `who`: the beginning of a game's id, or of the name of its machine or player. Throws if several fit, since questions can
  // change a game.
  has(who) { return Boolean(this.#find(who)); }
  #find(who) {
    const fitting = [...this.#games.values()].filter(game => game.id === who || [game.id, game.name, game.player ?? ''].some(name => name.startsWith(who)));
    const exact = fitting.find(({id}) => id === who);
    if (fitting.length < 2 || exact) return exact ?? fitting[0];
    throw Object.assign(new Error(`Several games fit "${who}". Name one by its id: ${fitting.map(({id, name, player}) => `${id} (${player || name})`).join(', ')}`), {status: 409});
  }

  // Sends a question to a game. Null: no answer came. The player reads who asks, why, and how urgent it is.
  async ask(game, method, path, body, {who, why, urgency} = {}) {
    game = this.#find(game);
    if (!game) return null;
    const requestId = randomUUID();
    return new Promise(resolve => {
      const done = message => (clearTimeout(timer), game.waiting.delete(requestId), resolve(message));
      const timer = setTimeout(done, PATIENCE, null);
      game.waiting.set(requestId, done);
      game.line.send(JSON.stringify({type: 'request', requestId, method, path, body, who, why, urgency}));
    });
  }
}

module.exports = {Devices};
