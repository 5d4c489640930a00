// Stores each report as a folder that people can read: report.md tells what happened, and the files are beside it.
const {createHash} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const {promisify} = require('node:util');
const zlib = require('node:zlib');
const {LARGEST_UNPACKED, needRoom, takeShare, beginTalk, beginReport} = require('./limits');
const {clock, plain, printable} = require('./names');

const digest = text => createHash('sha256').update(text).digest('hex').slice(0, 12);

// Null if the file can't be unpacked, or is larger than `room`. Then the file is stored as it is, and so is the rest of the
// report.
const unpack = (bytes, room) => promisify(zlib.gunzip)(bytes, {maxOutputLength: Math.max(room, 1)}).catch(() => null);

class Reports {
  constructor(folder, talks) {
    this.folder = folder;
    this.talks = talks;
    this.filmed = new Set();  // the ids of errors for which there is a video already
    fs.mkdirSync(folder, {recursive: true});
  }

  // Reports are stored one after the other, since their files are unpacked in memory. `sender`: the address that the report
  // comes from.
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
    const known = this.find(id);  // if the answer was lost, the game sends the same report again
    if (!known) beginReport(sender);
    const name = known ? [known] : [clock(Date.now()), plain(metadata.type ?? 'report', 20), plain(metadata.title ?? metadata.errorMessage ?? '', 60), id];
    const folder = path.join(this.folder, name.filter(Boolean).join(' '));
    fs.mkdirSync(folder, {recursive: true});
    // Not indented, since deeply nested values would become a thousand times larger.
    fs.writeFileSync(path.join(folder, 'metadata.json'), json);
    fs.writeFileSync(path.join(folder, 'report.md'), printable(page));
    await this.keep(folder, files, sender);
    if (metadata.type === 'bug' && metadata.deviceId && !this.talks.has(`bug-${id}`)) {
      beginTalk(sender);
      this.talks.begin('bug', {id: `bug-${id}`, title: metadata.title, body: metadata.description, by: metadata.deviceId, name: metadata.reporter?.name, pictures: this.pictures(files, folder)});
    }
    const issueId = metadata.type === 'bug' ? `bug-${id}` : digest(`${metadata.type} ${metadata.title}`);
    const offered = Array.isArray(metadata.attachmentsAvailable) ? metadata.attachmentsAvailable : [];
    // Videos are large, so one for each error is enough. But crashes are rare, and different ones can have the same title.
    const collect = offered.filter(name => name !== 'video' || metadata.type === 'crash' || !this.filmed.has(issueId));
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
      // A file name can have 255 bytes.
      const name = plain(unpacked ? originalname.slice(0, -5) : originalname, 70) || 'file';
      const known = /^(screenshot|video|logs|hierarchy|context_(hierarchy|shots(_x\d)?))$/.test(fieldname);
      fs.writeFileSync(path.join(folder, known ? name : `${plain(fieldname, 40)} ${name}`), unpacked || buffer);
    }
  }

  // Stores the pictures and videos of the player's screen, so that the player can see them again. A video takes room on the
  // disk only once.
  pictures(files = [], folder) {
    return files.filter(({fieldname}) => ['screenshot', 'video'].includes(fieldname)).flatMap(({fieldname, originalname, buffer}) => {
      try { return [this.talks.keepPicture(buffer, fieldname === 'video' && path.join(folder, plain(originalname, 70)))]; } catch { return []; }
    });
  }
}

const text = value => typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value);
const fenced = body => body ? ['```', text(body).trimEnd(), '```', ''] : [];

// Makes an event's data readable. The game sends JSON in a text: {"properties":{"canvas":"Shop","dwellMs":"900"}} becomes
// "canvas=Shop dwellMs=900".
function plainData(data) {
  try {
    const {properties, ...rest} = JSON.parse(data);
    return Object.entries(properties ?? rest).map(([key, value]) => `${key}=${text(value)}`).join(' ');
  } catch { return data; }
}

// Tells how wrong the player's clock is, if it is a second or more.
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
