// Reports as folders that a person can open: what happened in report.md, and the evidence beside it.
const {createHash} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const zlib = require('node:zlib');
const {clock, plain} = require('./names');

const LARGEST_UNPACKED = 256 << 20;
const LEAST_ROOM = 512 << 20;  // bytes of the disk

const digest = text => createHash('sha256').update(text).digest('hex').slice(0, 12);

// null for what cannot be unpacked: it is kept as it came, and the rest of its report with it.
function unpack(bytes) {
  try {
    return zlib.gunzipSync(bytes, {maxOutputLength: LARGEST_UNPACKED});
  } catch {
    return null;
  }
}

class Reports {
  constructor(folder, talks) {
    this.folder = folder;
    this.talks = talks;
    fs.mkdirSync(folder, {recursive: true});
  }

  take(metadata, files) {
    if (typeof metadata !== 'object' || metadata === null || Array.isArray(metadata)) throw new TypeError('The metadata is no object.');
    this.needRoom();
    const id = digest(JSON.stringify(metadata));
    const known = this.find(id);  // a game that did not hear our answer sends its report again
    const name = known ? [known] : [clock(Date.now()), plain(metadata.type ?? 'report', 20), plain(metadata.title ?? metadata.errorMessage ?? '', 60), id];
    const folder = path.join(this.folder, name.filter(Boolean).join(' '));
    fs.mkdirSync(folder, {recursive: true});
    fs.writeFileSync(path.join(folder, 'metadata.json'), JSON.stringify(metadata, null, 2));
    fs.writeFileSync(path.join(folder, 'report.md'), describe(metadata));
    this.keep(folder, files);
    if (metadata.type === 'bug' && metadata.deviceId && !this.talks.has(`bug-${id}`))
      this.talks.begin('bug', {id: `bug-${id}`, title: metadata.title, body: metadata.description, by: metadata.deviceId, name: metadata.reporter?.name, pictures: this.pictures(files)});
    return {eventId: id, issueId: metadata.type === 'bug' ? `bug-${id}` : digest(`${metadata.type} ${metadata.title}`), collect: Array.isArray(metadata.attachmentsAvailable) ? metadata.attachmentsAvailable : []};
  }

  add(id, files) {
    const name = /^[0-9a-f]{12}$/.test(id) && this.find(id);
    if (!name) throw Object.assign(new Error('There is no such report.'), {status: 404});
    this.needRoom();
    this.keep(path.join(this.folder, name), files);
    return {};
  }

  find(id) {
    return fs.readdirSync(this.folder).find(name => name.endsWith(` ${id}`));
  }

  keep(folder, files = []) {
    for (const {fieldname, originalname, buffer} of files) {
      const unpacked = originalname.endsWith('.qzgz') && unpack(buffer);
      const name = plain(unpacked ? originalname.slice(0, -5) : originalname, 70) || 'file';  // a disk takes 255 bytes
      const known = ['screenshot', 'logs', 'hierarchy'].includes(fieldname);
      fs.writeFileSync(path.join(folder, known ? name : `${plain(fieldname, 40)} ${name}`), unpacked || buffer);
    }
  }

  // What the player's screen showed, for him to see again.
  pictures(files = []) {
    const file = files.find(({fieldname}) => fieldname === 'screenshot');
    try { return file ? [this.talks.keepPicture(file.buffer)] : []; } catch { return []; }
  }

  needRoom() {
    const {bavail, bsize} = fs.statfsSync(this.folder);
    if (bavail * bsize < LEAST_ROOM) throw Object.assign(new Error('The disk is full.'), {status: 507});
  }
}

const text = value => typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value);
const fenced = body => body ? ['```', text(body).trimEnd(), '```', ''] : [];

function describe(report) {
  const {app = {}, device = {}, reporter = {}, tags = {}, breadcrumbs = []} = report;
  const steps = Array.isArray(breadcrumbs) ? breadcrumbs : [];
  return [
    `# ${text(report.title ?? report.errorMessage)}`, '',
    text(report.description), '',
    ...fenced(report.stackTrace),
    `| | |`, `|---|---|`,
    `| when | ${new Date(Number(report.clientTimestampMs) || Date.now()).toISOString()} |`,
    `| who | ${[text(reporter.name), text(report.userId)].filter(Boolean).join(', ') || 'nobody signed in'}, ${text(reporter.role)}, session ${text(report.sessionId)} |`,
    `| game | ${text(app.version)}, ${text(app.uptime)} s after its start, in ${text(report.scene) || 'no scene'} |`,
    `| machine | ${text(device.os)}, ${text(device.gpu)}, id ${text(report.deviceId)} |`,
    ...Object.entries(tags ?? {}).filter(([, value]) => typeof value !== 'object').map(([key, value]) => `| ${key} | ${text(value).replaceAll('|', '\\|').replaceAll('\n', ' ')} |`), '',
    '## Last steps', '',
    ...steps.map(step => `- ${new Date(Number(step.t) || 0).toISOString().slice(11, 23)} ${[step.category, step.message, step.data].filter(Boolean).map(text).join(' · ')}`), '',
  ].join('\n');
}

module.exports = {Reports};
