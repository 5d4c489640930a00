// load.js FOLDER [PLAYERS | calls] [ADDRESS...]: measures how many players the backend in the folder can serve, and what
// each call costs.
//
// Start a backend on an empty folder, which this fills with a year of a town, and end what else the machine does. First each call is
// made alone, and its processor time shown. Then players come, each doing one thing every 2 to 6 seconds, until 5 % of the answers
// take over 0.3 s. All that takes six minutes. With PLAYERS, so many come at once; with "calls", nobody does. ADDRESS names the
// backends if there are several on the folder's data. Players speak TLS, as games do, unless it begins with "http:".
// All of them share this machine's address, so the backend must be told that they may.
//   GRAVELMAW_PLAYERS_PER_ADDRESS=20000 server/backend/start /tmp/town 7400 & server/node tests/speed/backend/load.js /tmp/town
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const http = require('node:http');
const https = require('node:https');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const actions = require('./actions');

const [folder, ...rest] = process.argv.slice(2);
if (!folder || folder === '--help') {
  console.log(fs.readFileSync(__filename, 'utf8').match(/(^\/\/.*\n)+/m)[0].replaceAll(/^\/\/ ?/gm, ''));
  process.exit(folder ? 0 : 2);
}
const players = Number(rest[0]) || 0, isForCalls = rest[0] === 'calls';
const addresses = rest.filter(one => one.startsWith('http'));
if (!addresses.length) addresses.push(fs.readFileSync(path.join(folder, 'address'), 'utf8').trim().replace('http:', 'https:'));

const ACCOUNTS = 20_000;
const CALLS_ALONE = 50;
const STEPS = [100, 250, 500, 1000, 1500, 2000, 3000, 4000];
const PAUSE = 4000;  // ms between a player's calls, give or take half
const TOO_LONG = 300, MOST_TOO_LONG = 0.05;  // ms; of all answers
const WARM_UP = 8, MEASURED = 30;            // seconds

// ---- Calls

const {appId, dotNetKey} = JSON.parse(fs.readFileSync(path.join(folder, 'keys.json')));
const web = addresses[0].startsWith('https:') ? https : http;
// Each player's own, since each game agrees on keys with the server anew.
const lines = new Map();
const lineOf = player => lines.get(player) ?? lines.set(player, new web.Agent({keepAlive: true, rejectUnauthorized: false})).get(player);

// Sends a call. Returns the milliseconds until the answer, and the error if there was one.
function call(player, action) {
  const body = JSON.stringify(action.parameters(player)), began = performance.now();
  return new Promise(resolve => {
    const done = error => resolve({ms: performance.now() - began, error});
    const request = web.request(`${addresses[player % addresses.length]}/functions/${action.function}`, {
      agent: lineOf(player), method: 'POST', timeout: 30_000, headers: {
        'X-Parse-Application-Id': appId, 'X-Parse-Windows-Key': dotNetKey, 'X-Parse-Session-Token': `r:load${player}`,
        'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(body),
      },
    }, response => {
      let said = '';
      response.on('data', part => { if (response.statusCode !== 200) said += part; });
      response.on('end', () => done(response.statusCode === 200 ? undefined : `${response.statusCode} ${said.slice(0, 150)}`));
    });
    request.on('timeout', () => request.destroy(new Error('no answer in 30 s')));
    request.on('error', error => done(error.message));
    request.end(body);
  });
}

// ---- Processor time

// The processor time in milliseconds that the folder's backends and its database have used. They are recognised by their
// working directory.
function processorTime() {
  const used = {backend: 0, database: 0}, home = fs.realpathSync(folder);
  for (const pid of fs.readdirSync('/proc').filter(name => /^\d+$/.test(name))) {
    try {
      const place = fs.readlinkSync(`/proc/${pid}/cwd`);
      if (place !== home && !place.startsWith(`${home}/`)) continue;
      const [, name, fields] = fs.readFileSync(`/proc/${pid}/stat`, 'utf8').match(/\((.*)\) (.*)/);
      // The process's own time, and that of its children that have ended.
      const ticks = fields.split(' ').slice(11, 15).reduce((sum, one) => sum + Number(one), 0);
      used[name === 'postgres' ? 'database' : 'backend'] += ticks * 10;
    } catch {}  // it has ended
  }
  return used;
}

