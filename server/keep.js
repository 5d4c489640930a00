// Keeps a service running: it runs in a process of its own, which is started again if it ends by itself.
const {fork} = require('node:child_process');

const PAUSE = 1000;  // ms

// `program` calls isReady below. `args(port)` returns its arguments. After a restart, `port` is the port that the service
// had before, since its users look for it there.
function keep(name, program, args) {
  let service, port, isEnding = false;
  function start() {
    service = fork(program, args(port));
    service.on('message', message => { port = message.port; });
    service.on('exit', code => {
      // A service that was never ready has printed the reason.
      if (isEnding || port === undefined) process.exit(isEnding ? 0 : code ?? 1);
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

// Tells the main process that the service is ready. `end(signal)` is called when the service should end; without it, the
// process ends at once. The next one may start right after that.
function isReady(port, end = () => process.exit()) {
  process.send({port});
  process.on('message', end);
  // Ignored here, since a terminal sends them to both processes, and the main one passes them on.
  for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, () => {});
  process.on('disconnect', () => process.exit());
}

module.exports = {keep, isReady};
