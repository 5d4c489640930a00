// Loaded into each process of a backend before all else: from then on its clock runs ahead by as many milliseconds as the tests send, or
// stands where they say.
const childProcess = require('node:child_process');
const {once} = require('node:events');

const Real = Date;
let ahead = Number(process.env.CLOCK_AHEAD ?? 0);  // what a server does as it starts belongs to that time, too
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

// The tests tell only the first process, which tells those that it has started.
const started = new Set(), {fork} = childProcess;
childProcess.fork = (...parts) => {
  const child = fork(...parts);
  started.add(child);
  child.on('message', ({isSet}) => isSet === ahead && child.emit('clock'));  // it speaks of other things, too
  child.on('exit', () => {
    started.delete(child);
    child.emit('clock');  // nobody waits for it any longer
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
