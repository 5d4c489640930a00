// Takes in a request's body on the disk, before anything else is done for it. So a body that was announced, but comes slowly or not
// at all, holds no memory, and no other request waits for it.
const {randomBytes} = require('node:crypto');
const fs = require('node:fs/promises');
const path = require('node:path');
const {Readable} = require('node:stream');
const {Pieces} = require('./pieces');
const {PLAYERS} = require('./proxy');

const MOST_OF_ADDRESS = PLAYERS * (64 << 20);  // bytes that come at the same time
// Who sends less than this in half a minute only holds a place on the disk. A poor line that is silent for 20 s sends more.
const HALF_A_MINUTE = 30_000, LEAST = 16 << 10;  // ms, bytes
const AT_ONCE = 256 << 10;  // bytes that are written together, since each time may have to wait for others who write
const coming = new Map();  // by address: the bytes that have come, of bodies that aren't complete yet

function count(address, bytes) {
  const all = (coming.get(address) ?? 0) + bytes;
  if (all > 0) coming.set(address, all);
  else coming.delete(address);
  return all;
}

// Writes the request's body into the file. Throws if the client has gone or sends too much.
async function write(request, file, address, hasRoom) {
  const pieces = new Pieces();
  let bytes = 0, before = 0;
  const watch = setInterval(() => {
    if (!request.complete && bytes - before < LEAST) request.destroy();
    before = bytes;
  }, HALF_A_MINUTE);
  try {
    for await (const part of request.iterator({destroyOnReturn: false})) {
      bytes += part.length;
      const all = count(address, part.length);
      if (all > MOST_OF_ADDRESS) throw Object.assign(new Error('That was too much at once.'), {status: 429});
      if (!hasRoom(all)) throw Object.assign(new Error('The server is full.'), {status: 503});
      pieces.add(part);
      if (pieces.length >= AT_ONCE) await file.appendFile(pieces.take());
    }
    await file.appendFile(pieces.take());
  } finally {
    clearInterval(watch);
    count(address, -bytes);
  }
}

// Resolves to a stream of the body, with the request's headers, for body parsers. It ends with the response. Undefined: the client
// has gone. Throws if the address sends too much at once, or if `hasRoom(bytes)`, which is asked again and again, says that the disk
// has no room for what is coming from there.
async function take(request, response, address, folder, hasRoom) {
  const place = path.join(folder, `coming_${randomBytes(16).toString('hex')}`), file = await fs.open(place, 'wx+', 0o600);
  let whole;
  try {
    await fs.rm(place);  // so nothing is left over, even if this process is killed
    await write(request, file, address, hasRoom);
    if (response.closed) return undefined;
    const {method, url, headers} = request;
    whole = Object.assign(file.createReadStream({start: 0}), {method, url, headers});
    response.on('close', () => whole.destroy());
    return whole;
  } catch (error) {
    if (error.status) throw error;
    return undefined;
  } finally {
    if (!whole) await file.close();  // Node ends the process if it finds a file that nobody has closed
  }
}

// The same for a small body, which stays in memory. Of one that is longer than `most`, only so much is taken that a parser notices.
async function takeSmall(request, most) {
  const pieces = new Pieces(), {method, url, headers} = request;
  try {
    for await (const part of request.iterator({destroyOnReturn: false})) {
      pieces.add(part);
      if (pieces.length > most) break;
    }
  } catch {
    return undefined;
  }
  return Object.assign(Readable.from(pieces.take()), {method, url, headers});
}

// Has a body parser read what has come whole, and gives the request what it has found.
const parse = parser => (whole, request, response, next) => parser(whole, response, error => {
  const {body, files} = whole;
  whole.destroy();
  Object.assign(request, {body, _body: true, ...files && {files}});  // _body: other parsers leave the request alone
  next(error);
});

module.exports = {take, takeSmall, parse};
