// Tests start many backends, and each would take seconds to make the same classes and courses. So the first leaves a copy of its
// folder where GRAVELMAW_FRESH_BACKEND says, and the others begin with that. Those that start meanwhile wait for it.
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const path = require('node:path');

const place = process.env.GRAVELMAW_FRESH_BACKEND;
let turn;  // an open file. Its lock ends with this process at the latest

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

// While the database rests: to the copy it looks like a crash after everything was written.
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
