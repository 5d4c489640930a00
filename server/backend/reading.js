// Bodies take several times their size in memory while they are read and answered. So only so much is read at a time: of one account,
// of one address, and of all. What is more waits for its turn, which ends with the response.
const answers = require('./answers');
const failures = require('./failures');
const files = require('./files');
const {PLAYERS, addressOf} = require('./senders');

const OF_ACCOUNT = 2;  // large ones
const OF_ALL = 160 << 20, OF_ADDRESS = Math.min(Math.max(PLAYERS, 8) * (16 << 20), OF_ALL * 3 / 4);  // bytes, which take five times as many in memory
const LARGE = 1 << 20;  // bytes. Smaller requests never wait for large ones, nor for those of others
const COPIES = 3;  // in memory of an answer, while it is made
const MOST_WAITING = 5 * PLAYERS;  // requests of an address, for large ones and for others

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

// Resolves when it may be read, or gives false when too many wait. `sender`: {account, address}.
function turnToRead(sender, size, response) {
  const bytes = Math.min(size + COPIES * answers.expected(response.req), OF_ADDRESS);
  if (response.closed || alike(waiting, sender.address, bytes).length >= MOST_WAITING) return false;
  return new Promise(resolve => {
    const one = {...sender, bytes, response, resolve};
    response.on('close', () => {
      running.delete(one);
      waiting = waiting.filter(other => other !== one);
      begin();
    });
    waiting.push(one);
    begin();
  });
}

// A file as the protocol puts it into an answer.
async function contentOf(file, {user}) {
  const response = failures.response(), taken = bytesOf([...running].filter(one => one.response === response));
  const bytes = COPIES * await files.sizeOf(file.name()) - taken;
  if (bytes > 0 && !await turnToRead({account: user.id, address: addressOf(response.req)}, bytes, response)) throw new Parse.Error(Parse.Error.REQUEST_LIMIT_EXCEEDED, 'That was too much at once.');
  return {__type: 'Bytes', base64: (await files.adapter.getFileData(file.name())).toString('base64')};
}

module.exports = {turnToRead, contentOf};
