// An evening among players, which notes what each of them does and gets. What is false, 0 or empty isn't noted. An id is noted as the
// name of what it stands for, a file as its text, and a time as that since the evening began.
const {classes} = require('../../../server/backend/schema');

const MINUTE = 60 * 1000, HOUR = 60 * MINUTE, DAY = 24 * HOUR;
const BEGIN = Date.UTC(2030, 2, 4, 12);  // a Monday
const UNTOLD = ['createdAt', 'estimatedSeconds', 'ageMs', 'sessionToken', 'ACL', '__type', 'className'];
const SECRET = /^(inviteCode|code|shareUrl|turnId|jobId|ticket|floorIsLavaGroupId)$/;
const NAMES = ['Name', 'name', 'displayName', 'username', 'Username', 'truckName', 'body', 'message'];
// By one of these, two lists are compared.
const LABELS = [...NAMES, 'user', 'User', 'ownerName', 'label', 'sessionKey', 'revisionText', 'plotId', 'ownId', 'levelId', 'rotationStart'];
const ID = /(?<![A-Za-z0-9])[A-Za-z0-9]{10}(?![A-Za-z0-9])/g, UNNAMED = '…';

// ---- Noted values: texts, numbers, arrays, tables, and maps, which are lists whose entries have labels

const isTable = value => typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Map);
const isEmpty = value => !value || value.length === 0 || value.size === 0 || (isTable(value) && !Object.keys(value).length);

function told(value) {
  if (value === undefined) return 'nothing';
  if (value instanceof Map) return `[${[...value].map(([label, one]) => `${label} ${told(one)}`).join(', ')}]`;
  if (Array.isArray(value)) return `[${value.map(told).join(', ')}]`;
  return isTable(value) ? `{${Object.entries(value).map(([key, one]) => `${key}: ${told(one)}`).join(', ')}}` : String(value);
}

// Where two answers differ, a line for each place.
function* changes(before, now, place = '') {
  if (told(before) === told(now)) return;
  const areLists = [before, now].every(one => one instanceof Map);
  if (!areLists && ![before, now].every(isTable)) return yield `${place}: ${told(now)}`;
  const [old, fresh] = [before, now].map(one => one instanceof Map ? one : new Map(Object.entries(one)));
  if (areLists && [...old.keys()].join() !== [...fresh.keys()].join()) yield `${place}: [${[...fresh.keys()].join(', ')}]`;
  for (const [key, one] of fresh) yield* changes(old.get(key), one, `${place} ${key}`);
  if (!areLists) for (const key of old.keys()) if (!fresh.has(key)) yield `${place} ${key}: nothing`;
}

class Evening {
  lines = [];
  names = new Map();  // by id
  texts = new Map();  // of files, by address
  watched = [];
  strangers = [];
  time = BEGIN;

  // `street`: players come from addresses in it, so that no limit of another evening counts for them.
  constructor(backend, street) { Object.assign(this, {backend, street}); }

  async begin() {
    await this.backend.setClock(this.time, {stands: true});
    this.backend.sql(['_Shared', '_Session', ...Object.keys(classes)].map(name => `DELETE FROM "${name}"`).join(';'));
  }
  async later(time) {
    this.time += time;
    this.lines.push('', `${this.when(this.time)}:`);
    await this.look();
  }

  // ---- Players

  // Players are functions: await anna('GetLevel_v3', {level}). With `only`, strangers try the same before.
  player(called, session, more) {
    const player = (name, parameters) => this.act(player, name, parameters);
    return Object.assign(player, {
      called, session, ...more,
      only: (name, parameters) => this.act(player, name, parameters, this.strangers),
      watches: (name, parameters) => this.watched.push({player, call: [name, parameters]}),
      upload: async text => {
        const {name, url} = await this.backend.send('POST', 'files/upload.txt', text, session, player.from);
        return {__type: 'File', name, url};
      },
    });
  }
  async join(username, isAdmin = false) {
    const from = {'X-Forwarded-For': `10.0.${this.street}.${username.charCodeAt(0)}`};
    const {objectId: id, sessionToken} = await this.backend.send('POST', 'users', {username, password: 'hunter2', email: `${username}@example.org`}, undefined, from);
    this.names.set(id, username);
    if (isAdmin) this.backend.sql(`UPDATE "_User" SET "isAdmin" = true WHERE "objectId" = '${id}'`);
    return this.player(username, sessionToken, {id, from});
  }

