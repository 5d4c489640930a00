// fill.js [ADDRESSES [WORD]]: fills everything that a backend stores up to its limits, from so many addresses (20) with two
// accounts each. Then all of them read it. With WORD, only functions with that word in their name are used. Prints the
// backend's peak of memory, and its answers. More than 1 GB would end it on a small server.
const fs = require('node:fs');
const http = require('node:http');
const path = require('node:path');
const {execFileSync} = require('node:child_process');
const {Backend} = require('../../server/backend/backend');

const ADDRESSES = Number(process.argv[2]) || 20, WORD = process.argv[3] ?? '', ACCOUNTS = 2, CALLS = 8, READS = 3, MOST = 1024;  // the last: MB
const values = JSON.parse(execFileSync(process.execPath, [path.join(__dirname, 'forms.js')], {maxBuffer: 1 << 30, encoding: 'utf8'}));

let backend, peak = 0, worst = '', running = '';
const answers = new Map();  // the number of answers, by function and code

function ask(from, route, body, session) {
  const bytes = Buffer.from(JSON.stringify(body)), url = new URL(`${backend.url}/${route}`);
  const headers = {'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'Content-Type': 'application/json', 'Content-Length': bytes.length, ...session && {'X-Parse-Session-Token': session}};
  return new Promise(resolve => {
    const request = http.request(url, {method: 'POST', localAddress: from, headers, agent: false}, async response => {
      const parts = [];
      for await (const part of response) parts.push(part);
      try { resolve(JSON.parse(Buffer.concat(parts))); } catch { resolve({code: response.statusCode}); }
    });
    request.on('error', error => resolve({code: error.code})).end(bytes);
  });
}

class Player {
  constructor(address, number) {
    Object.assign(this, {address, number, ids: {}});
  }
  async call(name, more) {
    const {code = 'well', error = '', result} = await ask(this.address, `functions/${name}`, {...values[name], ...this.known(name), ...more}, this.session);
    const key = `${name} ${code}${code === 'well' ? '' : ` ${error.slice(0, 60)}`}`;
    answers.set(key, (answers.get(key) ?? 0) + 1);
    return result;
  }
  // Creates the records that must exist before a call is accepted.
  known(name) {
    const {level, league, world, script, file, user} = this.ids, object = name.startsWith('buildworld') ? world : name.includes('GameMode') ? script : level;
    const all = {
      level: name === 'SaveLevel_v6' ? undefined : level, levelId: level, levelIds: level && Array(1).fill(level), gameModes: name === 'SaveLevelGroup' ? ['FREESTYLE'] : name.startsWith('SaveLevel') ? [1] : [], gameModeData: {FREESTYLE: 1},
      levelGroupId: name === 'SaveLevelGroup' ? undefined : league, worldId: world, objectId: name.startsWith('SaveCommunity') ? undefined : object, replayFile: file, thumbnail: file, levelFile: file, iconFile: file, iconFileAdmin: file,
      gamemode: 'Freestyle', levelScore: 1000 + this.number, revision: 1, objectCount: 1, plotId: 'a', reportedUserObjectId: user, userObjectId: user, ownerObjectId: user, baseLevel: undefined, baseLevelId: '', basedOn: undefined,
      edition: String(Math.random()), ownId: String(Math.random()), runId: String(Math.random()), password: '', public: true, published: true, isPublished: true, isPublic: true, apiVersion: 1, name: `${'\u4e00'.repeat(50)}${Math.random()}`, logoUrl: undefined,
      inviteCode: '', kind: values[name].kind === 'mode' ? 'mode' : 'mode', filterOwner: name.startsWith('GetCommunity') ? '' : false, files: {}, search: '', sortBy: '', sortColumnName: '', internalFilters: [], communityScriptId: '', resetPeriodDays: 1, rotationStart: undefined,
      sessionKey: `${this.number} ${Math.floor(Math.random() * 4)}`, playerCount: 2, appVersion: '1', networkVersion: '1', userLiveryTruckId: '', zoZizizaEventId: '', sending: 1, columnKey: 'favoriteLevels', value: true, pictures: [], username: undefined, closed: false,
    };
    return Object.fromEntries(Object.entries(all).filter(([key]) => Object.hasOwn(values[name], key)));
  }
  async begin() {
    const username = `Filler ${this.number}`, {sessionToken, objectId} = await ask(this.address, 'users', {username, password: 'hunter2', email: `f${this.number}@example.org`});
    this.session = sessionToken;
    this.ids.user = objectId;
    const {name, url} = await ask(this.address, 'files/a.bin', 'x'.repeat(1000), this.session);
    this.ids.file = {__type: 'File', name, url};
    await this.call('RecordTosAcceptance_v1', {version: '1'});
    this.ids.level = (await this.call('SaveLevel_v6'))?.level.objectId;
    this.ids.script = (await this.call('SaveCommunityGameMode'))?.objectId;
    this.ids.league = (await this.call('SaveLevelGroup'))?.levelGroupId;
    this.ids.world = (await this.call('buildworld_create_v3'))?.objectId;
    await this.call('buildplot_define_v2', {assignedUserObjectId: '', maxObjects: 9});
  }
}

function watch() {
  if (backend.process.exitCode !== null || backend.process.signalCode) return;
  const {pid} = backend.process, children = fs.readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').trim().split(' ');
  for (const one of children) try {
    if (!fs.readFileSync(`/proc/${one}/cmdline`, 'utf8').includes('worker')) continue;
    const megabytes = Number(fs.readFileSync(`/proc/${one}/status`, 'utf8').match(/VmRSS:\s+(\d+)/)[1]) / 1024;
    if (megabytes > peak) [peak, worst] = [megabytes, running];
  } catch { /* it has ended meanwhile */ }
}

const GOES = /^(Delete|MarkUser|Admin|mp_|buildworld_(close|ban|restore|release)|buildplot_delete|ChangeUsername|LogIn|Reset|Request|Make|AI_|ReplayAI|ScriptAI|SetLevelHidden)/;
const reads = name => /^(Get|List|Load|Restore|Explore|Find|Check|buildworld_(list|load|roster|history)|buildplot_load|buildreport_list|VGCC_Get)/.test(name);

async function main() {
  backend = await Backend.start();
  setInterval(watch, 50).unref();
  const players = Array.from({length: ADDRESSES * ACCOUNTS}, (_, i) => new Player(`127.0.${100 + Math.floor(i / ACCOUNTS / 200)}.${1 + Math.floor(i / ACCOUNTS) % 200}`, i));
  running = 'the first records';
  await Promise.all(players.map(player => player.begin()));
  const names = Object.keys(values).filter(name => !GOES.test(name) && name.includes(WORD));
  for (const [some, times] of [[names.filter(name => !reads(name)), CALLS], [names.filter(reads), READS]]) for (const name of some) {
    const before = peak, began = Date.now();
    running = name;
    await Promise.all(players.flatMap(player => Array.from({length: times}, () => player.call(name))));
    if (peak > before + 50 || Date.now() - began > 10_000) console.log(`${name}: ${Math.round(peak)} MB, ${((Date.now() - began) / 1000).toFixed(1)} s`);
  }
  for (const [key, count] of [...answers].sort()) if (!key.includes(' well')) console.log(count, key);
  console.log(`At most ${Math.round(peak)} MB, during ${worst}`);
  await backend.stop();
  process.exitCode = peak > MOST ? 1 : 0;
}
main().catch(async error => { console.error(error); await backend?.stop(); process.exit(1); });
