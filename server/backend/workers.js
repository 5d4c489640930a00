// The processes that answer players. One is enough for a living room. When those that run are busy, another one starts, up to one
// for each core, or as many as GRAVELMAW_PROCESSES says. Whichever ends starts again.
//
// Connections come in here and wait for a process that is free, so players wait for a moment where they would be refused. Addresses
// take turns: however many connections come from one, they don't hold up the others.
const {fork} = require('node:child_process');
const os = require('node:os');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const {isProxy} = require('../proxy');
const {PLAYERS, addressOf} = require('./senders');
const Trouble = require('./trouble');

const BUSY = 0.5;  // share of a process's time. Another process starts then, since it needs some seconds until it helps
const PAUSE = 1000;
const MOST_WAITING = 32 * PLAYERS;  // connections from one address. More are closed

class Workers {
  constructor() {
    this.wanted = Number(process.env.GRAVELMAW_PROCESSES) || 0;
    this.most = this.wanted || os.availableParallelism();
    this.busy = new Map();  // by worker: the share of its time
    this.free = [];
    this.waiting = new Map();  // by address, in the order of their turns: its connections
    this.given = new Map();  // by worker: a connection that it has not taken over yet
  }

  // Resolves when the first answers. `settings`, for worker.js, may be a promise: the process reads its programs meanwhile.
  async begin(settings) {
    this.settings = settings;
    await this.start({isFirst: true});
    await Promise.all(Array.from({length: Math.max(this.wanted - 1, 0)}, () => this.start()));
  }

  // The first one brings the database up to date. One that others could do without for a while makes itself ready for many players.
  async start({isFirst = false, isExtra = false} = {}) {
    const worker = fork(path.join(__dirname, 'worker.js'));
    this.busy.set(worker, 0);
    const answers = new Promise((resolve, reject) => {
      worker.on('message', ({isReady, isFree, busy}) => {
        if (isReady) resolve();
        if (isReady || isFree) this.freed(worker);
        if (busy !== undefined) this.busy.set(worker, busy), this.grow();
      });
      worker.on('error', reject);
      worker.on('exit', () => {
        this.busy.delete(worker);
        this.free = this.free.filter(one => one !== worker);
        if (this.given.has(worker)) this.take(this.given.get(worker));
        this.given.delete(worker);
        reject(new Trouble('The backend has ended before it was ready.'));
      });
    });
    answers.catch(() => {});  // the process may fail before the settings are there
    worker.send({settings: {...await this.settings, isFirst, isExtra}});
    await answers;
    worker.on('exit', () => this.replace());
  }

  async replace() {
    if (this.isEnding) return;
    console.error('A process of the backend has ended, and starts again');
    for (;; await sleep(PAUSE)) if (await this.start().then(() => true, () => this.isEnding)) return;
  }

  grow() {
    const shares = [...this.busy.values()], all = shares.reduce((sum, one) => sum + one, 0);
    if (shares.length < this.most && all > BUSY * shares.length) this.start({isExtra: true}).catch(() => {});
  }

  take(connection) {
    connection.on('error', () => {});  // gone while it waited
    const address = addressOf({ip: connection.remoteAddress}), waiting = this.waiting.get(address) ?? [];
    if (waiting.length >= MOST_WAITING && !isProxy(connection.remoteAddress)) return connection.destroy();
    waiting.push(connection);
    this.waiting.set(address, waiting);
    this.handOut();
  }
  // When it has taken over its last connection: a busy one gets no more than that.
  freed(worker) {
    this.given.get(worker)?.destroy();  // the worker has the connection now, so this closes only our end
    this.given.delete(worker);
    this.free.push(worker);
    this.handOut();
  }
  handOut() {
    while (this.free.length && this.waiting.size) {
      const [[address, waiting]] = this.waiting, worker = this.free.shift(), connection = waiting.shift();
      this.waiting.delete(address);
      if (waiting.length) this.waiting.set(address, waiting);  // this address goes to the end of the line
      this.given.set(worker, connection);
      worker.send({isConnection: true}, connection, {keepOpen: true});
    }
  }

  stop() {
    this.isEnding = true;
    for (const worker of this.busy.keys()) worker.kill();
  }
}

module.exports = Workers;
