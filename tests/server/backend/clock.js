// Loaded into each process of a backend before anything else. From then on, its clock is ahead by as many milliseconds as
// the tests say, or stands still.
const childProcess = require('node:child_process');
const {once} = require('node:events');

const Real = Date;
let ahead = Number(process.env.CLOCK_AHEAD ?? 0);  // set from the start, since servers also use the clock while they start
let stands;  // milliseconds since 1970
const now = () => stands ?? Real.now() + ahead;

globalThis.Date = class Date extends Real {
  constructor(...parts) {
    if (parts.length) super(...parts);
    else super(now());
  }
  static now() {
    return now();
  }
};

// The tests only tell the first process, which passes it on to the processes that it has started.
const started = new Set(), {fork} = childProcess;
childProcess.fork = (...parts) => {
  const child = fork(...parts);
  started.add(child);
  child.on('message', ({isSet}) => isSet === ahead && child.emit('clock'));  // it sends other messages, too
  child.on('exit', () => {
    started.delete(child);
    child.emit('clock');  // the process has ended, so nothing waits for it any more
  });
  if (ahead) child.send({ahead, stands});
  return child;
};

async function setIn(child) {
  const answer = once(child, 'clock');
  child.send({ahead, stands}, error => error && child.emit('clock'));
  await answer;
}

process.on('message', async message => {
  if (message.ahead === undefined) return;
  ({ahead, stands} = message);
  await Promise.all([...started].map(setIn));
  process.send({isSet: ahead});
});
