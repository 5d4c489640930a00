// Tests start many backends, and each would take seconds to make the same classes and courses. So the first leaves a copy of its
// folder where GRAVELMAW_FRESH_BACKEND says, and the others begin with that.
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const path = require('node:path');

const place = process.env.GRAVELMAW_FRESH_BACKEND;

exports.take = folder => {
  if (place && fs.existsSync(place) && !fs.existsSync(path.join(folder, 'keys.json'))) execFileSync('cp', ['-a', `${place}/.`, folder]);
};

// While the database rests: to the copy it looks like a crash after everything was written.
exports.leave = (folder, writeAll) => {
  if (!place || fs.existsSync(place)) return;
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
};
