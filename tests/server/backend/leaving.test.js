const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const DAY = 24 * 3600 * 1000;

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const call = (as, name, parameters) => backend.result(as, name, parameters);
const idOf = async as => (await backend.send('GET', 'users/me', undefined, as)).objectId;

test('who asks for it is gone after a week, with all that names them, and what others use stays', async () => {
  const [vera, otto] = await Promise.all(['Vera', 'Otto'].map(name => backend.join(name))), veraId = await idOf(vera);
  const content = {name: 'Pit', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9)};
  const save = async (as, more) => (await call(as, 'SaveLevel_v6', {...content, ...more})).level.objectId;
  const level = await save(vera, {isPublished: true}), draft = await save(vera, {name: 'Draft'}), ottos = await save(otto, {name: 'Hill', isPublished: true});
  const league = {levelIds: [level], gameModes: ['FREESTYLE'], displayName: 'Dusty', published: true}, {levelGroupId} = await call(vera, 'SaveLevelGroup', league);
  for (const [as, levelScore] of [[vera, 900], [otto, 500]]) {
    for (const on of [level, ottos]) await call(as, 'PostCommunityLevelScore_v8', {level: on, gamemode: 'Freestyle', levelScore});
    await call(as, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex: 0, levelScore, gamemode: 'Freestyle', limit: 10});
  }
  const duel = (await call(otto, 'SaveLevelGroup', {levelIds: [ottos], gameModes: ['FREESTYLE'], resetPeriodDays: 7})).levelGroupId;
  for (const [as, levelScore] of [[vera, 100], [otto, 500]])
    await call(as, 'SubmitLevelGroupRun_v3', {levelGroupId: duel, level: ottos, levelIndex: 0, levelScore, gamemode: 'Freestyle', limit: 10});
  await call(vera, 'ReviewLevel_v3', {level: ottos, rating: 4, review: 'Vera was here'});
  const {objectId: world} = await call(vera, 'buildworld_create_v3', {name: 'Town', baseLevelId: level, maxPlayers: 8});
  await call(vera, 'buildplot_define_v2', {worldId: world, plotId: 'a', assignedUserObjectId: await idOf(otto)});
  await call(vera, 'buildworld_close', {objectId: world});
  await call(vera, 'buildworld_close', await call(vera, 'buildworld_create_v3', {name: 'Hers alone', baseLevelId: '', maxPlayers: 8}));

  const user = {__type: 'Pointer', className: '_User', objectId: veraId}, words = {user, userPrompt: 'Vera'};
  const paint = async (className, more) => `classes/${className}/${(await backend.send('POST', `classes/${className}`, {...words, ...more}, 'master')).objectId}`;
  const texture = await paint('AITextureEvent', {tag: 'wall'}), poster = await paint('AIGenericEvent', {targetKey: 'poster'});
  const flag = await paint('AIGenericEvent', {targetKey: 'flag', truckName: 'Vera', selectedPills: {STYLE: {custom: 'Vera'}}});

  const archived = await paint('ZOZizizaEvent', {archivedAt: {__type: 'Date', iso: new Date(backend.now()).toISOString()}}), isPaintThere = async () => Boolean((await backend.send('GET', archived, undefined, 'master')).objectId);

  const wait = async days => {
    await backend.setClock(backend.now() + days * DAY);
    await backend.restart();  // accounts are deleted soon after the start, and then each hour
    for (let i = 0; i < 100 && (await backend.send('GET', `users/${veraId}`, undefined, 'master')).username; i++) await new Promise(resolve => setTimeout(resolve, 100));
  };
  await call(vera, 'MarkUserForDeletion', {emailOrUsername: 'Vera', password: 'hunter2'});
  await wait(6);
  assert.ok(await call(vera, 'ValidateAndUpdateUserVersion', {currentVersion: 7, utcOffsetMinutes: 0}));
  assert.ok(await isPaintThere(), 'whoever has archived paint can have it back for a week');
  await wait(6);
  assert.ok(!await isPaintThere());
  await call(vera, 'MarkUserForDeletion', {emailOrUsername: 'Vera', password: 'hunter2'});
  await wait(8);

  assert.equal((await backend.call('GetMyReplays_v1', {limit: 1}, vera)).code, 209);
  const {levels} = await call(otto, 'GetLevels_v7', {returnCount: 50, gameModes: ['FREESTYLE']});
  assert.deepEqual(levels.map(one => [one.Name, one.Owner?.username]).sort(), [['Hill', 'Otto'], ['Pit', undefined]]);
  assert.equal((await backend.call('GetLevel_v3', {level: draft}, otto)).code, 101);
  const [shownInLevels, shownOnTrucks, seenByHer] = await Promise.all([texture, flag, poster].map(one => backend.send('GET', one, undefined, 'master')));
  assert.deepEqual([shownInLevels.tag, shownOnTrucks.targetKey, seenByHer.code], ['wall', 'flag', 101]);
  for (const one of [shownInLevels, shownOnTrucks]) assert.ok(!JSON.stringify(one).includes('Vera') && !one.user);
  const board = await call(otto, 'GetLevelAllLeaderboardsData_v3', {levelId: level, gamemode: 'Freestyle', limit: 10});
  assert.deepEqual(board.map(row => [row.user.username, row.Rank]), [['Otto', 1]]);
  const {ownerName, revisions} = await call(otto, 'GetLevelGroup_v3', {levelGroupId});
  assert.deepEqual([ownerName, revisions.length], ['', 1]);
  const worlds = (await call(otto, 'buildworld_list_v2', {returnCount: 50})).worlds.map(one => [one.name, one.ownerName, one.closed]);
  assert.deepEqual(worlds, [['Town', 'Otto', true]], 'who builds there can open it again');
  await call(otto, 'buildplot_define_v2', {worldId: world, plotId: 'b', assignedUserObjectId: veraId});  // as the world's files still say
  assert.deepEqual((await call(otto, 'buildplot_load_v2', {worldId: world})).map(plot => plot.assignedUserName), ['Otto', '']);
  assert.equal(backend.sql('SELECT count(*) FROM "BuildWorld"'), '1');
  assert.equal((await call(otto, 'CountLevelReviews_v2', {level: ottos})), 0);
  assert.equal((await call(otto, 'ClaimLevelGroupReward', {levelGroupId: duel, claimId: 'won'})).rank, 1, 'he has beaten her');
});

