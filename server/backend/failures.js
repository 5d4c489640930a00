// When a request fails, only that request ends. An exception that nothing catches would otherwise end the process, and all
// other requests with it.
const {AsyncLocalStorage} = require('node:async_hooks');

const LONGEST = 1000;

const answers = new AsyncLocalStorage();  // the response to the request for which this code runs

// The first handler of each request, so that errors in all others can be assigned to it. Some work goes on when the answer has
// been sent, such as painting a picture. The request's body, which may be large, needn't wait for that in memory.
function alone(request, response, next) {
  response.on('finish', () => { request.body = undefined; });
  answers.run(response, next);
}

// The error's text may contain what players have sent. Control characters are removed, since a terminal would obey them.
const wordsOf = error => String(error?.stack ?? error).replace(/[^\P{C}\n]/gu, ' ').slice(0, LONGEST);

function answer(error) {
  const response = answers.getStore();
  console.error(response ? 'A request has failed:' : 'This process ends:', wordsOf(error));
  if (!response) process.exit(1);
  if (response.headersSent) response.destroy();
  else response.status(500).json({code: 1, error: 'The server could not do that.'});
}

// The protocol's server ends the process at uncaught exceptions. Call this after it has started, to replace its handler.
function contain() {
  process.removeAllListeners('uncaughtException');
  process.on('uncaughtException', answer);
}

// The response to the request for which this code runs. Undefined for what the server does by itself.
const response = () => answers.getStore();

module.exports = {alone, contain, response};
