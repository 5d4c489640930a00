// A backend with an empty database, and what a client sends to it.
const {spawn} = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');

class Backend {
  static async start() {
    const backend = new Backend();
    backend.folder = path.join(os.tmpdir(), `backend_${process.pid}`);
    backend.process = spawn('setpriv', ['--pdeathsig=KILL', path.join(__dirname, '../../../server/backend/start'), backend.folder, '0'],
                            {stdio: ['ignore', 'pipe', 'inherit']});
    backend.said = '';
    await new Promise((resolve, reject) => {
      backend.process.on('exit', () => reject(new Error('The backend has ended')));
      backend.process.stdout.on('data', text => {
        backend.said += text;
        if (/^ready .*\n/m.test(backend.said)) resolve();
      });
    });
    [, backend.url, backend.id, backend.key] = backend.said.match(/^ready (\S+) (\S+) (\S+)/m);
    backend.masterKey = JSON.parse(fs.readFileSync(path.join(backend.folder, 'keys.json'))).masterKey;
    return backend;
  }

  stop() {
    this.process.kill('SIGKILL');
    fs.rmSync(this.folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100});  // the database still writes
  }

  // The answer's body, with its status. `as`: a session, or "master".
  async send(method, route, body, as) {
    const headers = {'X-Parse-Application-Id': this.id, 'X-Parse-Windows-Key': this.key, 'Content-Type': 'application/json'};
    if (as === 'master') headers['X-Parse-Master-Key'] = this.masterKey;
    else if (as) headers['X-Parse-Session-Token'] = as;
    const raw = typeof body === 'string' || body instanceof Uint8Array;
    const reply = await fetch(`${this.url}/${route}`, {method, headers, body: raw || !body ? body : JSON.stringify(body)});
    return {status: reply.status, ...await reply.json().catch(() => ({}))};
  }
  call(name, parameters = {}, session = undefined) {
    return this.send('POST', `functions/${name}`, parameters, session);
  }
  // As if the records had been made so many days ago: moves the time in this field back.
  async passDays(days, classNames, field) {
    for (const className of classNames) {
      const {results} = await this.send('GET', `classes/${className}`, undefined, 'master');
      for (const {objectId, [field]: time} of results)
        await this.send('PUT', `classes/${className}/${objectId}`, {[field]: time - days * 24 * 3600 * 1000}, 'master');
    }
  }
  async join(username) {
    const {sessionToken} = await this.send('POST', 'users', {username, password: 'hunter2', email: `${username}@example.org`});
    return sessionToken;
  }
}

// As the game sends them.
const bytes = size => ({__type: 'Bytes', base64: Buffer.alloc(size, 7).toString('base64')});

module.exports = {Backend, bytes};
