// Accounts are free, so a stranger may have made many, for which no limit counts any more. Each test has fifty from one or two
// addresses, and somebody else who mustn't notice them.
const assert = require('node:assert/strict');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const PLAYERS = 8, STRANGERS = ['192.0.2.1', '198.51.100.2'], ANNAS = '203.0.113.3';

let backend, anna, crowd, mayPaint;
before(async () => {
  // A painter that waits until it may go on
  const painter = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'painter-')), 'paint');
  mayPaint = `${painter}_now`;
  fs.writeFileSync(painter, `#!/bin/sh\ncat > /dev/null; until [ -e "${mayPaint}" ]; do sleep 0.1; done; sleep 0.5; exit 1\n`, {mode: 0o755});
  process.env.GRAVELMAW_PROXY = '127.0.0.1';  // so a header can name the sender's address
  process.env.GRAVELMAW_LANGUAGE_MODEL = 'http://127.0.0.1:9/ key';  // never asked here
  process.env.GRAVELMAW_PAINTER = painter;
  backend = await Backend.start();
  anna = await backend.join('Anna');
  crowd = [];
  for (let i = 0; i < 50; i++)  // some at a time, over days
    crowd.push((await backend.send('POST', 'users', {username: `Stranger ${i}`, password: 'hunter2', email: `s${i}@example.org`}, undefined, {'X-Forwarded-For': `10.0.${i}.1`})).sessionToken);
});
after(() => backend.stop());

const from = (address, as, name, parameters) => backend.send('POST', `functions/${name}`, parameters, as, {'X-Forwarded-For': address});
// Everybody in the crowd calls the function `times` times. Returns how many calls weren't refused.
async function all(times, name, parameters, isHeard = ({code}) => code === undefined, addresses = STRANGERS) {
  let heard = 0;
  for (const [i, one] of crowd.entries()) {
    const answers = await Promise.all(Array.from({length: times}, (_, n) => from(addresses[i % addresses.length], one, name, parameters(i, n))));
    heard += answers.filter(isHeard).length;
  }
  return heard;
}

test('a crowd guesses at codes of leagues no more than the players of its address, and whoever has joined one still gets in', async () => {
  const content = {name: 'Canyon', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  const level = (await backend.result(anna, 'SaveLevel_v6', content)).level.objectId;
  const {inviteCode, levelGroupId} = await backend.result(anna, 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], groupName: 'Ours', published: false});
  const enter = async (address, as) => (await from(address, as, 'GetLevelGroup_v3', {inviteCode})).result.levelGroupId;
  const ben = await backend.join('Ben');
  assert.equal(await enter(STRANGERS[0], ben), levelGroupId);

  await all(9, 'GetLevelGroup_v3', (i, n) => ({inviteCode: `Z${i % 10}${n}Z`}));
  for (const [i, one] of crowd.entries()) assert.equal(await enter(STRANGERS[i % 2], one), undefined);
  assert.equal(await enter(STRANGERS[0], ben), levelGroupId);
  assert.equal(await enter(ANNAS, await backend.join('Carl')), levelGroupId);
});

test('a crowd keeps no friends out of a world, whether they have been there before or not', async () => {
  const [dora, eli] = [await backend.join('Dora'), await backend.join('Eli')];
  const {objectId} = await backend.result(anna, 'buildworld_create_v3', {name: 'Home', maxPlayers: 8, password: 'mudpie'});
  const join = async (address, as, password) => (await from(address, as, 'buildworld_join_v3', {objectId, password})).result?.objectId;
  assert.equal(await join(ANNAS, dora, 'mudpie'), objectId);
  const guesses = await all(10, 'buildworld_join_v3', (i, n) => ({objectId, password: `${i} ${n}`}), ({error}) => error === 'That password is wrong.');
  assert.ok(guesses <= 2 * 10 * PLAYERS, `${guesses}`);
  assert.equal(await join(ANNAS, eli, 'mudpie'), objectId, 'for the first time');

  await backend.result(anna, 'buildworld_updateSettings_v2', {objectId, password: 'newone'});
  assert.equal(await join(STRANGERS[0], dora, 'newone'), objectId, 'and she even sits among them');
  assert.equal(await join(ANNAS, dora, 'mudpie'), objectId, 'she needs no password any more');
});

