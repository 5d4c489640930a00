// Uploads, in the folder "files" of the backend's own. Each name begins with random characters, so no file is ever
// overwritten. Some grow, and records that name such a file say how much of it counts: see cloud/grown_states.js.
const {randomBytes} = require('node:crypto');
const {statfsSync} = require('node:fs');
const fs = require('node:fs/promises');
const path = require('node:path');
const {ours} = require('./address');
const ledger = require('./ledger');
const roomOn = require('../room');

const FOLDER = 'files';
// Free bytes that uploads must leave on the disk for careers and the database. PostgreSQL ends when the disk is full.
const LEAST_RESERVE = 256 << 20, MOST_RESERVE = 2 * 2 ** 30, PART_RESERVED = 1 / 20;
const FOR_DATABASE = 96 << 20;  // free bytes that careers must leave, so that players can still log in

const placeOf = name => path.join(FOLDER, encodeURIComponent(name));

const room = () => roomOn('.');
function forUploads() {
  const disk = statfsSync('.');
  return Math.min(Math.max(disk.blocks * disk.bsize * PART_RESERVED, LEAST_RESERVE), MOST_RESERVE);
}
// Records and changes to worlds go on a little longer than uploads, but leave careers half of their room.
const forRecords = () => Math.max(forUploads() / 2, FOR_DATABASE);
const forCareers = () => FOR_DATABASE;
async function diskSize() {
  const disk = await fs.statfs('.');
  return disk.blocks * disk.bsize;
}

// A record may replace an older file by this one, so it has to survive a power failure before anybody is told that it is
// stored. For that, both the file and the folder, which holds its name, must be written to the disk.
async function flushFolder() {
  const folder = await fs.open(FOLDER);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}

const full = () => { throw new Parse.Error(Parse.Error.FILE_SAVE_ERROR, 'The server is full.'); };

// What is stored: the share of the disk that it counts towards, and how many free bytes it leaves. Whoever stores levels and
// careers has asked for their shares before.
const KINDS = {
  upload: {share: 'others', leaves: forUploads}, change: {share: 'others', leaves: forRecords},
  level: {share: 'levels', leaves: forUploads}, career: {share: 'careers', leaves: forCareers},
};

async function write(name, bytes, kind = 'upload') {
  const {share, leaves} = KINDS[kind];
  if (room() < leaves() + bytes.length) full();
  if (share === 'others') await ledger.need(share, ledger.spaceOf(bytes.length));
  await fs.mkdir(FOLDER, {recursive: true});
  try {
    await ledger.note(name, share, bytes.length);
    await fs.writeFile(placeOf(name), bytes, {flush: true});
    await flushFolder();
  } catch (error) {
    await remove(name);
    throw error;
  }
}

async function remove(name) {
  await fs.rm(placeOf(name), {force: true});
  await ledger.forget(name);
}

// Some older records hold a whole address instead of the file's name.
const addressOf = name => `${ours()}/parse/files/${Parse.applicationId}/${encodeURIComponent(name.includes('/') ? nameIn(name) : name)}`;

const named = name => Parse.File.fromJSON({__type: 'File', name, url: addressOf(name)});

// Stores a file, and returns it in the form that records can hold.
async function save(name, bytes, kind) {
  const full = `${randomBytes(16).toString('hex')}_${name}`;
  await write(full, bytes, kind);
  return named(full);
}

// Writes behind the first `from` bytes of a file. False: it hasn't got so many.
async function append(file, from, bytes) {
  const {share, leaves} = KINDS.change;
  if (room() < leaves() + bytes.length) full();
  await ledger.need(share, bytes.length);
  const open = await fs.open(pathOf(file), 'r+').catch(() => undefined);
  if (!open) return false;
  try {
    if ((await open.stat()).size < from) return false;
    await ledger.note(file.name(), share, from + bytes.length);
    await open.write(bytes, 0, bytes.length, from);
    await open.datasync();
    return true;
  } finally {
    await open.close();
  }
}

// A file that the game has uploaded and now names in a parameter; undefined if there is none. Only the name is used: a
// player could otherwise store an address on another server, and all others would load it.
async function given(value) {
  const name = value instanceof Parse.File ? value.name() : undefined;
  const isThere = typeof name === 'string' && !adapter.validateFilename(name) && await fs.access(placeOf(name)).then(() => true, () => false);
  return isThere ? named(name) : undefined;
}
function nameIn(url) {
  try {
    return decodeURIComponent(url.slice(url.lastIndexOf('/') + 1));
  } catch {
    return '';
  }
}
const byAddress = url => given(Parse.File.fromJSON({__type: 'File', name: nameIn(url), url}));

// The file's path, for our own programs.
const pathOf = file => path.resolve(placeOf(file.name()));

const sizeOf = async name => (await fs.stat(placeOf(name))).size;

// Sends the file straight from the disk, as fast as the client reads. If it were read into memory first, a few slow clients
// could fill that.
function send(response, name) {
  const isName = !adapter.validateFilename(name), missing = () => response.status(404).type('text/plain').send('File not found.');
  if (!isName) return missing();
  response.set('X-Content-Type-Options', 'nosniff');
  response.sendFile(encodeURIComponent(name), {root: path.resolve(FOLDER)}, error => error && !response.headersSent && missing());
}

async function olderThan(age) {
  const names = await fs.readdir(FOLDER).catch(() => []), old = [];
  for (const name of names) {
    const file = await fs.stat(path.join(FOLDER, name)).catch(() => undefined);
    if (file && Date.now() - file.mtimeMs > age) old.push(nameIn(name));
  }
  return old;
}

// The functions that the protocol's server calls.
const adapter = {
  createFile: (name, bytes) => write(name, bytes),
  deleteFile: remove,
  getFileData: name => fs.readFile(placeOf(name)),
  getFileLocation: (config, name) => addressOf(name),
  // Checks the name as it is stored, with the random characters that the server puts before it.
  validateFilename: name => /^\w[\w@. ~-]*$/.test(name) && encodeURIComponent(name).length <= 200 ? null
    : new Parse.Error(Parse.Error.INVALID_FILE_NAME, 'That is no name for a file.'),
};

module.exports = {adapter, forUploads, forRecords, forCareers, room, diskSize, named, save, append, given, nameIn, byAddress, pathOf, sizeOf, send, olderThan};