test('whoever comes back in whatever way keeps the account, and their game is told once', async () => {
  const who = {emailOrUsername: 'Nora', password: 'hunter2'};
  let nora = await backend.join('Nora');
  const code = async () => (await call('master', 'MakePasswordResetCode', {emailOrUsername: 'Nora'})).code;
  const logIn = async () => { nora = await call(undefined, 'LogInAsyncCaseInsensitive', who); };
  const ways = {
    'by the game': logIn,
    'by the plain protocol': async () => { assert.ok((await backend.send('POST', 'login', {username: 'Nora', password: who.password}, 'master')).sessionToken); },
    'with a session that is still good': () => {},
    'by a new password': async () => {
      await call(undefined, 'ResetPasswordWithCode', {emailOrUsername: 'Nora', code: await code(), newPassword: who.password = 'hunter3'});
      assert.equal(backend.sql(`SELECT "deletionMarkedAt" IS NULL FROM "_User" WHERE username = 'Nora'`), 't');
      await logIn();
    },
  };
  for (const [way, comeBack] of Object.entries(ways)) {
    await call(nora, 'MarkUserForDeletion', who);
    await comeBack();
    if (way !== 'with a session that is still good') assert.equal(backend.sql(`SELECT "deletionMarkedAt" IS NULL FROM "_User" WHERE username = 'Nora'`), 't', way);
    const isTold = async () => Boolean((await call(nora, 'ValidateAndUpdateUserVersion', {currentVersion: 7, utcOffsetMinutes: 0})).deletionMarkedAt);
    assert.deepEqual([await isTold(), await isTold()], [true, false], way);
  }
});

test('whoever leaves can give nobody more worlds than they have room for', async () => {
  const [stranger, ida] = [await backend.join('Stranger'), await backend.join('Ida')], assignedUserObjectId = await idOf(ida);
  for (let i = 0; i < 12; i++) {
    const {objectId: worldId} = await call(stranger, 'buildworld_create_v3', {name: `Junk ${i}`, baseLevelId: '', maxPlayers: 8});
    await call(stranger, 'buildplot_define_v2', {worldId, plotId: 'a', assignedUserObjectId});
    if (i === 5) await call(ida, 'buildworld_create_v3', {name: 'Idaville', baseLevelId: '', maxPlayers: 8});
  }
  backend.sql(`UPDATE "BuildWorld" SET "updatedAt" = "updatedAt" - interval '8 days' WHERE name LIKE 'Junk %'`);
  backend.sql(`UPDATE "_User" SET "deletionMarkedAt" = to_timestamp(${backend.now() / 1000}) - interval '8 days' WHERE username = 'Stranger'`);
  await backend.restart();
  for (let i = 0; i < 100 && backend.sql(`SELECT 1 FROM "_User" WHERE username = 'Stranger'`); i++) await new Promise(resolve => setTimeout(resolve, 100));
  const worlds = (await call(ida, 'buildworld_list_v2', {returnCount: 50})).worlds.filter(one => one.ownerName === 'Ida').map(one => one.name);
  assert.deepEqual([worlds.length, worlds[0]], [11, 'Idaville']);
});