test('a crowd fills the list of worlds no more than the players of its address', async () => {
  const {objectId} = await backend.result(anna, 'buildworld_create_v3', {name: 'Quiet valley', maxPlayers: 8});
  assert.equal(await all(3, 'buildworld_create_v3', (i, n) => ({name: `Buy ${i} ${n}`, maxPlayers: 8})), 3 * crowd.length);
  const {worlds} = await backend.result(await backend.join('Gus'), 'buildworld_list_v2', {returnCount: 100});
  const place = worlds.findIndex(one => one.objectId === objectId);
  assert.equal(place, 2 * 3 * PLAYERS);
});

test('a crowd that reports somebody hides nobody else\'s report', async () => {
  const {objectId: worldId} = await backend.result(anna, 'buildworld_create_v3', {name: 'Court', maxPlayers: 8});
  const {objectId: reportedUserObjectId} = await backend.send('GET', 'users/me', undefined, anna);
  const report = (address, as, reason) => from(address, as, 'buildreport_create', {worldId, reportedUserObjectId, reason});
  assert.equal((await report(ANNAS, await backend.join('Hal'), 'He rams')).code, undefined);
  for (const one of crowd) await report(STRANGERS[0], one, 'Noise');
  backend.sql(`
    INSERT INTO "BuildReport" ("objectId", "createdAt", "worldId", reported, reporter, "sentFrom", reason, resolved)
    SELECT "objectId" || n, now(), "worldId", reported, reporter || n, "sentFrom", reason, resolved FROM "BuildReport", generate_series(1, 9) n WHERE reason = 'Noise'`);
  const reports = await backend.result(anna, 'buildreport_list', {worldId, includeResolved: false});
  assert.ok(reports.some(({reason}) => reason === 'He rams'));
});

// A server that the player has visited may know the name of her machine.
test('a crowd that guesses at a password locks out neither its player at home nor on a new machine', async () => {
  const login = (address, password, machine = 'annas-machine') =>
    backend.send('POST', 'functions/LogInAsyncCaseInsensitive', {emailOrUsername: 'Anna', password}, undefined, {'X-Forwarded-For': address, 'X-Parse-Installation-Id': machine});
  assert.ok((await login(ANNAS, 'hunter2')).result);
  for (const address of STRANGERS) for (let i = 0; i < 15; i++) {
    await Promise.all(Array.from({length: 10}, (_, n) => login(address, 'guess', n % 2 ? 'annas-machine' : `machine-${n}`)));
    await backend.setClock(backend.now() + 16 * 60_000);
  }
  for (const machine of ['annas-machine', 'another']) assert.match((await login(STRANGERS[0], 'hunter2', machine)).error, /Too many/);
  for (const [address, machine] of [[ANNAS, 'annas-machine'], [ANNAS, 'new'], ['203.0.113.99', 'new']]) assert.ok((await login(address, 'hunter2', machine)).result, address);
});

test('a crowd orders as many pictures as the players of its address, and others wait for one or two of them', async () => {
  const order = {userPrompt: 'flames', promptType: 'design', prefabName: 'livery_pickup_1', liveryObjectId: 'x', disabledToggles: []};
  const answers = await Promise.all(crowd.flatMap((one, i) => [0, 1, 2].map(n => from(STRANGERS[0], one, 'AI_CreateLivery', {...order, requestId: `${i} ${n}`}))));
  assert.equal(answers.filter(({result}) => result?.ktx2WaitUrl).length, 3 * PLAYERS);
  const {ktx2WaitUrl} = (await from(ANNAS, anna, 'AI_CreateLivery', {...order, requestId: 'annas'})).result;
  fs.writeFileSync(mayPaint, '');
  await fetch(ktx2WaitUrl);
  assert.ok(Number(backend.sql(`SELECT count(*) FROM "ZOZizizaEvent" WHERE status = 'running'`)) > 2 * PLAYERS, 'the crowd still waits');
});

