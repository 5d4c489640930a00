// Tests what happens when the disk fills up. It creates a disk of its own, so only root can run it.
const assert = require('node:assert/strict');
const {execFileSync} = require('node:child_process');
const fs = require('node:fs');
const http = require('node:http');
const os = require('node:os');
const path = require('node:path');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const UPLOADS = 'files', MB = 1 << 20, DAY = 24 * 3600 * 1000;
const disk = path.join(os.tmpdir(), `disk_${process.pid}`);
const options = {skip: process.getuid() !== 0 && 'only root can make a small disk'};
let backend, anna;

before(async () => {
  if (options.skip) return;
  fs.mkdirSync(disk);
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=700m', 'none', disk]);
  backend = await Backend.start(path.join(disk, 'b'));
  anna = await backend.join('Anna');
});
after(() => {
  backend?.process.kill('SIGKILL');
  if (!options.skip) execFileSync('umount', ['-l', disk]), fs.rmdirSync(disk);
});

const upload = (name, size) => backend.send('POST', `files/${name}`, new Uint8Array(size), anna);
function leave(room) {
  fs.rmSync(path.join(disk, 'filler'), {force: true});
  const {bavail, bsize} = fs.statfsSync(disk);
  execFileSync('fallocate', ['-l', String(bavail * bsize - room), path.join(disk, 'filler')]);
}

test('one account cannot fill the disk', options, async () => {
  let sent = 0;
  while (sent < 30 && (await upload('a.bin', 20 * MB).catch(() => ({}))).status === 201) sent++;
  const {bavail, bsize} = fs.statfsSync(disk);
  assert.ok(sent > 1 && bavail * bsize > 300 * MB, `${sent} files, ${bavail * bsize / MB} MB are left`);
  const ben = await backend.join('Ben');
  assert.equal((await backend.send('POST', 'files/b.bin', new Uint8Array(5 * MB), ben)).status, 201);
});

test('nor can many accounts of one address', options, async () => {
  for (let i = 0; i < 8; i++) {
    const one = await backend.join(`Number ${i}`);
    while ((await backend.send('POST', 'files/c.bin', new Uint8Array(10 * MB), one).catch(() => ({}))).status === 201);
  }
  const {bavail, bsize} = fs.statfsSync(disk);
  assert.ok(bavail * bsize > 256 * MB + 100 * MB, `${bavail * bsize / MB} MB are left`);
});

test('nor do small files', options, async () => {
  await backend.setClock(backend.now() + DAY);  // on the next day, players can upload as much again
  const small = new Uint8Array(250 << 10), accounts = await Promise.all(Array.from({length: 4}, (_, i) => backend.join(`Small ${i}`)));
  const before = fs.statfsSync(disk).bavail * fs.statfsSync(disk).bsize;
  const fill = async one => {
    while ((await backend.send('POST', 'files/d.bin', small, one).catch(() => ({}))).status === 201);
  };
  await Promise.all(accounts.map(fill));
  const {bavail, bsize} = fs.statfsSync(disk);
  assert.ok(bavail * bsize > before / 2, `${bavail * bsize / MB} of ${before / MB} MB are left`);
  const files = path.join(disk, 'b', UPLOADS);
  for (const name of fs.readdirSync(files)) if (name.endsWith('_d.bin')) fs.rmSync(path.join(files, name));
  await backend.setClock(Date.now());
});

test('what a maker has published counts for good, and old drafts make room for more if the maker agrees', options, async () => {
  await backend.setClock(backend.now() + 2 * DAY);
  const mia = await backend.join('Mia');  // she can upload 35 MB
  const save = (isPublished, level, dropsDrafts = true) => backend.call('SaveLevel_v6', {
    level, dropsDrafts, revisionText: 'Before the big change', name: 'Pit', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(5 * MB), levelDataBytesBinary: bytes(MB), isPublished}, mia);
  const publish = async level => {
    let count = 0, answer;
    while (!(answer = await save(true, level)).error) count++;
    assert.match(answer.error, /share/);
    return count;
  };
  const revisions = async level => (await backend.call('GetRevisions', {level, levelEditorVersion: 99, limit: 9}, mia)).result.map(one => one.isPublished);
  const [draft, level] = [(await save(false)).result.level.objectId, (await save(true)).result.level.objectId];
  for (let i = 0; i < 2; i++) await backend.setClock(backend.now() + DAY / 24), await save(false, level);
  assert.ok((await save(true, level, false)).result.level);
  const {result: {drops}} = await save(true, level, false);
  assert.deepEqual([drops[0], (await revisions(level)).length], [{note: 'Before the big change', level: 'Pit'}, 4], 'nothing has gone yet');
  assert.match((await save(true, level, null)).error, /share/, 'older games cannot ask');
  await backend.setClock(backend.now() + DAY);
  assert.equal(await publish(level), 2);
  assert.deepEqual([await revisions(level), await revisions(draft)], [[true, true, true, true], [false]]);
  await backend.call('DeleteLevel_v3', {level}, mia);
  assert.equal(await publish(), 0, 'others may have driven there');
  await backend.setClock(Date.now());
});

