// Starts the processes that answer players. A few players need only one. When the running ones are busy, another one is
// started, up to one for each core, or always as many as GRAVELMAW_PROCESSES says. A process that ends is started again.
//
// This process accepts all connections, and passes each to a process that is free. So when many players come at once, they
// wait for a moment instead of being refused. Addresses take turns, so many connections from one address don't hold up the
// others.
const {fork} = require('node:child_process');
const os = require('node:os');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const {isProxy} = require('../proxy');
const {PLAYERS, addressOf} = require('./senders');
const Trouble = require('./trouble');

// When the processes are busy for more than this share of their time, another one is started. It needs some seconds until it
// helps.
const BUSY = 0.5;
const PAUSE = 1000;
const MOST_WAITING = 32 * PLAYERS;  // connections from one address. More are closed

class Workers {
  constructor() {
    this.wanted = Number(process.env.GRAVELMAW_PROCESSES) || 0;
    this.most = this.wanted || os.availableParallelism();
    this.busy = new Map();  // by worker: the share of its time in which it was busy
    this.free = [];
    this.waiting = new Map();  // by address, in the order of their turns: its connections
    this.given = new Map();  // by worker: the connection that was passed to it, until it confirms that
  }

  // Resolves when the first process answers. `settings`, for worker.js, may be a promise: the process loads its modules
  // meanwhile.
  async begin(settings) {
    this.settings = settings;
    await this.start({isFirst: true});
    await Promise.all(Array.from({length: Math.max(this.wanted - 1, 0)}, () => this.start()));
  }

  // The first process also brings the database up to date. An extra one warms up before it answers players, since the others
  // can do without it for a while.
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
    connection.on('error', () => {});  // the client may go while it waits
    const address = addressOf({ip: connection.remoteAddress}), waiting = this.waiting.get(address) ?? [];
    if (waiting.length >= MOST_WAITING && !isProxy(connection.remoteAddress)) return connection.destroy();
    waiting.push(connection);
    this.waiting.set(address, waiting);
    this.handOut();
  }
  // Called when a process has confirmed its last connection. A busy one confirms late, so it gets fewer.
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
      if (waiting.length) this.waiting.set(address, waiting);  // this address goes to the end of the queue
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
