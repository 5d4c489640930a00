// Speeds up tests, which start many backends: each would take seconds to create the same classes and courses. The first one
// stores a copy of its folder at the path GRAVELMAW_FRESH_BACKEND, and the others start with that. Backends that start in
// the meantime wait for the copy.
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const path = require('node:path');

const place = process.env.GRAVELMAW_FRESH_BACKEND;
let turn;  // the lock file, open while this process makes the copy. The lock ends with the process at the latest

exports.take = folder => {
  if (!place || fs.existsSync(path.join(folder, 'keys.json'))) return;
  if (!fs.existsSync(place)) {
    turn = fs.openSync(`${place}.lock`, 'w');
    execFileSync('flock', ['3'], {stdio: ['ignore', 'ignore', 'inherit', turn]});
  }
  if (!fs.existsSync(place)) return;
  endTurn();
  execFileSync('cp', ['-a', `${place}/.`, folder]);
};

// Copies the folder while nobody uses the database. The copied database starts as if after a crash, with everything on the
// disk.
exports.leave = (folder, writeAll) => {
  if (!place || fs.existsSync(place)) return endTurn();
  writeAll();
  const copy = `${place}.${process.pid}`;
  fs.mkdirSync(copy);
  execFileSync('cp', ['-a', '--parents', 'keys.json', 'files', 'database/data', copy], {cwd: folder});
  fs.rmSync(path.join(copy, 'database/data/postmaster.pid'));
  try {
    fs.renameSync(copy, place);
  } catch {  // another backend was faster
    fs.rmSync(copy, {recursive: true});
  }
  endTurn();
};

function endTurn() {
  if (turn !== undefined) fs.closeSync(turn);
  turn = undefined;
}
