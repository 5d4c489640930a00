// The program behind the command answer, which explains its use.
const fs = require('node:fs');
const path = require('node:path');
const {printable} = require('./names');
const {Talks, STATES, WANTED, waitsForTeam} = require('./talks');

const [folder, id, ...rest] = process.argv.slice(2);
const say = text => console.log(printable(text));  // makes texts safe for a terminal, since most come from players
const fail = text => (console.error(text), process.exit(1));
if (!fs.existsSync(path.join(folder, 'talks'))) fail(`${folder} is no folder of the testers' service`);
const talks = new Talks(path.join(folder, 'talks'));

function print(talk) {
  say(`${talk.title}  (${STATES[talk.state][0]}${talk.kind === 'wish' ? `, ${talk.votes.size} votes` : ''})`);
  if (talk.body) say(talk.body);
  const reports = path.join(folder, 'reports'), report = fs.existsSync(reports) && fs.readdirSync(reports).find(name => name.endsWith(` ${talk.id.replace('bug-', '')}`));
  if (report) say(`[report] ${path.join(reports, report)}`);
  const show = pictures => pictures.forEach(name => say(`[picture] ${talks.picture(name)}`));
  show(talk.pictures);
  if (talk.emails.size) say(`To be told by mail: ${[...new Set(talk.emails.values())].join(', ')}`);
  for (const {at, by, name, says, asks, wants, sent = [], trouble, context, agreed, pictures} of talk.said) {
    const answer = asks || wants ? agreed === undefined ? '  [not answered]' : agreed ? '  [yes]' : '  [no]' : '';
    say(`\n${at.slice(0, 16).replace('T', ' ')}  ${by === 'team' ? 'you' : name || 'the player'}:\n${wants ? `[asks for ${wants}] ` : ''}${says}${answer}`);
    if (trouble) say(`[trouble] ${trouble}`);
    for (const file of sent) say(`[sent] ${path.join(talks.sent, file)}`);
    if (context) say(`[from] ${JSON.stringify(context)}`);
    show(pictures);
  }
}

if (!id) {
  const waiting = talks.all().filter(waitsForTeam);
  for (const talk of waiting) say(`${talk.id}  ${talk.title}`);
  if (!waiting.length) say('Nobody waits for an answer.');
} else {
  if (!talks.has(id)) fail(`There is no talk ${id}`);
  if (rest[0] === 'wants') {  // also works for the id of a reported bug: the player is asked in their chat
    const {by, name} = talks.read(id), [, kind, ...what] = rest;
    if (!WANTED.includes(kind)) fail(`Only these can be asked for: ${WANTED.join(', ')}`);
    const missing = {file: 'file or folder', playerprefs: 'settings', script: 'lines'}[kind];
    if (missing && !what.length) fail(`Say which ${missing}`);
    say(`Asked in ${talks.want(by, name, kind, what.join(kind === 'playerprefs' ? '\n' : ' '))}`);
    process.exit();
  }
  if (rest[0] === 'affects') {
    if (!id.startsWith('bug-') || !talks.has(rest[1] ?? '')) fail('Say which bug, and a talk of the player who has it, too');
    talks.add(id, {affects: talks.read(rest[1]).by});
    process.exit();
  }
  if (/^(fixed|done|closed|solved|resolved|finished|rejected|new)$/i.test(rest[0])) fail(`"${rest[0]}" is no state. There are ${Object.keys(STATES).join(', ')}. Put a text that begins with it in quotes as a whole`);
  const state = Object.hasOwn(STATES, rest[0] ?? '') ? rest.shift() : '';
  const asks = rest[0] === 'solved?';
  // Several words needn't be in quotes.
  const words = rest.slice(asks ? 1 : 0).join(' ') || (asks ? 'Is your problem solved?' : '');
  talks.add(id, {sees: 'team'});
  if (state) talks.add(id, {state});
  if (words) talks.say(id, 'team', words, {asks, name: process.env.GRAVELMAW_TEAM_NAME ?? ''});
  if (!state && !words) print(talks.read(id));
}
