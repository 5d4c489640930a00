// The conversations between players and the team: help, reported bugs, wishes. Each is a file with one line for each event.
// The service and ./answer only ever append lines, so they can't overwrite each other's changes. The present state results
// from reading all lines.
const {createHash, randomBytes} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const {clock, plain} = require('./names');
const cut = require('../cut');

// Characters of a text, of a title or name, and of a line.
const LONGEST = 8000, LONGEST_TITLE = 200, LONGEST_LINE = 128 << 10;
// Bytes of one file, and of all files. The parts that lists show are kept in memory, which this limits, too.
const MOST_IN_A_TALK = 2 << 20, MOST_IN_ALL = 256 << 20;

const MOST_PICTURES = 10, LONGEST_NAME = 40;  // pictures of a message; characters of a picture's name
const PICTURES = [  // allowed pictures and videos. A file is recognised by the bytes `holds` at the position `at`
  {ending: 'png', type: 'image/png', at: 0, holds: Buffer.from([0x89, 0x50, 0x4e, 0x47])}, {ending: 'jpg', type: 'image/jpeg', at: 0, holds: Buffer.from([0xff, 0xd8, 0xff])},
  {ending: 'mp4', type: 'video/mp4', at: 4, holds: Buffer.from('ftyp')},
];
const typeOf = name => PICTURES.find(({ending}) => name.endsWith(ending)).type;

const WANTED = ['file', 'playerprefs', 'deviceinfo', 'look', 'script'];  // what the team can ask a player for

const STATES = {  // for each state: what players read, and the name by which games choose its colour
  open: ['Open', 'open'],
  started: ['Being worked on', 'started'],
  mended: ['Mended', 'completed'],
  declined: ['Stays as it is', 'canceled'],
};

const LOOKS_EVERY = 1000;  // ms between two looks for lines that ./answer has written

class Talks {
  #heads = new Map();     // by id: {talk, read}, where `read` is the number of bytes that were read from the file
  #looked = -Infinity;

  constructor(folder) {
    this.folder = folder;
    this.sent = path.join(folder, 'sent');
    fs.mkdirSync(folder, {recursive: true});
  }

  static chatOf(device) {
    return `chat-${createHash('sha256').update(device).digest('hex').slice(0, 12)}`;
  }

  // Starts a talk. `by` is the id of a player's machine, or "team".
  begin(kind, {id = `${kind}-${randomBytes(6).toString('hex')}`, title, body = '', by, name = '', pictures, tags = []}) {
    this.add(id, {begins: kind, title: short(title), body: text(body), by: short(by), name: short(name), ...this.shown(pictures), tags});
    return this.read(id);
  }

  say(id, by, said, {name = '', asks = false, pictures, context, email} = {}) {
    const words = text(said).trim(), shown = this.shown(pictures);
    if (!words && !shown.pictures) throw Object.assign(new Error('There is no text.'), {status: 400});
    const line = {says: words, id: randomBytes(6).toString('hex'), by, name: short(name), ...asks && {asks}, ...isContext(context) && {context}, ...email && {email}, ...shown};
    return {...line, at: this.add(id, line)};
  }

  // Asks a player in their chat for something from their machine. It is only sent if they agree.
  want(device, name, kind, what) {
    const id = Talks.chatOf(device);
    if (!WANTED.includes(kind)) throw Object.assign(new Error(`Only these can be asked for: ${WANTED.join(', ')}`), {status: 400});
    if (!this.has(id)) this.begin('chat', {id, title: `Help for ${name || 'a player'}`, by: device, name});
    this.add(id, {says: text(what), id: randomBytes(6).toString('hex'), by: 'team', name: '', wants: kind});
    return id;
  }

  // Stores what a player has sent, in a folder for their talk. Returns the path below `sent`.
  keepSent(talk, name, bytes) {
    const folder = plain(`${talk.title} ${talk.id}`, 100);
    fs.mkdirSync(path.join(this.sent, folder), {recursive: true});
    const isNew = name => !fs.existsSync(path.join(this.sent, folder, name));
    const begins = clock(Date.now()), ends = plain(name, 70) || 'file';
    let file = `${begins} ${ends}`;
    for (let copy = 2; !isNew(file); copy++) file = `${begins} ${copy} ${ends}`;
    fs.writeFileSync(path.join(this.sent, folder, file), bytes);
    return path.join(folder, file);
  }

  add(id, line) {
    const file = this.file(id), at = new Date().toISOString(), size = fs.existsSync(file) ? fs.statSync(file).size : 0;
    if (size > MOST_IN_A_TALK) throw Object.assign(new Error('This talk is full.'), {status: 413});
    const json = JSON.stringify({at, ...line}), head = this.#headOf(id);
    if (json.length > LONGEST_LINE) throw Object.assign(new Error('That is too long.'), {status: 413});
    fs.appendFileSync(file, json + '\n');
    if (head.read === size) note(head.talk, {at, ...line}), head.read += Buffer.byteLength(json) + 1;
    return at;
  }

