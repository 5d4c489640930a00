// Limits what can be sent to the service, before it is read. Every tester's game contains the key, so strangers may have it,
// too.
const {blockOf} = require('../proxy');
const roomOn = require('../room');
const wholeBody = require('../whole_body');

const MB = 1 << 20;
const LARGEST_FILE = 64 * MB, MOST_FILES = 100, LARGEST_TEXT = 8 * MB;
const LARGEST_REQUEST = 256 * MB;    // bytes of a request with all its files
const LARGEST_UNPACKED = 256 * MB;   // bytes of all files of a request after unpacking
const LEAST_ROOM = 512 * MB;         // free bytes that must remain on the disk
const DAY = 24 * 3600 * 1000;

const tooMuch = (status, error) => Object.assign(new Error(error), {status});

// The free bytes on the folder's disk that may be used.
const roomIn = folder => roomOn(folder) - LEAST_ROOM;
function needRoom(folder, bytes = 0) {
  if (roomIn(folder) < bytes) throw tooMuch(507, 'The disk is full.');
}

// What each address has sent today, so that no address can use up everything: {bytes, words, talks, reports, until}.
const taken = new Map();
function takenBy(address) {
  const block = blockOf(address), now = Date.now();
  for (const [old, {until}] of taken) if (until <= now) taken.delete(old);
  if (!taken.has(block)) taken.set(block, {bytes: 0, words: 0, talks: 0, reports: 0, until: now + DAY});
  return taken.get(block);
}

// Counts bytes on the disk for an address. It may use a third of the free room in a day.
const LEAST_COUNTED = 4096;  // bytes: even a short line takes a whole block of the disk
function takeShare(folder, address, bytes) {
  const own = takenBy(address), counted = Math.max(bytes, LEAST_COUNTED);
  if (own.bytes + counted > roomIn(folder) / 3) throw tooMuch(507, 'The disk has no room for more from you today.');
  own.bytes += counted;
}

// Limits for each address and day, since all talks are shown in every list, and each report is compared with all others.
// `words` and LEAST_WORDS are in bytes. Even a vote counts, since it is stored.
const MOST = {talks: 300, reports: 2000, words: 8 * MB}, LEAST_WORDS = 512;
function count(kind, address, more = 1) {
  const own = takenBy(address);
  if (own[kind] + more > MOST[kind]) throw tooMuch(429, 'That is enough for today.');
  own[kind] += more;
}
const beginTalk = address => count('talks', address);
const beginReport = address => count('reports', address);
const takeWords = (address, bytes) => count('words', address, Math.max(bytes, LEAST_WORDS));

// Each request names the machine that sends it. These names are stored with votes, so they can't be long.
const LONGEST_DEVICE = 100;
const needShortName = (request, response, next) => next(request.get('X-Device-Id')?.length > LONGEST_DEVICE ? tooMuch(400, 'That is no name of a machine.') : undefined);

// Checks a request's size before it is read, since reading takes memory. Compressed requests are refused, since they can
// become a thousand times larger.
function wholeRequest(request, response, next) {
  if (request.get('Content-Encoding')) return next(tooMuch(415, 'Send it as it is.'));
  const bytes = Number(request.get('Content-Length'));
  if (!(bytes >= 0)) return next(tooMuch(411, 'Say how long it is.'));
  next(bytes > LARGEST_REQUEST ? tooMuch(413, 'That is too large.') : undefined);
}

// Forms with files are taken in on the disk, and read into memory when they are complete: some never are.
const wholeForm = folder => (request, response, next) => wholeBody.take(request, response, blockOf(request.ip), folder, () => roomIn(folder) > 0).then(whole => {
  request.whole = whole;
  if (whole) next();
}).catch(next);

// Each address can have two of them read at a time, and there is a limit for all together. Others wait for their turn, which lasts
// until the response has been sent.
const FORMS_AT_ONCE = 2, MOST_WAITING = 50, MOST_IN_MEMORY = 1 << 30;  // the last one: bytes
const running = new Set();
let waiting = [];

function beginForms() {
  const still = [];
  for (const form of waiting) {
    const own = [...running].filter(one => one.address === form.address).length, bytes = [...running].reduce((sum, one) => sum + one.bytes, form.bytes);
    if (own >= FORMS_AT_ONCE || bytes > MOST_IN_MEMORY) still.push(form);
    else running.add(form), form.next();
  }
  waiting = still;
}

function formTurn(request, response, next) {
  const form = {address: blockOf(request.ip), bytes: Number(request.get('Content-Length')), next};
  if (waiting.filter(one => one.address === form.address).length >= MOST_WAITING) return next(tooMuch(429, 'That was too much at once.'));
  response.on('close', () => {
    running.delete(form);
    waiting = waiting.filter(one => one !== form);
    beginForms();
  });
  waiting.push(form);
  beginForms();
}

module.exports = {LARGEST_FILE, MOST_FILES, LARGEST_TEXT, LARGEST_UNPACKED, LONGEST_DEVICE, needRoom, takeShare, beginTalk, beginReport, takeWords, needShortName, wholeRequest, wholeForm, formTurn};