async function measured(work) {
  const before = processorTime(), result = await work(), after = processorTime();
  return {result, backend: after.backend - before.backend, database: after.database - before.database};
}

// ---- What is shown

const share = (part, whole) => whole ? part / whole : 0;
const percent = part => `${(100 * part).toFixed(1)} %`;
const within = (times, part) => times.toSorted((a, b) => a - b)[Math.floor(part * (times.length - 1))] ?? 0;

async function eachAlone() {
  console.log(`${'Milliseconds of processor time for a call'.padEnd(58)} backend database`);
  const total = {weight: 0, backend: 0, database: 0};
  for (const action of actions) {
    const errors = new Set();
    for (let player = 1; player <= 5; player++) await call(player, action);  // after a few calls, all code has been compiled
    const {backend, database} = await measured(async () => {
      for (let n = 0; n < CALLS_ALONE; n++) errors.add((await call(1000 + n * 17, action)).error);
    });
    console.log(action.name.padEnd(58), ...[backend, database].map(ms => (ms / CALLS_ALONE).toFixed(1).padStart(7)), ...[...errors].filter(Boolean));
    total.weight += action.weight, total.backend += action.weight * backend / CALLS_ALONE, total.database += action.weight * database / CALLS_ALONE;
  }
  console.log('As often as players make them'.padEnd(58), ...[total.backend, total.database].map(ms => (ms / total.weight).toFixed(1).padStart(7)));
}

const weights = actions.reduce((sum, one) => sum + one.weight, 0);
function anyAction() {
  let lot = Math.random() * weights;
  return actions.find(one => (lot -= one.weight) < 0);
}

// Lets so many players play. Returns the share of answers that took too long.
async function play(count) {
  let answers, isOver = false;
  const player = async number => {
    await sleep(Math.random() * PAUSE);
    while (!isOver) {
      const answer = await call(number, anyAction());
      answers?.push(answer);
      await sleep(PAUSE * (0.5 + Math.random()));
    }
  };
  const all = Array.from({length: count}, (_, index) => player(1 + index % ACCOUNTS));
  await sleep(WARM_UP * 1000);
  answers = [];
  const {backend, database} = await measured(() => sleep(MEASURED * 1000));
  const seen = answers, times = seen.map(one => one.ms), late = share(times.filter(ms => ms > TOO_LONG).length, times.length);
  isOver = true;
  console.log(`${String(count).padStart(5)} players: ${percent(late)} over ${TOO_LONG / 1000} s, half within ${within(times, 0.5).toFixed(0)} ms, 95 % within ${within(times, 0.95).toFixed(0)} ms;`,
              `${(seen.length / MEASURED).toFixed(0)} calls a second, each ${share(backend, seen.length).toFixed(1)} ms of the backends and ${share(database, seen.length).toFixed(1)} ms of the database`);
  for (const error of new Set(seen.map(one => one.error).filter(Boolean)))
    console.log(`      ${seen.filter(one => one.error === error).length} times: ${error}`);
  await Promise.all(all);
  return late;
}

async function main() {
  const psql = (...more) => execFileSync('psql', ['-h', path.resolve(folder, 'database'), '-U', 'backend', '-d', 'postgres', '-qAt', '-v', 'ON_ERROR_STOP=1', ...more], {encoding: 'utf8'});
  if (!psql('-c', `SELECT 1 FROM "_User" WHERE username = 'Player 1'`)) {
    console.log('Filling the folder takes a minute');
    psql('-f', path.join(__dirname, 'town.sql'));
  }
  if (players) return play(players);
  await eachAlone();
  if (isForCalls) return;
  let served = 0;
  for (const count of STEPS) {
    if (await play(count) > MOST_TOO_LONG) break;
    served = count;
  }
  console.log(`It serves ${served} players.`);
}

main().then(() => process.exit());