test('a crowd rates a level no more than the players of its address', async () => {
  const content = {name: 'Quarry', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  const level = (await backend.result(anna, 'SaveLevel_v6', content)).level.objectId;
  for (const time of ['first', 'again']) assert.equal(await all(1, 'ReviewLevel_v3', i => ({level, rating: 1, review: `${time} ${i}`})), 2 * PLAYERS, time);
  assert.equal((await from(ANNAS, await backend.join('Fay'), 'ReviewLevel_v3', {level, rating: 5})).code, undefined);
});

test('a crowd that drives on a level makes it neither famous nor impossible to delete', async () => {
  const content = {name: 'Gorge', gameModes: [1], gameModeData: {DRAGRACE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  const level = (await backend.result(anna, 'SaveLevel_v6', content)).level.objectId;
  assert.equal(await all(3, 'PostCommunityLevelScore_v8', () => ({level, gamemode: 'Drag', levelScore: 0})), 3 * crowd.length);
  assert.equal((await backend.result(anna, 'GetLevel_v3', {level})).HighestPlayCount, 2 * 5 * PLAYERS);
  assert.equal(await backend.result(anna, 'DeleteLevel_v3', {level}), true);

  const script = {kind: 'mode', name: 'Tag', source: 'void OnModeStart() {}', apiVersion: 1, isPublished: true}, {objectId} = await backend.result(anna, 'SaveCommunityGameMode', script);
  await all(3, 'IncrementGameModeUsed', () => ({objectId}));
  assert.equal((await backend.result(anna, 'GetCommunityGameMode', {objectId})).UseCount, 2 * 5 * PLAYERS);
});

test('a crowd that publishes all day buries nobody else\'s new level, league or replay', async () => {
  const publish = (address, as) => from(address, as, 'SaveLevel_v6', {name: 'New', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true});
  const share = async (address, as, ownId) => {
    const header = {'X-Forwarded-For': address}, {name, url} = await backend.send('POST', 'files/run.bin', 'x', as, header);
    await from(address, as, 'RecordTosAcceptance_v1', {version: '1'});
    return from(address, as, 'SaveReplay_v1', {replayFile: {__type: 'File', name, url}, ownId, public: true});
  };
  const found = (address, as, level) => from(address, as, 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], groupName: 'New', published: true});
  const level = (await publish(ANNAS, anna)).result.level.objectId, own = {level, league: (await found(ANNAS, anna, level)).result.levelGroupId, replay: (await share(ANNAS, anna, 'annas')).result.objectId};
  for (const one of crowd) await found(STRANGERS[0], one, (await publish(STRANGERS[0], one)).result.level.objectId), await share(STRANGERS[0], one, 'x');
  const {levels} = await backend.result(anna, 'GetLevels_v7', {returnCount: 100, gameModes: ['FREESTYLE']}), {replays} = await backend.result(anna, 'ExploreReplays_v1', {days: 1});
  const {levelGroups} = await backend.result(anna, 'GetLevelGroups', {returnCount: 100});
  const places = [levels.findIndex(one => one.objectId === own.level), replays.findIndex(one => one.objectId === own.replay), levelGroups.findIndex(one => one.objectId === own.league)];
  assert.ok(places.every(place => place <= 3 * PLAYERS) && !places.includes(-1), `${places}`);
});

test('a crowd lists as many sessions as the players of its address, also if it moves them to another one', async () => {
  const beat = (address, as, sessionKey) => from(address, as, 'PostSessionHeartbeat_v2', {sessionKey, playerCount: 1, maxPlayers: 8, appVersion: '1', kind: 'lobby', open: true, listed: true});
  const listed = async () => (await from(ANNAS, anna, 'ListSessions_v2', {appVersion: '1'})).result.sessions.length;
  await Promise.all(crowd.map((one, i) => beat(STRANGERS[0], one, `first ${i}`)));
  assert.equal(await listed(), 2 * PLAYERS);
  await Promise.all(crowd.map((one, i) => beat(STRANGERS[1], one, `first ${i}`)));
  await Promise.all(crowd.map((one, i) => beat(STRANGERS[0], one, `second ${i}`)));
  assert.equal(await listed(), 2 * 2 * PLAYERS);
});

test('a crowd asks the assistant for as much at once as the players of its address', async () => {
  const answers = await Promise.all(crowd.flatMap(one => [0, 1, 2].map(() => from(STRANGERS[0], one, 'ScriptAI_Start', {op: 'create'}))));
  assert.equal(answers.filter(({result}) => result?.jobId).length, 3 * PLAYERS);
});

test('a crowd that saves levels at once gets no more of the disk than the players of its address', async () => {
  const MB = 1 << 20, level = {name: 'Heap', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(MB), levelDataBytesBinary: bytes(9), isPublished: true};
  const save = one => from(STRANGERS[1], one, 'SaveLevel_v6', level);
  assert.equal((await save(crowd[0])).code, undefined);
  const disk = fs.statfsSync(backend.folder), share = Math.min(disk.blocks * disk.bsize / 20, 4 * 2 ** 30);
  backend.sql(`UPDATE "_User" SET "publishedBytes" = ${Math.floor(share * PLAYERS - 5.5 * MB)} WHERE username = 'Stranger 0'`);  // five more fit
  const answers = await Promise.all(crowd.slice(1).map(save));
  assert.equal(answers.filter(({code}) => code === undefined).length, 5);
});