test('on a full disk uploads end first, then records, and players still come in and read', options, async () => {
  const script = {name: 'Tag', source: 'class Tag {}', kind: 'mode', isPublished: true};
  leave(200 * MB);
  assert.match((await upload('a.bin', 100)).error, /full|room/);
  assert.ok((await backend.call('SaveCommunityGameMode', script, anna)).result);
  leave(60 * MB);
  assert.match((await backend.call('SaveCommunityGameMode', script, anna)).error, /full|room/);
  assert.equal(await backend.join('Carl'), undefined);
  const {result: session} = await backend.call('LogInAsyncCaseInsensitive', {emailOrUsername: 'Anna', password: 'hunter2'});
  assert.equal((await backend.call('GetCommunityGameModes', {kind: 'mode', returnCount: 9, apiVersion: 1}, session)).result.modes.length, 1);
  leave(450 * MB);
  assert.equal((await backend.call('SaveGame', {name: 'a', data: bytes(9)}, anna)).status, 200);
});

test('a full disk keeps no owner out of their world, open or closed', options, async () => {
  const {result: {objectId}} = await backend.call('buildworld_create_v3', {name: 'Mudtown', maxPlayers: 4}, anna), worldId = objectId;
  leave(30 * MB);
  const enter = async () => {
    assert.equal((await backend.call('buildworld_join_v3', {objectId}, anna)).result?.name, 'Mudtown');
    const {role, closed} = (await backend.call('buildworld_announce_v2', {worldId, fusionId: 1}, anna)).result;
    assert.deepEqual([role, closed], ['owner', false]);
  };
  await enter();
  backend.sql(`UPDATE "BuildWorld" SET closed = true WHERE "objectId" = '${worldId}'`);
  await enter();
  leave(450 * MB);
});

test('whatever a player has kept counts, and a career always has room', options, async () => {
  const tom = await backend.join('Tom'), {objectId} = await backend.send('GET', 'users/me', undefined, tom);
  const save = (name, more) => backend.call(name, more, tom), post = () => save('VGCC_ReportContent', {contentClassName: 'Replay', objectId: 'x', reportList: ['spam']});
  assert.ok((await post()).result);
  for (const kind of ['recorded', 'uploaded']) backend.sql(`INSERT INTO "_Counts" VALUES ('${kind} ${objectId}', ${2 ** 30}, ${backend.now() + DAY - 60_000}) ON CONFLICT (id) DO UPDATE SET count = excluded.count`);
  // The limit applies only after a second, when the processes have exchanged their counts.
  for (let i = 0; i < 30 && (await post()).result; i++) await new Promise(resolve => setTimeout(resolve, 200));
  assert.match((await post()).error, /all for today/);
  assert.equal((await save('SaveGame', {name: 'a', data: bytes(MB)})).status, 200);
  leave(200 * MB);
  assert.equal((await save('SaveGame', {name: 'b', data: bytes(MB)})).status, 200, 'nor do the uploads of others fill its place');
  leave(450 * MB);
});

