// The program behind the command party, which explains its use. The games don't talk to each other: each tells in its status
// which values it offers and what it waits for, and this program passes them on.
const fs = require('node:fs');
const path = require('node:path');

const PAUSE = 200;

const [folder, ...seats] = process.argv.slice(2);
const [, service, key] = fs.readFileSync(path.join(folder, 'ask.curl'), 'utf8').match(/^# (\S+)\nheader = "X-Api-Key: (\w+)"/);

async function ask(seat, path, body) {
  const answer = await fetch(`${service}/api/devices/${encodeURIComponent(seat)}/ask${path}`, {method: body === undefined ? 'GET' : 'POST', body, headers: {'X-Api-Key': key}});
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${seat}: ${text}`);
  return text;
}

async function run(seat, path, body) {
  const answer = JSON.parse(await ask(seat, path, body));
  const help = answer.error === 'busy' ? `. To end it: server/qa/ask ${folder} ${seat} /run-test/cancel ""` : '';
  if (!answer.ok) throw new Error(`${seat}: ${(answer.errors ?? [{message: answer.error}]).map(({line, message}) => `${line ? `line ${line}: ` : ''}${message}`).join('\n')}${help}`);
  return answer;
}

// Tours have files that end in .tour; everything else is a script.
const languageOf = file => file.endsWith('.tour') ? '?language=tour' : '';

const isOver = ({status}) => !['running', 'stuck'].includes(status.state);

// Stores the values that the games offer, and sends them to the games that wait for them.
async function connect(games, shared) {
  for (const {status} of games) Object.assign(shared, status.party?.share);
  const barrier = games[0].status.party?.barrier;
  const passed = barrier !== undefined && games.every(({status}) => status.party?.barrier === barrier) ? [barrier] : [];
  await Promise.all(games.map(async ({seat, status: {runId, party}}) => {
    if (!party) return;
    const acked = Object.keys(party.share), values = Object.fromEntries(party.wait.filter(name => name in shared).map(name => [name, shared[name]]));
    if (acked.length || passed.length || Object.keys(values).length)
      // The game refuses this if its tour has ended meanwhile.
      await ask(seat, `/run-test/resolve?id=${runId}&directive=party`, JSON.stringify({acked, values, barriers: passed}));
  }));
}

async function main() {
  const games = seats.map(each => ({seat: each.slice(0, each.indexOf('=')), file: each.slice(each.indexOf('=') + 1)}));
  for (const game of games) game.test = fs.readFileSync(game.file, 'utf8');
  // Else games would wait for the missing one, and refuse the next test meanwhile.
  const cancel = () => Promise.allSettled(games.filter(({status}) => status).map(({seat, status}) => ask(seat, `/run-test/cancel?id=${status.runId}`, '')));
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => cancel().then(() => process.exit(1)));
  try {
    return await play(games);
  } catch (error) {
    await cancel();
    throw error;
  }
}

async function play(games) {
  const begun = await Promise.allSettled(games.map(async game => { game.status = {...await run(game.seat, `/run-test${languageOf(game.file)}`, game.test), state: 'running'}; }));
  for (const {reason} of begun) if (reason) throw reason;
  for (const shared = {}; !games.every(isOver); await new Promise(resolve => setTimeout(resolve, PAUSE))) {
    for (const game of games) {
      const before = game.status.state;
      game.status = await run(game.seat, `/run-test/status?id=${game.status.runId}`);
      const {state, stuck} = game.status;
      if (state === 'stuck' && before !== state) console.error(`${game.seat} is stuck in line ${stuck.line}: ${stuck.reason}`);
    }
    await connect(games, shared);
  }
  for (const {seat, status} of games) console.log(`${seat}: ${await ask(seat, `/run-test/report?id=${status.runId}`)}`);
  return games.every(({status}) => status.state === 'passed') ? 0 : 1;
}

main().then(code => process.exit(code), error => {
  console.error(error.message);
  process.exit(1);
});