  // `name`: a function of the backend, or the address of a record, such as "users/me".
  ask({session, from}, name, parameters) {
    return name.includes('/') ? this.backend.send(parameters ? 'POST' : 'GET', name, parameters, session, from) : this.backend.send('POST', `functions/${name}`, parameters ?? {}, session, from);
  }
  async act(player, name, parameters, strangers = []) {
    this.time += 1000;
    this.texts.clear();  // files may be deleted
    await this.backend.setClock(this.time, {stands: true});
    this.lines.push('', `${player.called}: ${this.text(name)}${parameters ? ` ${told(await this.noted(parameters, '', true))}` : ''}`);
    let reply;
    for (const one of [...strangers, player]) {
      reply = await this.ask(one, name, parameters);
      this.learn(reply, parameters);
      this.lines.push(`  ${one === player ? '=' : `${one.called} gets`} ${told(await this.answer(reply))}`);
    }
    await this.look();
    return reply.result ?? reply;
  }
  answer({status, code, error, result, ...record}) {
    return code ? `${code} ${error}` : this.noted(result === undefined ? record : result);
  }
  // What players watch is asked again after each step, and its changes are noted.
  async look() {
    await this.backend.setClock(this.time, {stands: true});
    for (const one of this.watched) {
      const reply = await this.ask(one.player, ...one.call);
      this.learn(reply);
      const now = await this.answer(reply);
      for (const line of changes(one.seen, now)) this.lines.push(`  ${one.player.called} sees ${this.text(one.call[0])}${line}`);
      one.seen = now;
    }
  }

  // ---- Notes

  // Remembers what ids stand for. `asked`: the parameters that may name what the answer only gives an id.
  learn(one, asked = {}) {
    if (typeof one !== 'object' || one === null) return;
    const id = one.objectId ?? one.levelGroupId ?? one.eventId, name = [...NAMES, 'userPrompt', 'prompt'].map(key => one[key] ?? asked[key]).find(value => typeof value === 'string');
    if (id && name && (this.names.get(id) ?? UNNAMED) === UNNAMED) this.names.set(id, name);
    for (const [key, inner] of Object.entries(one)) {
      if (/(id|level)$/i.test(key) && inner?.length === 10 && !this.names.has(inner)) this.names.set(inner, UNNAMED);
      this.learn(inner, key === 'result' ? asked : undefined);
    }
  }
  when(time) {
    const since = time - BEGIN, far = Math.abs(since), [unit, length] = far >= 2 * DAY ? ['days', DAY] : far >= 2 * HOUR ? ['hours', HOUR] : ['minutes', MINUTE];
    return far < 3 * MINUTE ? 'at the beginning' : `${Number((far / length).toFixed(unit === 'minutes' ? 0 : 1))} ${unit} ${since < 0 ? 'before' : 'later'}`;
  }
  async fileAt(url) {
    if (!this.texts.has(url)) this.texts.set(url, (await (await fetch(url)).text()).replace(/[^ -~]+/g, '|'));
    return `<${this.texts.get(url)}>`;
  }
  text(text) {
    return text.replace(ID, id => this.names.get(id) ?? id).replace(/[0-9a-f]{8}-[0-9a-f-]{27}|[0-9a-f]{24,}/g, UNNAMED).replace(/\d{13}/g, time => this.when(Number(time)));
  }

