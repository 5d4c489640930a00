// Plays the evenings in evenings/, and compares what each player gets with the notes beside them. So any change in any answer is noticed.
// RENEW=1 writes the notes anew.
const assert = require('node:assert/strict');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {after, before, test} = require('node:test');
const {serve} = require('../language_model');
const {Backend} = require('./backend');
const {Evening, PAINTER} = require('./evening');

const FOLDER = path.join(__dirname, 'evenings');

let backend, model;
before(async () => {
  const painter = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'painter-')), 'paint');
  fs.writeFileSync(painter, PAINTER, {mode: 0o755});
  model = await serve(['Hello.', 'Done.']);
  Object.assign(process.env, {
    GRAVELMAW_PAINTER: painter, GRAVELMAW_LANGUAGE_MODEL: `${model.address} key`, GRAVELMAW_RELAYS: 'home=:7460', GRAVELMAW_OPERATOR: 'Carl',
    GRAVELMAW_PROXY: '127.0.0.1',  // so a header can name the sender's address
    GRAVELMAW_PROCESSES: '1',  // several tell each other only once a second how often somebody has done something
  });
  backend = await Backend.start();
});
after(async () => {
  await backend.stop();
  model.stop();
});

// Says where the notes differ first. Of a long line, it has what lies around that place.
function difference(known, now, name) {
  const at = [...now, undefined].findIndex((line, index) => line !== known[index]), [is, was] = [now, known].map(lines => lines[at] ?? '(the end)');
  const from = Math.max([...is].findIndex((letter, index) => letter !== was[index]) - 80, 0), part = line => `${from ? '…' : ''}${line.slice(from, from + 200)}${line.length > from + 200 ? '…' : ''}`;
  const text = [
    `evenings/${name}.txt:${at + 1}`, `  is:  ${part(is)}`, `  was: ${part(was)}`, `after ${now[now.lastIndexOf('', at - 1) + 1].slice(0, 200)}`,
    'If you mean it: RENEW=1 ./test evenings, and read what git diff shows',
  ].join('\n');
  return Object.assign(new Error(text), {stack: text});  // Node prints the stack
}

for (const [index, file] of fs.readdirSync(FOLDER).filter(name => name.endsWith('.js')).entries()) test(`an evening with ${path.basename(file, '.js')}`, async () => {
  const evening = new Evening(backend, index), notes = path.join(FOLDER, file.replace('.js', '.txt'));
  await evening.begin();
  const [anna, ben, eve] = [await evening.join('Anna'), await evening.join('Ben'), await evening.join('Eve')], nobody = evening.player('Nobody'), operator = evening.player('Operator', 'master');
  evening.strangers = [nobody, eve];
  const failure = await require(path.join(FOLDER, file))({evening, anna, ben, eve, nobody, operator, later: time => evening.later(time)}).catch(error => error);
  const now = evening.lines.slice(1).join('\n').concat('\n');
  if (process.env.RENEW) fs.writeFileSync(notes, now);
  const known = fs.readFileSync(notes, 'utf8');
  if (now !== known) throw difference(known.split('\n'), now.split('\n'), path.basename(file, '.js'));
  if (failure) throw failure;
});
