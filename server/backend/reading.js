// A request's body takes several times its size in memory while it is read and answered. So the bytes that are read at the
// same time are limited for each account, for each address, and in total. Other requests wait for their turn, which lasts
// until the answer is made. However slowly it is taken then, it only counts as an answer: see answers.js.
const answers = require('./answers');
const failures = require('./failures');
const files = require('./files');
const {PLAYERS, addressOf} = require('./senders');

const OF_ACCOUNT = 2;  // large requests
const OF_ALL = 160 << 20, OF_ADDRESS = Math.min(Math.max(PLAYERS, 8) * (16 << 20), OF_ALL * 3 / 4);  // bytes, which take five times as many in memory
const LARGE = 1 << 20;  // bytes. Smaller requests never wait because of large ones, or because of other addresses
const COPIES = 3;  // so often an answer is in memory while it is made
const MOST_WAITING = 5 * PLAYERS;  // requests of one address, counted separately for large and small ones

const running = new Set();
let waiting = [];
const bytesOf = all => [...all].reduce((sum, one) => sum + one.bytes, 0);

const alike = (all, address, bytes) => [...all].filter(one => one.address === address && one.bytes >= LARGE === bytes >= LARGE);

function fits({account, address, bytes}) {
  if (bytesOf(alike(running, address, bytes)) + bytes > OF_ADDRESS) return false;
  if (bytes < LARGE) return true;
  const ofAccount = account ? [...running].filter(one => one.account === account && one.bytes >= LARGE).length : 0;
  return ofAccount < OF_ACCOUNT && bytesOf(running) + bytes <= OF_ALL;
}

function begin() {
  const still = [];
  for (const one of waiting) {
    if (!fits(one)) {
      still.push(one);
      continue;
    }
    running.add(one);
    one.resolve(true);
  }
  waiting = still;
}

// Resolves to true when the request may be read. Returns false if too many are waiting. `sender`: {account, address}.
function turnToRead(sender, size, response) {
  const bytes = Math.min(size + COPIES * answers.expected(response.req), OF_ADDRESS);
  if (response.closed || alike(waiting, sender.address, bytes).length >= MOST_WAITING) return false;
  return new Promise(resolve => {
    const one = {...sender, bytes, response, resolve};
    for (const end of [answers.MADE, 'close']) response.on(end, () => {
      running.delete(one);
      waiting = waiting.filter(other => other !== one);
      begin();
    });
    waiting.push(one);
    begin();
  });
}

// A file's content in the protocol's form, to be sent as part of an answer. Waits until there is enough memory for it.
async function contentOf(file, {user}) {
  const response = failures.response(), taken = bytesOf([...running].filter(one => one.response === response));
  const bytes = COPIES * await files.sizeOf(file.name()) - taken;
  if (bytes > 0 && !await turnToRead({account: user.id, address: addressOf(response.req)}, bytes, response)) throw new Parse.Error(Parse.Error.REQUEST_LIMIT_EXCEEDED, 'That was too much at once.');
  return {__type: 'Bytes', base64: (await files.adapter.getFileData(file.name())).toString('base64')};
}

module.exports = {turnToRead, contentOf};
