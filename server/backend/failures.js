// A request that fails ends itself. What it throws where nobody waits for it would end the process, and all other requests with it.
const {AsyncLocalStorage} = require('node:async_hooks');

const LONGEST = 1000;

const answers = new AsyncLocalStorage();  // the response to the request for which this code runs

// Comes before all that may fail.
const alone = (request, response, next) => answers.run(response, next);

// Others may have written the words of it, and an operator's terminal obeys some signs.
const wordsOf = error => String(error?.stack ?? error).replace(/[^\P{C}\n]/gu, ' ').slice(0, LONGEST);

function answer(error) {
  const response = answers.getStore();
  console.error(response ? 'A request has failed:' : 'This process ends:', wordsOf(error));
  if (!response) process.exit(1);
  if (response.headersSent) response.destroy();
  else response.status(500).json({code: 1, error: 'The server could not do that.'});
}

// The protocol's server ends the process at such errors, so call this once it is there.
function contain() {
  process.removeAllListeners('uncaughtException');
  process.on('uncaughtException', answer);
}

// To the request for which this code runs; none for what the server does by itself.
const response = () => answers.getStore();

module.exports = {alone, contain, response};
