// Starts a backend with an empty database, and sends it requests like a client.
const assert = require('node:assert/strict');
const {execFileSync, spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');

class Backend {
  static async start(folder = path.join(os.tmpdir(), `backend_${process.pid}`)) {
    const backend = new Backend();
    backend.folder = folder;
    await backend.run();
    return backend;
  }

  // Starts more backends on the same database. From then on, the calls go to each of them in turn.
  async share(count) {
    const env = {GRAVELMAW_DATABASE: `postgres://server@/postgres?host=${this.folder}/database`};
    this.others = await Promise.all(Array.from({length: count}, async () => {
      const other = Object.assign(new Backend(), {folder: this.folder, env});
      await other.run();
      return other;
    }));
  }
  others = [];
  turn = 0;
  nextUrl() {
    const all = [this, ...this.others];
    return all[this.turn++ % all.length].url;
  }

  async run() {
    this.process = spawn('setpriv', ['--pdeathsig=KILL', path.join(__dirname, '../../../server/backend/start'), this.folder, '0', ...this.address ? [this.address] : []],
                         {stdio: ['ignore', 'pipe', 'inherit', 'ipc'], env: {GRAVELMAW_PROCESSES: '1', CLOCK_AHEAD: this.ahead ?? 0, ...process.env, ...this.env, NODE_OPTIONS: `--require ${path.join(__dirname, 'clock.js')}`}});
    this.said = '';
    await new Promise((resolve, reject) => {
      this.process.on('exit', () => reject(new Error('The backend has ended')));
      this.process.stdout.on('data', text => {
        this.said += text;
        if (/^ready .*\n/m.test(this.said)) resolve();
      });
    });
    [, this.url, this.id, this.key] = this.said.match(/^ready (\S+) (\S+) (\S+)/m);
    this.masterKey = JSON.parse(fs.readFileSync(path.join(this.folder, 'keys.json'))).masterKey;
  }

  // Kills the backend without a warning, like a power failure, and starts it again. It has another address then.
  async restart() {
    this.process.kill('SIGKILL');
    await once(this.process, 'exit');
    await this.databaseEnded();
    await this.run();
    await this.setClock(this.now());
  }
  async databaseEnded() {
    while (fs.existsSync(path.join(this.folder, 'database/data/postmaster.pid'))) await sleep(50);
  }

  async stop() {
    for (const one of [...this.others, this]) one.process.kill('SIGKILL');
    await this.databaseEnded();  // the database still writes until it has ended
    fs.rmSync(this.folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100});
  }

  // Returns the answer's body with its status. `as`: a session's token, or "master".
  async send(method, route, body, as, more) {
    const headers = {'X-Parse-Application-Id': this.id, 'X-Parse-Windows-Key': this.key, 'Content-Type': 'application/json',
                     // Closed each time, since a connection that is kept might be closed while the next request is on its
                     // way.
                     Connection: 'close', ...more};
    if (as === 'master') headers['X-Parse-Master-Key'] = this.masterKey;
    else if (as) headers['X-Parse-Session-Token'] = as;
    const raw = typeof body === 'string' || body instanceof Uint8Array;
    const reply = await fetch(`${this.nextUrl()}/${route}`, {method, headers, body: raw || !body ? body : JSON.stringify(body)});
    return {status: reply.status, ...await reply.json().catch(() => ({}))};
  }
  call(name, parameters = {}, session = undefined) {
    return this.send('POST', `functions/${name}`, parameters, session);
  }
  // Returns the function's result, and throws if it was refused. Tests that expect a refusal use `call`.
  async result(session, name, parameters) {
    const {result, code, error} = await this.call(name, parameters, session);
    assert.equal(code, undefined, `${name}: ${error}`);
    return result;
  }
  // Milliseconds since 1970, by the server's clock.
  now() {
    return this.stands ?? Date.now() + (this.ahead ?? 0);
  }
  // `stands`: the clock stops at this time until it is set again, however long a busy machine takes.
  async setClock(time, {stands = false} = {}) {
    this.ahead = time - Date.now();
    this.stands = stands ? time : undefined;
    await Promise.all([this, ...this.others].map(async ({process}) => {
      process.send({ahead: this.ahead, stands: this.stands});
      await once(process, 'message');
    }));
  }
  async join(username) {
    const {sessionToken} = await this.send('POST', 'users', {username, password: 'hunter2', email: `${username.replaceAll(' ', '.')}@example.org`});
    return sessionToken;
  }
  sql(text) {
    return execFileSync('psql', ['-h', path.join(this.folder, 'database'), '-U', 'backend', '-d', 'postgres', '-qAtc', text], {encoding: 'utf8'}).trim();
  }
}

// In the form in which the game sends bytes.
const bytes = size => ({__type: 'Bytes', base64: Buffer.alloc(size, 7).toString('base64')});

module.exports = {Backend, bytes};