test('files that no record names go after an hour, and all others stay', options, async () => {
  backend.sql('DELETE FROM "_Counts"');  // otherwise the uploads of the first test would still count
  const names = ['kept replay.bin', 'ghost.bin', 'poster.png', 'logo.png', 'next logo.png', 'unused.bin', 'fresh.bin'], files = await Promise.all(names.map(name => upload(name, 100)));
  const [replay, ghost, poster, logo, nextLogo, unused, fresh] = files, call = (name, parameters) => backend.call(name, parameters, anna);
  await call('SaveReplay_v1', {replayFile: {__type: 'File', name: replay.name, url: replay.url}});
  await call('SetPosterAssignments', {assignments: {wall: {eventId: '', url: poster.url, updatedAt: ''}}});
  const content = {name: 'Pit', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  const {result: {level}} = await call('SaveLevel_v6', content), league = {levelIds: [level.objectId], gameModes: ['FREESTYLE'], published: true, resetPeriodDays: 7};
  const {result: {levelGroupId}} = await call('SaveLevelGroup', {...league, logoUrl: logo.url});
  const run = {level: level.objectId, gamemode: 'Freestyle', levelScore: 500}, {result: {replayBoards: boards}} = await call('PostCommunityLevelScore_v8', run);
  await call('AttachLeaderboardReplay_v1', {...run, boards, replayFile: {__type: 'File', name: ghost.name, url: ghost.url}});
  await call('SaveLevelGroup', {...league, levelGroupId, logoUrl: nextLogo.url});  // the new logo waits for the next season
  // Searching through all of these takes longer than a query may.
  const long = {name: 'Long', source: 'x', kind: 'mode', files: {'a.txt': '0123456789abcdef'.repeat(16_000)}};
  for (const who of [anna, await backend.join('Dora')]) for (let i = 0; i < 50; i++) assert.equal((await backend.call('SaveCommunityGameMode', long, who)).error, undefined);

  // Somebody has written a million texts that look like names of files.
  const marks = (row, count) => `(SELECT jsonb_agg(md5('${row}' || one) || '_') FROM generate_series(1, ${count}) one)`;
  for (let i = 0; i < 20; i++) backend.sql(`INSERT INTO "ContentReport" ("objectId", reasons) VALUES ('marks ${i}', ${marks(i, 50_000)})`);

  const hoursAgo = Date.now() / 1000 - 3 * 3600, folder = path.join(backend.folder, UPLOADS), left = () => fs.readdirSync(folder).map(decodeURIComponent);
  for (const name of fs.readdirSync(folder)) if (name !== fresh.name) fs.utimesSync(path.join(folder, name), hoursAgo, hoursAgo);
  await backend.restart();
  for (let i = 0; i < 600 && left().includes(unused.name); i++) await new Promise(resolve => setTimeout(resolve, 100));
  assert.deepEqual(files.filter(one => !left().includes(one.name)), [unused]);
  const [worker] = fs.readFileSync(`/proc/${backend.process.pid}/task/${backend.process.pid}/children`, 'utf8').trim().split(' ').map(id => fs.readFileSync(`/proc/${id}/status`, 'utf8'))
    .filter(status => /^Name:\s+node/.test(status));
  assert.ok(Number(worker.match(/VmHWM:\s+(\d+)/)[1]) < 280 << 10, worker);
  backend.sql(`DELETE FROM "ContentReport" WHERE "objectId" LIKE 'marks %'`);
});

test('nor do many accounts of one address publish without end', options, async () => {
  const gus = await backend.join('Gus');
  const save = () => backend.call('SaveLevel_v6', {name: 'Pit', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(MB), levelDataBytesBinary: bytes(1000), isPublished: true}, gus);
  const hasPublished = address => backend.sql(`UPDATE "_User" SET "publishedBytes" = ${300 * MB}, "savesFrom" = '${address}' WHERE username = 'Anna'`);
  hasPublished('127.0.0.1');
  assert.match((await save()).error, /your address/);
  hasPublished('10.0.0.1');
  assert.equal((await save()).error, undefined);

  await backend.join('Lea');
  const isThere = () => backend.sql(`SELECT 1 FROM "_User" WHERE username = 'Lea'`);
  backend.sql(`UPDATE "_User" SET "publishedBytes" = ${300 * MB}, "savesFrom" = '127.0.0.1', "deletionMarkedAt" = now() - interval '8 days' WHERE username = 'Lea'`);
  await backend.restart();  // accounts are deleted soon after the start
  for (let i = 0; i < 100 && isThere(); i++) await new Promise(resolve => setTimeout(resolve, 100));
  assert.match((await save()).error, /your address/, 'what Lea has published is still there');
});

test('what a world keeps counts for its owner, and its old checkpoints make room, but never the last ones', options, async () => {
  const [vera, friend] = [await backend.join('Vera'), await backend.join('Wim')], build = bytes(11 * MB);
  const {result: {objectId}} = await backend.call('buildworld_create_v3', {name: 'Hilltown', maxPlayers: 4}, vera);
  backend.sql(`UPDATE "BuildWorld" SET trusted = to_jsonb(ARRAY(SELECT "objectId" FROM "_User" WHERE username = 'Wim')) WHERE "objectId" = '${objectId}'`);
  const named = () => backend.sql(`SELECT state FROM "BuildCheckpoint" WHERE "worldId" = '${objectId}' ORDER BY "createdAt"`).split('\n'), first = [];
  let beforeRestore;
  await backend.setClock(backend.now() + DAY);
  for (let revision = 1; revision <= 9; revision++) {
    assert.deepEqual((await backend.call('buildworld_saveState_v2', {objectId, revision, dataBytes: build}, revision % 2 ? vera : friend)).result, {ok: true, revision});
    if (revision === 2) {
      first.push(...named());
      const [{checkpointId}] = (await backend.call('buildworld_history', {worldId: objectId}, vera)).result;
      await backend.call('buildworld_loadCheckpoint', {worldId: objectId, checkpointId, additions: true}, vera);
      beforeRestore = named().at(-1);
    }
    await backend.setClock(backend.now() + DAY);
  }
  assert.equal(new Set(named()).size, 5);
  assert.ok(!named().includes(first[0]), 'the oldest goes first');
  assert.ok(named().includes(beforeRestore), 'what stood before a restore stays');
  const there = fs.readdirSync(path.join(backend.folder, UPLOADS)).map(decodeURIComponent);
  assert.ok(named().every(name => there.includes(name)) && !there.includes(first[0]));
  // Whoever is refused before all is sent may lose the line before they hear the answer.
  const send = (who, tries = 5) => backend.send('POST', 'files/e.bin', new Uint8Array(15 * MB), who).catch(error => tries > 1 ? send(who, tries - 1) : Promise.reject(error));
  assert.match((await send(vera)).error, /your share/);
  assert.equal((await send(friend)).status, 201, 'what he has built there is hers');
  assert.equal((await backend.call('SaveGame', {name: 'a', data: bytes(MB)}, vera)).status, 200);
});

test('a disk with room for few more files is full, and careers still have theirs', options, async () => {
  const {files, ffree} = fs.statfsSync(disk), mayHold = count => execFileSync('mount', ['-o', `remount,size=700m,nr_inodes=${count}`, disk]);
  assert.equal((await upload('tiny.bin', 1)).status, 201);
  assert.ok(Number(backend.sql('SELECT min(bytes) FROM "KeptFile"')) > 10_000, 'a tiny file takes the place of another one');
  mayHold(Math.ceil(1.3 * (files - ffree)));
  assert.match((await upload('tiny.bin', 1)).error, /full|room/);
  assert.equal((await backend.call('SaveGame', {name: 'a', data: bytes(9)}, anna)).status, 200);
  mayHold(files);
});

// To games, a status from 500 on only means that the server has some trouble.
test('however full the disk is, games learn that a file has no room', options, async () => {
  for (const left of [150 * MB, 10 * MB]) {
    leave(left);
    const {status, code} = await upload('late.krbr', 1000);
    assert.ok(status < 500 && [130, 155].includes(code), `${left}: ${status}, ${code}`);
  }
  leave(450 * MB);
});

test('careers that never come whole leave room for those of others', options, async () => {
  const stranger = await backend.join('Stan'), {port, pathname} = new URL(backend.url);
  leave(150 * MB);
  const held = Array.from({length: 4}, () => http.request({port, path: `${pathname}/functions/SaveGame`, method: 'POST', localAddress: '127.0.0.9', headers: {
    'X-Parse-Application-Id': backend.id, 'X-Parse-Windows-Key': backend.key, 'X-Parse-Session-Token': stranger, 'Content-Length': 21 * MB,
  }}).on('error', () => {}));
  for (const one of held) one.write(Buffer.alloc(20 * MB, ' '));
  await new Promise(resolve => setTimeout(resolve, 2000));
  assert.equal((await backend.call('SaveGame', {name: 'a', data: bytes(MB)}, anna)).status, 200);
  for (const one of held) one.destroy();
  leave(450 * MB);
});