  // Throws if there is no room for more messages.
  needRoom() {
    const bytes = [...this.#heads.values()].reduce((sum, {read}) => sum + read, 0);
    if (bytes > MOST_IN_ALL) throw Object.assign(new Error('There is no room for more talks.'), {status: 507});
  }

  read(id) {
    const file = this.file(id);
    return fs.existsSync(file) ? whole(fold(empty(id), fs.readFileSync(file, 'utf8'))) : null;
  }

  has(id) {
    return fs.readdirSync(this.folder).includes(`${id}.talk`);
  }

  ids() {
    return fs.readdirSync(this.folder).filter(name => name.endsWith('.talk')).map(name => name.slice(0, -5));
  }

  all() {
    return this.ids().map(id => this.read(id)).filter(Boolean);
  }

  // The talks without their messages, for lists. Messages are the largest part of the files, so only the other lines are
  // kept in memory.
  heads(kind) {
    if (Date.now() - this.#looked > LOOKS_EVERY) {
      const ids = new Set(this.ids());
      for (const id of ids) this.#catchUp(id);
      for (const id of this.#heads.keys()) if (!ids.has(id)) this.#heads.delete(id);  // the operator has deleted the file
      this.#looked = Date.now();
    }
    return [...this.#heads.values()].map(one => whole(one.talk)).filter(talk => talk?.kind === kind);
  }

  #headOf(id) {
    if (!this.#heads.has(id)) this.#heads.set(id, {talk: {...empty(id), said: null}, read: 0});
    return this.#heads.get(id);
  }

  #catchUp(id) {
    const {size} = fs.statSync(this.file(id));
    if (size === this.#headOf(id).read) return;
    // The operator has changed the file, so it is read again from the start.
    if (size < this.#headOf(id).read) this.#heads.delete(id);
    const head = this.#headOf(id), news = Buffer.alloc(size - head.read), file = fs.openSync(this.file(id));
    try {
      fs.readSync(file, news, 0, news.length, head.read);
      const end = news.lastIndexOf('\n') + 1;  // the last line may not be complete yet
      fold(head.talk, news.toString('utf8', 0, end));
      head.read += end;
    } finally {
      fs.closeSync(file);
    }
  }

  // ---- Pictures. They have random names that nobody can guess

  // `same`: a file on the disk with the same bytes. It is linked, so that it takes no additional room.
  keepPicture(bytes, same) {
    const kind = PICTURES.find(({at, holds}) => bytes?.subarray(at, at + holds.length).equals(holds));
    if (!kind) throw Object.assign(new Error('This is no picture.'), {status: 415});
    const name = `${randomBytes(12).toString('hex')}.${kind.ending}`;
    fs.mkdirSync(path.join(this.folder, 'pictures'), {recursive: true});
    if (same) fs.linkSync(same, this.picture(name));
    else fs.writeFileSync(this.picture(name), bytes);
    return name;
  }

  picture(name) {
    if (!/^[0-9a-f]{24}\.(png|jpg|mp4)$/.test(name)) throw Object.assign(new Error('There is no such picture.'), {status: 404});
    return path.join(this.folder, 'pictures', name);
  }

  shown(names) {
    const pictures = (Array.isArray(names) ? names : []).slice(0, MOST_PICTURES).map(name => cut(String(name), LONGEST_NAME)).filter(name => fs.existsSync(this.picture(name)));
    return pictures.length ? {pictures} : {};
  }

  file(id) {
    if (!/^(chat|bug|wish)-[0-9a-f]{12}$/.test(id)) throw Object.assign(new Error('There is no such talk.'), {status: 404});
    return path.join(this.folder, `${id}.talk`);
  }
}

const text = (value, most = LONGEST) => cut(typeof value === 'string' ? value : '', most);
const short = value => text(value, LONGEST_TITLE);
// Checks the data about where in the game the player was. If it is invalid, the message is stored without it.
const isContext = value => typeof value === 'object' && value !== null && JSON.stringify(value).length < LONGEST_LINE / 2;

// An empty talk. If `said` is removed, only the messages' number is counted.
const empty = id => ({id, said: [], comments: 0, votes: new Set(), affected: new Set(), emails: new Map(), state: 'open', seen: {}, changed: '', moved: ''});
const whole = talk => talk.kind ? talk : null;

function fold(talk, lines) {
  for (const each of lines.split('\n')) {
    if (each.length > LONGEST_LINE) continue;  // such lines come from older versions, and would take seconds to read
    try { note(talk, JSON.parse(each)); } catch {}  // the last line may be incomplete after a power failure
  }
  return talk;
}

function note(talk, line) {
  if (line.begins) Object.assign(talk, {kind: line.begins, title: line.title, body: line.body, by: line.by, name: line.name, at: line.at, pictures: line.pictures ?? [], tags: line.tags ?? []});
  if (line.says !== undefined) talk.comments++, talk.said?.push({pictures: [], ...line});
  if (line.says !== undefined && line.email) talk.emails.set(`${line.by} talks`, line.email);
  if (line.vote) {
    talk.votes[line.on ? 'add' : 'delete'](line.vote);
    if (!line.on) talk.emails.delete(line.vote);
    else if (line.email) talk.emails.set(line.vote, line.email);
  }
  if (line.affects) talk.affected.add(line.affects);
  if (line.state) talk.state = line.state, talk.moved = line.at;
  if (line.solves) Object.assign(talk.said?.find(said => said.id === line.solves) ?? {}, {agreed: line.agreed, sent: line.sent ?? [], trouble: line.trouble});
  if (line.sees) talk.seen[line.sees] = line.at;
  // The last change that the player hasn't made, for the mark "unread".
  if (line.state || line.by === 'team') talk.changed = line.at;
}

const isNewFor = (talk, device) => talk.changed > (talk.seen[device] ?? '');
const waitsForTeam = talk => {
  const last = talk.said.at(-1);
  return last ? last.by !== 'team' || last.agreed === false || last.sent?.length > 0 : talk.kind !== 'chat' && !talk.seen.team;
};

module.exports = {Talks, STATES, WANTED, typeOf, isNewFor, waitsForTeam};
