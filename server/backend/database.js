// A PostgreSQL of our own in a folder, reached only through a socket there. It ends when this process does, however that ends.
const {execFileSync, spawn, spawnSync} = require('node:child_process');
const fs = require('node:fs');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');

const kVersions = '/usr/lib/postgresql';
const kLongestStatement = '5s';  // there are ten connections, so ten endless queries would lock everybody out

function program(name) {
  const newest = Math.max(...fs.readdirSync(kVersions).map(Number));
  return path.join(kVersions, String(newest), 'bin', name);
}

// Gives the options by which to connect.
exports.startDatabase = async function (folder) {
  const asRoot = process.getuid() === 0;  // PostgreSQL refuses that
  const user = asRoot ? ['--reuid=postgres', '--regid=postgres', '--clear-groups'] : [];
  const data = path.join(folder, 'data');
  const run = (name, ...args) => [...user, '--pdeathsig=INT', program(name), ...args];

  if (!fs.existsSync(path.join(data, 'PG_VERSION'))) {
    fs.mkdirSync(folder, {recursive: true, mode: 0o700});
    if (asRoot) execFileSync('chown', ['postgres:', folder]);
    execFileSync('setpriv', run('initdb', '-D', data, '-U', 'backend', '-E', 'UTF8', '--locale=C.UTF-8', '--auth=trust'), {cwd: folder});
  }
  const settings = ['log_min_messages=panic', `statement_timeout=${kLongestStatement}`, 'min_wal_size=32MB', 'max_wal_size=96MB'].flatMap(setting => ['-c', setting]);
  const server = spawn('setpriv', run('postgres', '-D', data, '-h', '', '-k', folder, ...settings),
                       {cwd: folder, stdio: ['ignore', 'ignore', 'inherit']});
  server.on('exit', () => {
    console.error('The database has stopped');
    process.exit(1);
  });
  while (spawnSync(program('pg_isready'), ['-h', folder, '-U', 'backend', '-d', 'postgres']).status !== 0) await sleep(100);
  return {host: folder, user: 'backend', database: 'postgres'};
};

// All that it still holds in memory goes to the disk.
exports.writeAll = folder => execFileSync(program('psql'), ['-h', folder, '-U', 'backend', '-d', 'postgres', '-qc', 'CHECKPOINT']);
