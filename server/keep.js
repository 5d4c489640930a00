// Keeps a service running: it is a process of its own, and starts again whenever it ends by itself.
const {fork} = require('node:child_process');

const PAUSE = 1000;  // ms

// `program` calls isReady below. Its arguments come from `args(port)`, where the port is the one that it had before, if any: whoever
// uses the service looks for it there.
function keep(name, program, args) {
  let service, port, isEnding = false;
  function start() {
    service = fork(program, args(port));
    service.on('message', message => { port = message.port; });
    service.on('exit', code => {
      if (isEnding || port === undefined) process.exit(isEnding ? 0 : code ?? 1);  // one that was never ready has said why
      console.error(`${name} has ended, and starts again`);
      setTimeout(start, PAUSE);
    });
  }
  start();
  for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, () => {
    isEnding = true;
    if (service.exitCode !== null || service.signalCode !== null) process.exit();
    service.send(signal);
  });
}

// `end(signal)` ends the service, or it ends at once. The next one may start right after that.
function isReady(port, end = () => process.exit()) {
  process.send({port});
  process.on('message', end);
  for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, () => {});  // a terminal sends them to both
  process.on('disconnect', () => process.exit());
}

module.exports = {keep, isReady};