  // What is noted of a value that stands under `key`. `isComplete`: also what is false, 0 or empty.
  async noted(value, key = '', isComplete = false) {
    if (SECRET.test(key)) return value ? UNNAMED : undefined;
    if (typeof value === 'string') return /^http.*\/(files|pictures)\//.test(value) ? this.fileAt(value) : /^\d{4}-.*Z$/.test(value) ? this.when(Date.parse(value)) : this.text(value) || (isComplete ? `''` : undefined);
    if (typeof value === 'number') {
      const time = value > 1.5e9 && value < 4e9 ? value * 1000 : value;
      return time > 1.5e12 && time < 4e12 ? this.when(time) : value || isComplete ? Number(value.toFixed(2)) : undefined;
    }
    if (typeof value !== 'object' || value === null) return value || isComplete ? value ?? undefined : undefined;
    if (value.__type === 'Date') return this.when(Date.parse(value.iso));
    if (value.__type === 'Bytes') return `<${Buffer.from(value.base64, 'base64')}>`;
    if (value.__type === 'File') return this.fileAt(value.url);
    if (value.__type === 'Pointer' || value.className === '_User') return value.username ?? this.text(value.objectId);
    const all = Array.isArray(value) ? await this.listed(value, key, isComplete) : await this.tableOf(value, isComplete);
    return isComplete || !isEmpty(all) ? all : undefined;
  }
  async listed(value, key, isComplete) {
    const all = [];
    for (const one of value) all.push(await this.noted(one, key, isComplete));
    if (isComplete || !all.every(isTable)) return all.length > 50 ? Object.fromEntries(Object.entries(all).filter(([, one]) => one !== undefined)) : all;
    const label = LABELS.find(one => new Set(all.map(entry => entry[one]).filter(Boolean)).size === all.length);
    return label ? new Map(all.map(({[label]: called, ...more}) => [told(called), more])) : all;
  }
  async tableOf(value, isComplete) {
    const all = [];
    for (const [key, one] of Object.entries(value)) {
      // How much room a file takes depends on the disk.
      if (UNTOLD.includes(key) || (key === 'updatedAt' && /Z$/.test(one)) || (/bytes$/i.test(key) && one > 1000)) continue;
      const noted = await this.noted(one, key, isComplete);
      if (noted !== undefined) all.push([this.text(key), noted]);
    }
    if (!isComplete) all.sort(([one], [other]) => one < other ? -1 : 1);  // the database's order varies
    const {objectId, ...more} = Object.fromEntries(all);
    return objectId === undefined || objectId === UNNAMED || Object.values(more).includes(objectId) ? more : {objectId, ...more};
  }
}

// ---- What evenings need

// Stands in for the painter: each picture is the text of what was asked for.
const PAINTER = `#!${process.execPath}
const fs = require('node:fs'), {into, from, reference, seed, ...job} = JSON.parse(fs.readFileSync(0, 'utf8'));
const asked = file => { const text = fs.readFileSync(file, 'utf8'); return text.startsWith('{') ? JSON.parse(text).prompt : text; };
const picture = JSON.stringify({...job, ...(from && {from: asked(from)}), ...(reference && {reference: asked(reference)})});
for (const [name, text] of [['result.png', picture], ['result.ktx2', 'packed: ' + job.prompt], ['thumb.jpg', 'small: ' + job.prompt]]) fs.writeFileSync(into + '/' + name, text);
`;

const text = words => ({__type: 'Bytes', base64: Buffer.from(words).toString('base64')});
const level = (name, more) => ({name, gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: text(name), levelDataBytesBinary: text(name), isPublished: true, ...more});
const MODES = ['FREEROAM', 'FREESTYLE', 'DRAGRACE', 'FLOORISLAVA', 'SCRIPTED'];  // what the game's list asks for

module.exports = {Evening, PAINTER, MINUTE, HOUR, DAY, MODES, text, level};
