// How much may be sent to the service, before anybody reads it. Every tester's game has the key, so one of them may be a stranger's.
const fs = require('node:fs');
const {blockOf} = require('../proxy');

const MB = 1 << 20;
const LARGEST_FILE = 64 * MB, MOST_FILES = 100, LARGEST_TEXT = 8 * MB;
const LARGEST_REQUEST = 256 * MB;    // with all its files
const LARGEST_UNPACKED = 256 * MB;   // of one request, all files together
const LEAST_ROOM = 512 * MB;         // of the disk
const DAY = 24 * 3600 * 1000;

const tooMuch = (status, error) => Object.assign(new Error(error), {status});

// What is free for more, in the disk that holds the folder.
function roomIn(folder) {
  const {bavail, bsize} = fs.statfsSync(folder);
  return bavail * bsize - LEAST_ROOM;
}
function needRoom(folder, bytes = 0) {
  if (roomIn(folder) < bytes) throw tooMuch(507, 'The disk is full.');
}

// What each address has sent today, so that none shuts out the others: {bytes, words, talks, reports, until}.
const taken = new Map();
function takenBy(address) {
  const block = blockOf(address), now = Date.now();
  for (const [old, {until}] of taken) if (until <= now) taken.delete(old);
  if (!taken.has(block)) taken.set(block, {bytes: 0, words: 0, talks: 0, reports: 0, until: now + DAY});
  return taken.get(block);
}

// It may take a third of the room that is left.
const LEAST_COUNTED = 4096;  // bytes: a line takes a block of the disk, too
function takeShare(folder, address, bytes) {
  const own = takenBy(address), counted = Math.max(bytes, LEAST_COUNTED);
  if (own.bytes + counted > roomIn(folder) / 3) throw tooMuch(507, 'The disk has no room for more from you today.');
  own.bytes += counted;
}

// Every list shows all talks, and every report is looked for among all others. Most of what is written in talks lies in memory.
const MOST = {talks: 300, reports: 2000, words: 8 * MB}, LEAST_WORDS = 512;  // the latter two in bytes: a vote is kept, too
function count(kind, address, more = 1) {
  const own = takenBy(address);
  if (own[kind] + more > MOST[kind]) throw tooMuch(429, 'That is enough for today.');
  own[kind] += more;
}
const beginTalk = address => count('talks', address);
const beginReport = address => count('reports', address);
const takeWords = (address, bytes) => count('words', address, Math.max(bytes, LEAST_WORDS));

// A machine names itself with each request, and the service remembers who has voted.
const LONGEST_DEVICE = 100;
const needShortName = (request, response, next) => next(request.get('X-Device-Id')?.length > LONGEST_DEVICE ? tooMuch(400, 'That is no name of a machine.') : undefined);

// Before a request is read, which takes memory. A packed one would count for a thousandth of what is kept of it.
function wholeRequest(request, response, next) {
  if (request.get('Content-Encoding')) return next(tooMuch(415, 'Send it as it is.'));
  const bytes = Number(request.get('Content-Length'));
  if (!(bytes >= 0)) return next(tooMuch(411, 'Say how long it is.'));
  next(bytes > LARGEST_REQUEST ? tooMuch(413, 'That is too large.') : undefined);
}

// Forms lie in memory until they are whole, and some never are. So each address may send two at a time, and all together so much;
// others wait. A turn ends with the response.
const FORMS_AT_ONCE = 2, MOST_WAITING = 50, MOST_IN_MEMORY = 1 << 30;  // bytes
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

module.exports = {LARGEST_FILE, MOST_FILES, LARGEST_TEXT, LARGEST_UNPACKED, LONGEST_DEVICE, needRoom, takeShare, beginTalk, beginReport, takeWords, needShortName, wholeRequest, formTurn};
