// A PostgreSQL server of our own. Its data lies in a folder, and it can only be reached through a socket there. It always
// ends together with this process, and is started again if it ends by itself.
const {execFileSync, spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const Trouble = require('./trouble');

const PROGRAMS = '/usr/lib/postgresql';
const PAUSE = 1000;

const asRoot = process.getuid() === 0;  // PostgreSQL refuses to run as root
const dataIn = folder => path.join(folder, 'data');

// ---- Finding the right version of PostgreSQL

// Each version can only read the data of the same version.
function program(name, folder) {
  const installed = fs.existsSync(PROGRAMS) ? fs.readdirSync(PROGRAMS).filter(version => fs.existsSync(path.join(PROGRAMS, version, 'bin/postgres'))) : [];
  const written = path.join(dataIn(folder), 'PG_VERSION');
  const version = fs.existsSync(written) ? fs.readFileSync(written, 'utf8').trim() : installed.toSorted((a, b) => b - a)[0];
  if (!installed.includes(version))
    throw new Trouble(`This folder needs PostgreSQL ${version ?? ''}, and the machine has ${installed.join(' and ') || 'none'}. Install the package postgresql-${version ?? '*'}.`);
  return path.join(PROGRAMS, version, 'bin', name);
}

const command = (name, folder, ...args) =>
  [...asRoot ? ['--reuid=postgres', '--regid=postgres', '--clear-groups'] : [], '--pdeathsig=INT', program(name, folder), ...args];

// ---- Explaining why it doesn't start

// The uppermost folder on the way there that only its owner may enter. PostgreSQL has another user than root.
function closedAbove(folder) {
  const above = path.dirname(folder), isClosed = asRoot && !(fs.statSync(above).mode & 0o001);
  return (above !== folder && closedAbove(above)) || (isClosed ? above : undefined);
}
function whoseIsIt(folder) {
  const closed = closedAbove(folder);
  return closed ? `The database runs as the user postgres, who may not enter ${closed}. This lets it in: sudo chmod o+x "${closed}"`
    : `The database's files belong to somebody else. This gives them back: sudo chown -R ${asRoot ? 'postgres' : process.env.USER ?? process.getuid()}: "${folder}"`;
}

const REASONS = [
  [/No space left on device/, () => Trouble.from({code: 'ENOSPC'}).message],
  [/Permission denied|wrong ownership/, whoseIsIt],
  [/could not create any Unix-domain sockets/, folder => `The path ${path.dirname(folder)} is too long for the database. Use a folder whose path has 80 characters at most.`],
];

function reasonIn(said, folder) {
  const known = REASONS.find(([sign]) => sign.test(said));
  return new Trouble(known ? known[1](folder) : `The database doesn't start. It says:\n${said.trim().split('\n').slice(-5).join('\n')}`);
}

const read = file => { try { return fs.readFileSync(file, 'utf8'); } catch { return ''; } };
const placeOf = folder => { try { const {dev, ino} = fs.statSync(folder); return `${dev} ${ino}`; } catch { return ''; } };

// Two database servers in one folder would destroy the data. So PostgreSQL writes its process id into a file, and refuses to
// start if that process exists. If this server was killed, its old database may still be ending: wait for it. After a power
// failure, or in a copied folder, the id may belong to another program. A database is recognised by its working directory.
async function waitForEarlier(folder) {
  const note = path.join(dataIn(folder), 'postmaster.pid'), forSocket = path.join(folder, '.s.PGSQL.5432.lock');
  for (;; await sleep(50)) {
    const id = parseInt(read(note));
    if (!(id > 0) || placeOf(`/proc/${id}/cwd`) !== placeOf(dataIn(folder))) return [note, forSocket].forEach(file => fs.rmSync(file, {force: true}));
    const parent = read(`/proc/${id}/stat`).split(') ').at(-1).split(' ')[1];
    if (read(`/proc/${parent}/cmdline`).includes(require.main.filename)) throw new Trouble(`Another server runs with this folder, as process ${parent}. Stop that one first, or choose another folder.`);
  }
}

// ---- Running it

function create(folder) {
  fs.mkdirSync(folder, {recursive: true, mode: 0o700});
  if (asRoot) execFileSync('chown', ['postgres:', folder]);
  try {
    execFileSync('setpriv', command('initdb', folder, '-D', dataIn(folder), '-U', OWNER, '-E', 'UTF8', '--locale=C.UTF-8', '--auth=trust'), {cwd: folder, stdio: 'pipe'});
  } catch (error) {
    throw reasonIn(String(error.stderr ?? error), folder);
  }
}

// PostgreSQL writes "ready" into this file when it accepts connections.
const isReady = (folder, id) => {
  const notes = fs.existsSync(path.join(dataIn(folder), 'postmaster.pid')) ? fs.readFileSync(path.join(dataIn(folder), 'postmaster.pid'), 'utf8').split('\n') : [];
  return Number(notes[0]) === id && notes[7]?.trim() === 'ready';
};

// The owner of a database can run programs on the machine, so a hole in one query would open the whole machine to players.
// The processes that answer players therefore connect as another role, which only owns the tables. Databases of older
// versions are changed to this, too.
const OWNER = 'backend', SERVER = 'server';
const GIVE_TABLES = `DO $$ DECLARE change text; BEGIN
  IF NOT EXISTS (SELECT FROM pg_roles WHERE rolname = '${SERVER}') THEN CREATE ROLE ${SERVER} LOGIN; END IF;
  GRANT CREATE ON DATABASE postgres TO ${SERVER};
  GRANT ALL ON SCHEMA public TO ${SERVER};
  FOR change IN
    SELECT format('ALTER TABLE %s OWNER TO ${SERVER}', oid::regclass) FROM pg_class
    WHERE relnamespace = 'public'::regnamespace AND relkind = 'r' AND relowner <> '${SERVER}'::regrole
    UNION ALL SELECT format('ALTER FUNCTION %s OWNER TO ${SERVER}', oid::regprocedure) FROM pg_proc
    WHERE pronamespace = 'public'::regnamespace AND proowner <> '${SERVER}'::regrole AND NOT EXISTS (SELECT FROM pg_depend WHERE objid = pg_proc.oid AND deptype = 'e')
  LOOP EXECUTE change; END LOOP;
END $$`;

class Database {
  static LONGEST_STATEMENT = 5000;  // ms: each process has ten connections, so ten endless queries would lock its players out

  constructor(folder, processes) {
    const connections = Math.max(100, 20 + 11 * processes);
    const settings = {log_min_messages: 'fatal', statement_timeout: Database.LONGEST_STATEMENT, jit: 'off', min_wal_size: '32MB', max_wal_size: '192MB', wal_compression: 'on', max_connections: connections};
    this.folder = folder;
    this.settings = Object.entries(settings).flatMap(([name, value]) => ['-c', `${name}=${value}`]);
    // The connection settings for the processes that answer players.
    this.options = {host: folder, user: SERVER, database: 'postgres'};
  }

  async start() {
    if (!fs.existsSync(path.join(dataIn(this.folder), 'PG_VERSION'))) create(this.folder);
    await waitForEarlier(this.folder);
    let said = '';
    const server = spawn('setpriv', command('postgres', this.folder, '-D', dataIn(this.folder), '-h', '', '-k', this.folder, ...this.settings),
                         {cwd: this.folder, stdio: ['ignore', 'ignore', 'pipe']});
    server.stderr.on('data', text => { said = (said + text).slice(-4000); });
    this.ended = once(server, 'close');
    while (!isReady(this.folder, server.pid)) {
      if (server.exitCode !== null || server.signalCode !== null) throw reasonIn(said, this.folder);
      await sleep(20);
    }
    this.ask(GIVE_TABLES);
    this.server = server;
    server.on('exit', () => this.isEnding || this.restart());
  }

  async restart() {
    console.error('The database has ended, and starts again');
    for (let last; ; await sleep(PAUSE)) {
      try {
        return await this.start();
      } catch (error) {
        if (error.message !== last) console.error(last = error.message);
      }
    }
  }

  // Ends the database. Everything is on the disk then.
  async stop() {
    this.isEnding = true;
    this.server?.kill('SIGINT');
    await this.ended;
  }

  // Makes the database write everything to the disk that it still holds in memory.
  writeAll() {
    this.ask('CHECKPOINT');
  }

  ask(statement) {
    execFileSync(program('psql', this.folder), ['-h', this.folder, '-U', OWNER, '-d', 'postgres', '-qc', statement]);
  }
}

module.exports = Database;
