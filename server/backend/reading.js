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

// Whether the account and the address have room for it.
function isWithinOwn({account, address, bytes}) {
  if (bytesOf(alike(running, address, bytes)) + bytes > OF_ADDRESS) return false;
  return bytes < LARGE || !account || [...running].filter(one => one.account === account && one.bytes >= LARGE).length < OF_ACCOUNT;
}

// Addresses take turns with large requests. The next one begins as soon as there is room for it, and no smaller one slips in
// before it, or it might wait for ever.
const turns = new Map();  // by address: the number of its last turn
let turn = 0;

function findNext() {
  const ready = waiting.filter(isWithinOwn), small = ready.find(one => one.bytes < LARGE);
  if (small || !ready.length) return small;
  const next = ready.reduce((first, one) => (turns.get(one.address) ?? 0) < (turns.get(first.address) ?? 0) ? one : first);
  return bytesOf(running) + next.bytes <= OF_ALL ? next : undefined;
}

function begin() {
  for (let next; (next = findNext());) {
    waiting = waiting.filter(one => one !== next);
    running.add(next);
    if (next.bytes >= LARGE) turns.set(next.address, ++turn);
    next.resolve(true);
  }
  for (const address of turns.keys()) if (!waiting.some(one => one.address === address)) turns.delete(address);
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
