// Reports as folders that a person can open: what happened in report.md, and the evidence beside it.
const {createHash} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const {promisify} = require('node:util');
const zlib = require('node:zlib');
const {LARGEST_UNPACKED, needRoom, takeShare, beginTalk, beginReport} = require('./limits');
const {clock, plain, printable} = require('./names');

const digest = text => createHash('sha256').update(text).digest('hex').slice(0, 12);

// null for what cannot be unpacked, or takes more than `room`: it is kept as it came, and the rest of its report with it.
const unpack = (bytes, room) => promisify(zlib.gunzip)(bytes, {maxOutputLength: Math.max(room, 1)}).catch(() => null);

class Reports {
  constructor(folder, talks) {
    this.folder = folder;
    this.talks = talks;
    this.filmed = new Set();  // errors, by issue
    fs.mkdirSync(folder, {recursive: true});
  }

  // One after the other, since files are unpacked in memory. `sender`: the address it came from.
  take(metadata, files, sender) {
    return this.inTurn(() => this.takeNow(metadata, files, sender));
  }
  add(id, files, sender) {
    return this.inTurn(() => this.addNow(id, files, sender));
  }
  inTurn(work) {
    const result = (this.last ?? Promise.resolve()).then(work);
    this.last = result.catch(() => {});
    return result;
  }

  async takeNow(metadata, files, sender) {
    if (typeof metadata !== 'object' || metadata === null || Array.isArray(metadata)) throw new TypeError('The metadata is no object.');
    const json = JSON.stringify(metadata), page = describe(metadata);
    takeShare(this.folder, sender, json.length + page.length);
    const id = digest(json);
    const known = this.find(id);  // a game that did not hear our answer sends its report again
    if (!known) beginReport(sender);
    const name = known ? [known] : [clock(Date.now()), plain(metadata.type ?? 'report', 20), plain(metadata.title ?? metadata.errorMessage ?? '', 60), id];
    const folder = path.join(this.folder, name.filter(Boolean).join(' '));
    fs.mkdirSync(folder, {recursive: true});
    fs.writeFileSync(path.join(folder, 'metadata.json'), json);  // not indented: deep values would take a thousand times their size
    fs.writeFileSync(path.join(folder, 'report.md'), printable(page));
    await this.keep(folder, files, sender);
    if (metadata.type === 'bug' && metadata.deviceId && !this.talks.has(`bug-${id}`)) {
      beginTalk(sender);
      this.talks.begin('bug', {id: `bug-${id}`, title: metadata.title, body: metadata.description, by: metadata.deviceId, name: metadata.reporter?.name, pictures: this.pictures(files, folder)});
    }
    const issueId = metadata.type === 'bug' ? `bug-${id}` : digest(`${metadata.type} ${metadata.title}`);
    const offered = Array.isArray(metadata.attachmentsAvailable) ? metadata.attachmentsAvailable : [];
    const collect = offered.filter(name => name !== 'video' || !this.filmed.has(issueId));  // the next ones look the same, and are large
    if (collect.includes('video')) this.filmed.add(issueId);
    return {eventId: id, issueId, collect};
  }

  async addNow(id, files, sender) {
    const name = /^[0-9a-f]{12}$/.test(id) && this.find(id);
    if (!name) throw Object.assign(new Error('There is no such report.'), {status: 404});
    await this.keep(path.join(this.folder, name), files, sender);
    return {};
  }

  find(id) {
    return fs.readdirSync(this.folder).find(name => name.endsWith(` ${id}`));
  }

  async keep(folder, files = [], sender) {
    let room = LARGEST_UNPACKED;
    for (const {fieldname, originalname, buffer} of files) {
      const unpacked = originalname.endsWith('.qzgz') && await unpack(buffer, room), {length} = unpacked || buffer;
      room -= length;
      takeShare(this.folder, sender, length);
      needRoom(this.folder, length);
      const name = plain(unpacked ? originalname.slice(0, -5) : originalname, 70) || 'file';  // a disk takes 255 bytes
      const known = /^(screenshot|video|logs|hierarchy|context_(hierarchy|shots(_x\d)?))$/.test(fieldname);
      fs.writeFileSync(path.join(folder, known ? name : `${plain(fieldname, 40)} ${name}`), unpacked || buffer);
    }
  }

  // What the player's screen showed, for them to see again. Films are large, and so stand on the disk only once.
  pictures(files = [], folder) {
    return files.filter(({fieldname}) => ['screenshot', 'video'].includes(fieldname)).flatMap(({fieldname, originalname, buffer}) => {
      try { return [this.talks.keepPicture(buffer, fieldname === 'video' && path.join(folder, plain(originalname, 70)))]; } catch { return []; }
    });
  }
}

const text = value => typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value);
const fenced = body => body ? ['```', text(body).trimEnd(), '```', ''] : [];

// What the game tells of an event is JSON in a text: {"properties":{"canvas":"Shop","dwellMs":"900"}} reads "canvas=Shop dwellMs=900".
function plainData(data) {
  try {
    const {properties, ...rest} = JSON.parse(data);
    return Object.entries(properties ?? rest).map(([key, value]) => `${key}=${text(value)}`).join(' ');
  } catch { return data; }
}

// Of the player's clock, from a second on.
const lateness = ms => Math.abs(ms) >= 1000 ? ` by the machine's clock, which is ${(Math.abs(ms) / 1000).toFixed(1)} s ${ms > 0 ? 'slow' : 'fast'}` : '';

function describe(report) {
  const {app = {}, device = {}, reporter = {}, tags = {}, breadcrumbs = []} = report;
  const steps = Array.isArray(breadcrumbs) ? breadcrumbs : [];
  return [
    `# ${text(report.title ?? report.errorMessage)}`, '',
    text(report.description), '',
    ...fenced(report.stackTrace),
    `| | |`, `|---|---|`,
    `| when | ${new Date(Number(report.clientTimestampMs) || Date.now()).toISOString()}${lateness(Number(report.clockOffsetMs))} |`,
    `| who | ${[text(reporter.name), text(report.userId)].filter(Boolean).join(', ') || 'nobody signed in'}, ${text(reporter.role)}, session ${text(report.sessionId)}${report.linkedSessionId ? `, plays with others in ${text(report.linkedSessionId)}` : ''} |`,
    `| game | ${text(app.build ?? app.version)}, built ${text(app.buildBuiltAt) || 'nobody knows when'} from ${text(app.buildHash) || 'nobody knows what'}, ${text(app.uptime)} s after its start, in ${text(report.scene) || 'no scene'} |`,
    `| machine | ${text(device.os)}, ${text(device.gpu)}, id ${text(report.deviceId)} |`,
    ...Object.entries(tags ?? {}).filter(([, value]) => typeof value !== 'object').map(([key, value]) => `| ${key} | ${text(value).replaceAll('|', '\\|').replaceAll('\n', ' ')} |`), '',
    '## Last steps', '',
    ...steps.map(step => `- ${new Date(Number(step.t) || 0).toISOString().slice(11, 23)} ${[step.category, step.message, plainData(step.data)].filter(Boolean).map(text).join(' · ')}`), '',
  ].join('\n');
}

module.exports = {Reports};
