const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const DAY = 24 * 3600 * 1000;

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

async function call(as, name, parameters) {
  const {result, code, error} = await backend.call(name, parameters, as);
  assert.equal(code, undefined, `${name}: ${error}`);
  return result;
}
const refused = async (as, name, parameters) => (await backend.call(name, parameters, as)).code;

async function publish(owner, name) {
  const content = {name, gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
  return (await call(owner, 'SaveLevel_v6', content)).level.objectId;
}

test('a league is played, climbed, paid once, and begins anew', async () => {
  const [anna, ben, cleo] = await Promise.all(['Anna', 'Ben', 'Cleo'].map(name => backend.join(name)));
  const levels = [await publish(anna, 'Canyon'), await publish(anna, 'Quarry')];
  assert.equal(await refused(anna, 'SaveLevelGroup', {levelIds: levels, gameModes: ['Freestyle']}), 142);
  const {levelGroupId, inviteCode} = await call(anna, 'SaveLevelGroup',
    {levelIds: [...levels, levels[0]], gameModes: ['FREESTYLE', 'DRAGRACE', 'FREESTYLE'], displayName: 'Dusty', published: true, resetPeriodDays: 1, rotationAnchorMs: Date.now() - DAY / 2});
  assert.match(inviteCode, /^[A-Z0-9]{4}$/);
  assert.equal(await refused(ben, 'SaveLevelGroup', {levelGroupId, levelIds: levels, gameModes: ['Freestyle', 'Drag']}), 119);

  const league = await call(ben, 'GetLevelGroup_v3', {inviteCode: inviteCode.toLowerCase()});
  assert.deepEqual([league.levelGroupId, league.ownerName, league.revisions.length, league.revisions[1].level.Name, league.currentLevelIndex],
                   [levelGroupId, 'Anna', 3, 'Quarry', 0]);
  assert.deepEqual(await call(ben, 'GetLevelGroup_v3', {inviteCode: 'NONE'}), {});

  const run = (as, levelIndex, levelScore, more = {}) => call(as, 'SubmitLevelGroupRun_v3',
    {levelGroupId, level: levels[levelIndex % 2], levelIndex, levelScore, gamemode: levelIndex % 2 ? 'Drag' : 'Freestyle', limit: 10, ...more});
  assert.equal((await run(ben, 0, 500)).firstRun, true);
  await run(cleo, 0, 700);
  const again = await run(ben, 0, 900, {runId: 'a'.repeat(32)});
  assert.deepEqual([again.isPersonalBest, again.firstRun, again.placesMovedUp, again.stageRank, again.stageTotal], [true, false, 1, 1, 2]);
  assert.deepEqual(await run(ben, 0, 900, {runId: 'a'.repeat(32)}), again, 'sent again, it is the same run');
  assert.equal((await run(cleo, 1, 20_000)).stageRank, 1);
  assert.equal((await run(ben, 1, 0, {forfeited: true})).currentLevelIndex, 1);
  assert.equal(await refused(ben, 'SubmitLevelGroupRun_v3', {levelGroupId, level: levels[1], levelIndex: 1, levelScore: 5, gamemode: 'Drag'}), 142);

  const standings = await call(ben, 'GetLevelGroupStandings', {levelGroupId});
  assert.deepEqual(standings.leaderboard.map(row => [row.user.username, row.Points]), [['Cleo', 19], ['Ben', 10]]);
  assert.deepEqual(standings.user, {points: 10, rank: 2, total: 2, gapToFirst: 9, gapToNext: 9});
  assert.deepEqual(standings.levels[`${levels[0]}#0`], {rank: 1, total: 2, levelScore: 900});
  assert.equal((await call(ben, 'GetMyLevelGroups', {bucket: 'active', returnCount: 20, withCardInfo: true})).cards[levelGroupId].currentLevelIndex, 1);

  // The day goes by: what was played lies in the rotation before.
  assert.deepEqual((await call(cleo, 'GetUnclaimedLeaguePodiums', {})).rewards, []);
  await backend.passDays(1, ['LevelGroupLeaderboards', 'LevelGroupProgress'], 'rotationStart');
  assert.deepEqual((await call(ben, 'GetLevelGroupStandings', {levelGroupId})).leaderboard, []);
  const [podium] = (await call(cleo, 'GetUnclaimedLeaguePodiums', {withCardInfo: true})).rewards;
  assert.deepEqual([podium.rank, podium.rotationDays, podium.levelGroup.displayName], [1, 1, 'Dusty']);
  const claims = await Promise.all([1, 2, 3].map(() => call(cleo, 'ClaimLevelGroupReward', {levelGroupId, rotationStart: podium.rotationStart})));
  assert.deepEqual(claims.map(claim => claim.granted).sort(), [false, false, true]);
});

test('a league outlives a deleted level, and places stay', async () => {
  const [fay, gus] = await Promise.all(['Fay', 'Gus'].map(name => backend.join(name)));
  const levels = [await publish(fay, 'One'), await publish(fay, 'Two'), await publish(fay, 'Three')];
  const {levelGroupId} = await call(gus, 'SaveLevelGroup', {levelIds: levels, gameModes: ['FREESTYLE', 'DRAGRACE', 'FREESTYLE'], displayName: 'Gaps', published: true});
  const run = (levelIndex, gamemode, levelScore) => call(gus, 'SubmitLevelGroupRun_v3', {levelGroupId, level: levels[levelIndex], levelIndex, levelScore, gamemode, limit: 10});
  await run(0, 'Freestyle', 500);
  await run(1, 'Drag', 20_000);
  await call(fay, 'DeleteLevel_v3', {level: levels[0]});

  const league = await call(gus, 'GetLevelGroup_v3', {levelGroupId});
  assert.deepEqual(league.revisions.map((revision, i) => [revision.level.Name, league.gameModes[i], league.levelIndexes[i]]), [['Two', 'DRAGRACE', 1], ['Three', 'FREESTYLE', 2]]);
  assert.equal(league.currentLevelIndex, 1, 'of two events he has driven one');
  const mine = bucket => call(gus, 'GetMyLevelGroups', {bucket, returnCount: 20, withCardInfo: true});
  assert.equal((await mine('active')).cards[levelGroupId].eventCount, 2);
  assert.equal((await run(1, 'Drag', 19_000)).firstRun, false, 'his earlier run is still there');
  assert.equal((await run(2, 'Freestyle', 700)).currentLevelIndex, 2);
  assert.equal((await mine('completed')).levelGroups.length, 0, 'others can still pass him');
  assert.equal((await mine('active')).cards[levelGroupId].currentLevelIndex, 2);
  await backend.passDays(7, ['LevelGroupLeaderboards', 'LevelGroupProgress'], 'rotationStart');
  assert.deepEqual([(await mine('active')).levelGroups.length, (await mine('completed')).ranks], [0, [1]]);
});

test('only owners announce; each player has one reaction', async () => {
  const [dora, emil] = await Promise.all(['Dora', 'Emil'].map(name => backend.join(name)));
  const level = await publish(dora, 'Pit');
  const {levelGroupId} = await call(dora, 'SaveLevelGroup', {levelIds: [level], gameModes: ['Freestyle']});
  assert.equal(await refused(emil, 'PostLevelGroupAnnouncement', {levelGroupId, message: 'Mine'}), 119);
  const post = await call(dora, 'PostLevelGroupAnnouncement', {levelGroupId, message: 'Sunday, 8 pm'});
  assert.equal(post.season.number, 1);
  await call(emil, 'SetLevelGroupAnnouncementReaction', {announcementId: post.id, reaction: 'thumb'});
  assert.deepEqual(await call(emil, 'SetLevelGroupAnnouncementReaction', {announcementId: post.id, reaction: 'flame'}), {thumbCount: 0, flameCount: 1, myReaction: 'flame'});
  assert.equal((await call(dora, 'GetLevelGroup_v3', {levelGroupId})).announcements[0].flameCount, 1);
});
