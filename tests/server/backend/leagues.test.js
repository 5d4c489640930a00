const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const DAY = 24 * 3600 * 1000;

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const call = (as, name, parameters) => backend.result(as, name, parameters);
const refused = async (as, name, parameters) => (await backend.call(name, parameters, as)).code;

async function publish(owner, name, more) {
  const content = {name, gameModes: [1], gameModeData: {FREESTYLE: 1, DRAGRACE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true, ...more};
  return (await call(owner, 'SaveLevel_v6', content)).level.objectId;
}

test('a league is played, climbed, paid once, and begins anew', async () => {
  const [anna, ben, cleo] = await Promise.all(['Anna', 'Ben', 'Cleo'].map(name => backend.join(name)));
  const levels = [await publish(anna, 'Canyon'), await publish(anna, 'Quarry')];
  assert.equal(await refused(anna, 'SaveLevelGroup', {levelIds: levels, gameModes: ['Freestyle']}), 142);
  const {levelGroupId, inviteCode} = await call(anna, 'SaveLevelGroup',
    {levelIds: [...levels, levels[0]], gameModes: ['FREESTYLE', 'DRAGRACE', 'DRAGRACE'], displayName: 'Dusty', published: true, resetPeriodDays: 1});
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
  assert.equal(backend.sql(`SELECT "HighestPlayCount" FROM "PublishedLevel" WHERE "objectId" = '${levels[0]}'`), '3', 'each run is a play of its level');
  assert.equal((await run(cleo, 1, 20_000)).stageRank, 1);
  assert.equal(await refused(ben, 'SubmitLevelGroupRun_v3', {levelGroupId, level: levels[0], levelIndex: 2, levelScore: 20_000, gamemode: 'Drag'}), 119, 'locked');
  assert.equal((await run(ben, 1, 0, {forfeited: true})).currentLevelIndex, 2, 'an event that cannot be finished keeps nobody from the next one');
  for (const gamemode of ['Drag', 'DRAGRACE', 'dRAG'])  // all spellings mean the same event
    assert.equal(await refused(ben, 'SubmitLevelGroupRun_v3', {levelGroupId, level: levels[1], levelIndex: 1, levelScore: 5, gamemode}), 142, gamemode);

  const standings = await call(ben, 'GetLevelGroupStandings', {levelGroupId});
  assert.deepEqual(standings.leaderboard.map(row => [row.user.username, row.Points]), [['Cleo', 19], ['Ben', 10]]);
  assert.deepEqual(standings.user, {points: 10, rank: 2, total: 2, gapToFirst: 9, gapToNext: 9});
  assert.deepEqual(standings.levels[`${levels[0]}#0`], {rank: 1, total: 2, levelScore: 900});
  assert.equal((await call(ben, 'GetMyLevelGroups', {bucket: 'active', returnCount: 20, withCardInfo: true})).cards[levelGroupId].currentLevelIndex, 2);

  // A day later, these runs belong to the last season.
  assert.deepEqual((await call(cleo, 'GetUnclaimedLeaguePodiums', {})).rewards, []);
  await backend.setClock(backend.now() + DAY);
  assert.deepEqual((await call(ben, 'GetLevelGroupStandings', {levelGroupId})).leaderboard, []);
  const [podium] = (await call(cleo, 'GetUnclaimedLeaguePodiums', {withCardInfo: true})).rewards;
  assert.deepEqual([podium.rank, podium.rotationDays, podium.levelGroup.displayName], [1, 1, 'Dusty']);
  const claims = await Promise.all([1, 2, 3].map(() => call(cleo, 'ClaimLevelGroupReward', {levelGroupId, rotationStart: podium.rotationStart})));
  assert.deepEqual(claims.map(claim => claim.granted).sort(), [false, false, true]);
});

test('a league goes on with a level that its maker deletes, and passes over one that was published without the mode', async () => {
  const [fay, gus] = await Promise.all(['Fay', 'Gus'].map(name => backend.join(name)));
  const levels = [await publish(fay, 'One'), await publish(fay, 'Two'), await publish(fay, 'Three')];
  const {levelGroupId} = await call(gus, 'SaveLevelGroup', {levelIds: levels, gameModes: ['FREESTYLE', 'DRAGRACE', 'FREESTYLE'], displayName: 'Gaps', published: true});
  const run = (levelIndex, gamemode, levelScore) => call(gus, 'SubmitLevelGroupRun_v3', {levelGroupId, level: levels[levelIndex], levelIndex, levelScore, gamemode, limit: 10});
  await run(0, 'Freestyle', 500);
  await run(1, 'Drag', 20_000);
  await publish(fay, 'One', {level: levels[0], gameModeData: {DRAGRACE: 1}});
  await call(fay, 'DeleteLevel_v3', {level: levels[1]});

  const league = await call(gus, 'GetLevelGroup_v3', {levelGroupId});
  assert.deepEqual(league.revisions.map((revision, i) => [revision.level.Name, league.gameModes[i], league.levelIndexes[i]]), [['Two', 'DRAGRACE', 1], ['Three', 'FREESTYLE', 2]]);
  assert.equal(league.currentLevelIndex, 1, 'of two events he has driven one');
  assert.deepEqual((await call(gus, 'GetLevelGroup_v3', {levelGroupId, forEdit: true})).levelIndexes, [0, 1, 2], 'or his next save would drop the first for good');
  const mine = bucket => call(gus, 'GetMyLevelGroups', {bucket, returnCount: 20, withCardInfo: true});
  assert.equal((await mine('active')).cards[levelGroupId].eventCount, 2);
  assert.equal((await run(1, 'Drag', 19_000)).firstRun, false, 'his earlier run is still there');
  assert.equal((await run(2, 'Freestyle', 700)).currentLevelIndex, 2);
  assert.equal((await mine('completed')).levelGroups.length, 0, 'others can still pass him');
  assert.equal((await mine('active')).cards[levelGroupId].currentLevelIndex, 2);
  await backend.setClock(backend.now() + 7 * DAY);
  const {ranks, alone} = await mine('completed');
  assert.deepEqual([(await mine('active')).levelGroups.length, ranks, alone], [0, [1], [true]]);
});

test('a league that a server had lost comes back with what its owner still has, and waits for levels that are not published again', async () => {
  const [ada, rob] = await Promise.all(['Ada', 'Rob'].map(name => backend.join(name)));
  const told = {Name: 'Park', GameModes: [1], GameModeData: {FREESTYLE: 1}, ScriptedModeNames: []};
  const {level} = await call(ada, 'KeepLevelCopy', {ownId: 'park', state: 'a', past: '', told, levelEditorVersion: 7, data: bytes(9)});
  const back = {levelIds: [level, 'lost'], gameModes: ['FREESTYLE', 'FREESTYLE'], displayName: 'Dust', isReturned: true};
  assert.equal(await refused(ada, 'SaveLevelGroup', {...back, published: true}), 142, 'nothing becomes public by that');
  assert.equal(await refused(rob, 'SaveLevelGroup', back), 142, 'it is not his level');
  const {levelGroupId} = await call(ada, 'SaveLevelGroup', back);
  const events = async (as, forEdit) => (await call(as, 'GetLevelGroup_v3', {levelGroupId, forEdit})).revisions.map(revision => revision.level.Name);
  assert.deepEqual([await events(ada, true), await events(ada, false), await events(rob, true)], [['Park'], [], []]);
  await call(ada, 'SaveLevelGroup', {levelGroupId, levelIds: [level], gameModes: ['FREESTYLE'], displayName: 'More dust'});
  await publish(ada, 'Park', {level});
  assert.deepEqual(await events(rob, false), ['Park']);
});

test('a league holds on to the published state of a level that its owner has chosen', async () => {
  const [max, ivy] = await Promise.all(['Max', 'Ivy'].map(name => backend.join(name)));
  const levels = [await publish(max, 'Held'), await publish(max, 'Free')], content = {levelIds: levels, gameModes: ['FREESTYLE', 'FREESTYLE']};
  const {levelGroupId} = await call(ivy, 'SaveLevelGroup', content);
  const driven = async () => (await call(ivy, 'GetLevelGroup_v3', {levelGroupId})).revisions.map(revision => revision.revisionNumber);
  const [first] = await call(ivy, 'GetRevisions', {level: levels[0], limit: 25, levelEditorVersion: 7});
  for (const [index, name] of ['Held', 'Free'].entries()) await publish(max, name, {level: levels[index]});
  assert.deepEqual(await driven(), [2, 2]);
  await call(ivy, 'SaveLevelGroup', {...content, levelGroupId, revisionIds: [first.objectId]});
  assert.deepEqual(await driven(), [1, 2]);
  assert.deepEqual((await call(ivy, 'GetLevelGroup_v3', {levelGroupId})).revisionIds, [first.objectId]);
  await publish(max, 'Held', {level: levels[0], isPublished: false});
  const [draft] = await call(max, 'GetRevisions', {level: levels[0], limit: 1, levelEditorVersion: 7});
  await call(ivy, 'SaveLevelGroup', {...content, levelGroupId, revisionIds: [draft.objectId]});
  assert.deepEqual([draft.isPublished, await driven()], [false, [2, 2]], 'nobody sees what its maker has not published');
});

test('only owners announce; each player has one reaction', async () => {
  const [dora, emil] = await Promise.all(['Dora', 'Emil'].map(name => backend.join(name)));
  const level = await publish(dora, 'Pit');
  const first = {ownId: 'made here', levelIds: [level], gameModes: ['Freestyle']}, {levelGroupId} = await call(dora, 'SaveLevelGroup', first);
  assert.equal((await call(dora, 'SaveLevelGroup', first)).levelGroupId, levelGroupId, 'its answer was lost');
  assert.equal(await refused(emil, 'PostLevelGroupAnnouncement', {levelGroupId, message: 'Mine'}), 119);
  // three times, as from a game that gets no answer
  const posts = await Promise.all([1, 2, 3].map(() => call(dora, 'PostLevelGroupAnnouncement', {levelGroupId, message: 'Sunday, 8 pm'}))), [post, ...again] = posts;
  assert.deepEqual(again.map(one => one.id), [post.id, post.id]);
  assert.deepEqual(posts.flatMap(one => one.season?.number ?? []), [1], 'whichever came first');
  await call(emil, 'SetLevelGroupAnnouncementReaction', {announcementId: post.id, reaction: 'thumb'});
  assert.deepEqual(await call(emil, 'SetLevelGroupAnnouncementReaction', {announcementId: post.id, reaction: 'flame'}), {thumbCount: 0, flameCount: 1, myReaction: 'flame'});
  assert.equal((await call(dora, 'GetLevelGroup_v3', {levelGroupId})).announcements[0].flameCount, 1);
});

const MODES = {FREESTYLE: 'Freestyle', DRAGRACE: 'Drag'};
const pointsIn = async (as, levelGroupId) => Object.fromEntries((await call(as, 'GetLevelGroupStandings', {levelGroupId})).leaderboard.map(row => [row.user.username, row.Points]));

// Calculated by hand: ten points for the first in an event, nine for the second. The owner's changes must not affect the
// running season.
test('a public season is a promise', async () => {
  const [hana, ivan, june] = await Promise.all(['Hana', 'Ivan', 'June'].map(name => backend.join(name)));
  const [a, b, c] = [await publish(hana, 'A'), await publish(hana, 'B'), await publish(hana, 'C')];
  const {levelGroupId} = await call(hana, 'SaveLevelGroup',
    {levelIds: [a, b], gameModes: ['FREESTYLE', 'DRAGRACE'], displayName: 'Kept', published: true, resetPeriodDays: 7});
  const look = (as, forEdit = false) => call(as, 'GetLevelGroup_v3', {levelGroupId, forEdit});
  const run = (as, level, levelIndex, mode, levelScore, more) =>
    call(as, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex, levelScore, gamemode: MODES[mode], limit: 10, ...more});
  const {rotationStart} = await look(ivan), sevenDays = rotationStart + 7 * DAY;
  await run(ivan, a, 0, 'FREESTYLE', 900, {rotationStart, runId: 'first'});
  await run(june, a, 0, 'FREESTYLE', 800);

  const changes = [
    {levelIds: [b, a], gameModes: ['DRAGRACE', 'FREESTYLE'], resetPeriodDays: 1, rotationAnchorMs: 0},
    {levelIds: [c], gameModes: ['FREESTYLE'], resetPeriodDays: 30, rotationAnchorMs: backend.now() - 30 * DAY + 1000},
    {levelIds: [b], gameModes: ['FREESTYLE'], published: false, mechanicalFailures: true, displayName: 'Gone', resetPeriodDays: 0},
    {levelIds: [c, b], gameModes: ['FREESTYLE', 'FREESTYLE'], published: false, resetPeriodDays: 14},
  ];
  for (const change of changes) {
    await backend.setClock(backend.now() + DAY);
    await call(hana, 'SaveLevelGroup', {levelGroupId, ...change});
    const league = await look(ivan);
    assert.deepEqual([league.displayName, league.published, league.resetPeriodDays, league.rotationStart, league.mechanicalFailures, league.revisions.map(one => one.level.Name)],
                     ['Kept', true, 7, rotationStart, false, ['A', 'B']]);
    assert.deepEqual((await call(ivan, 'GetUnclaimedLeaguePodiums', {})).rewards, []);
  }
  const edited = await look(hana, true);
  assert.deepEqual([edited.displayName, edited.published, edited.pendingPrivate, edited.resetPeriodDays, edited.revisions.map(one => one.level.Name)],
                   ['Gone', true, true, 14, ['C', 'B']], 'she goes on where she was');
  await run(june, b, 1, 'DRAGRACE', 20_000);
  assert.deepEqual(await pointsIn(ivan, levelGroupId), {June: 19, Ivan: 10});
  const ladder = await call(ivan, 'GetLevelScoreDistribution_v1', {levelGroupId, levelId: a, gamemode: 'Freestyle'});
  assert.deepEqual(ladder.points, [{rank: 1, score: 900, name: 'Ivan'}, {rank: 2, score: 800, name: 'June'}]);

  // A league that can't be stored must not hold up the others.
  const {levelGroupId: odd} = await call(hana, 'SaveLevelGroup', {levelIds: [a], gameModes: ['FREESTYLE'], displayName: 'Odd', published: true, resetPeriodDays: 7});
  backend.sql(`UPDATE "LevelGroup" SET next = '{"from": 1, "settings": {"published": "perhaps"}}' WHERE "objectId" = '${odd}'`);

  await backend.setClock(sevenDays + 1000);
  const after = await look(ivan);
  assert.deepEqual([after.displayName, after.published, after.resetPeriodDays, after.rotationStart, after.revisions.length], ['Gone', false, 14, sevenDays, 2]);
  const stored = () => backend.sql(`SELECT "displayName", published, next IS NULL FROM "LevelGroup" WHERE "objectId" = '${levelGroupId}'`);
  for (let i = 0; i < 100 && !stored().endsWith('t'); i++) await new Promise(resolve => setTimeout(resolve, 100));
  assert.equal(stored(), 'Gone|f|t', 'and so it is in the lists');
  assert.deepEqual(await pointsIn(ivan, levelGroupId), {});
  const [podium] = (await call(june, 'GetUnclaimedLeaguePodiums', {})).rewards;
  assert.deepEqual([podium.rank, podium.rotationStart, podium.rotationEnd, podium.rotationDays], [1, rotationStart, sevenDays, 7]);
  const mine = await call(ivan, 'GetMyLevelGroups', {bucket: 'completed', returnCount: 20});
  assert.deepEqual([mine.levelGroups.map(one => one.displayName), mine.ranks, mine.rotationDays, mine.alone], [['Gone'], [2], [7], [false]], 'though it is private now');

  // A run that was sent in time still gets its answer after the season. One that is sent later is refused.
  assert.equal((await run(ivan, a, 0, 'FREESTYLE', 900, {rotationStart, runId: 'first'})).firstRun, true);
  assert.equal((await backend.call('SubmitLevelGroupRun_v3', {levelGroupId, level: a, levelIndex: 0, levelScore: 999, gamemode: 'Freestyle', rotationStart, runId: 'late'}, ivan)).error,
               'The season of this run is over.');
});

test('in a private league changes hold at once, and take nothing from anybody', async () => {
  const [kim, lars, mona] = await Promise.all(['Kim', 'Lars', 'Mona'].map(name => backend.join(name)));
  const [a, b, c] = [await publish(kim, 'A'), await publish(kim, 'B'), await publish(kim, 'C')];
  const {levelGroupId} = await call(kim, 'SaveLevelGroup', {levelIds: [a, b], gameModes: ['FREESTYLE', 'FREESTYLE'], resetPeriodDays: 1});
  const run = (as, level, levelIndex, levelScore) => call(as, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex, levelScore, gamemode: 'Freestyle', limit: 10});
  await run(lars, a, 0, 900), await run(lars, b, 1, 900), await run(mona, a, 0, 800);
  await call(kim, 'SaveLevelGroup', {levelGroupId, levelIds: [c, b, a], gameModes: ['FREESTYLE', 'FREESTYLE', 'FREESTYLE']});
  const standings = await call(lars, 'GetLevelGroupStandings', {levelGroupId});
  assert.deepEqual(Object.keys(standings.levels).sort(), [`${a}#2`, `${b}#1`].sort(), 'his results have moved with their events');
  assert.equal((await run(lars, a, 0, 950)).firstRun, false, 'he began before they were moved');
  await call(kim, 'SaveLevelGroup', {levelGroupId, levelIds: [c], gameModes: ['FREESTYLE']});
  assert.deepEqual(await pointsIn(lars, levelGroupId), {Lars: 20, Mona: 9});
  assert.equal(await refused(mona, 'SubmitLevelGroupRun_v3', {levelGroupId, level: b, levelIndex: 1, levelScore: 5, gamemode: 'Freestyle'}), 142);
  assert.equal((await call(lars, 'GetMyLevelGroups', {bucket: 'active', returnCount: 20})).levelGroups.length, 1, 'he finds it without its code');

  // However often she changes the length of seasons, no season ends early.
  const today = Math.floor(backend.now() / DAY) * DAY;
  for (const resetPeriodDays of [30, 1, 0, 14, 7, 0, 30]) {
    await call(kim, 'SaveLevelGroup', {levelGroupId, levelIds: [c], gameModes: ['FREESTYLE'], resetPeriodDays, rotationAnchorMs: backend.now() - resetPeriodDays * DAY + 1});
    assert.deepEqual(await pointsIn(lars, levelGroupId), {Lars: 20, Mona: 9});
  }
  await backend.setClock(today + 30 * DAY - 1000);
  assert.deepEqual((await call(lars, 'GetUnclaimedLeaguePodiums', {})).rewards, []);
  await backend.setClock(today + 30 * DAY + 1000);
  assert.deepEqual((await call(lars, 'GetUnclaimedLeaguePodiums', {})).rewards.map(one => [one.rank, one.rotationDays]), [[1, 30]]);
});

test('a private league stays with those who came by its code, and tells them what its owner changes', async () => {
  const [sue, tim, uma] = await Promise.all(['Sue', 'Tim', 'Uma'].map(name => backend.join(name))), levels = [await publish(sue, 'Bowl'), await publish(sue, 'Ramp')];
  const save = (more, ids = levels) => call(sue, 'SaveLevelGroup', {levelIds: ids, gameModes: ids.map(() => 'FREESTYLE'), displayName: 'Friends', resetPeriodDays: 7, ...more});
  const {levelGroupId, inviteCode} = await save();
  await save({levelGroupId, resetPeriodDays: 14}), await save({levelGroupId});
  const news = async as => (await call(as, 'GetLevelGroup_v3', {levelGroupId})).announcements;
  assert.deepEqual(await news(sue), [], 'she is still alone');

  await call(tim, 'GetLevelGroup_v3', {inviteCode});
  for (const as of [tim, uma]) await call(as, 'VGCC_SetIsUserFavorite_v2', {columnKey: 'favoriteLevelGroups', objectId: levelGroupId, value: true});
  const lists = async as => [
    (await call(as, 'GetMyLevelGroups', {bucket: 'active', returnCount: 20})).levelGroups.length,
    (await call(as, 'GetLevelGroups', {favoritesOnly: true, excludeInProgress: true, returnCount: 20})).levelGroups.length,
  ];
  assert.deepEqual([await lists(sue), await lists(tim), await lists(uma)], [[1, 0], [1, 1], [0, 0]], 'a star alone lets nobody in');
  const run = {levelGroupId, level: levels[0], levelIndex: 0, levelScore: 700, gamemode: 'Freestyle', limit: 10};
  await call(tim, 'SubmitLevelGroupRun_v3', run), await call(sue, 'SubmitLevelGroupRun_v3', {...run, levelScore: 600});
  assert.deepEqual(await lists(tim), [1, 1]);

  const {rotationEnd} = await call(tim, 'GetLevelGroup_v3', {levelGroupId});
  assert.deepEqual((await call(tim, 'GetUnclaimedLeaguePodiums', {})).ends, [rotationEnd]);
  await save({levelGroupId}, [levels[0]]), await save({levelGroupId, resetPeriodDays: 1}, [levels[0]]);
  const [{change}, ...others] = await news(tim), tonight = rotationEnd - 6 * DAY;
  assert.deepEqual([change, others], [{end: tonight, removed: [{name: 'Ramp', mode: 'FREESTYLE'}]}, []], 'both changes, in one announcement');
  await save({levelGroupId});
  assert.deepEqual(await news(tim), [], 'all is as it was');
  await save({levelGroupId, resetPeriodDays: 1});

  await backend.setClock(tonight + 1000);
  assert.deepEqual((await call(tim, 'GetUnclaimedLeaguePodiums', {})).rewards.map(one => one.rank), [1]);
  assert.deepEqual([await lists(sue), await lists(tim), await lists(uma)], [[1, 0], [1, 1], [0, 0]], 'the next season has begun');
});

test('a run or a claim whose answer was lost gets the same one from a server that was started anew', async () => {
  const [nora, omar] = await Promise.all(['Nora', 'Omar'].map(name => backend.join(name)));
  const level = await publish(nora, 'Pit'), draft = (await call(nora, 'SaveLevel_v6', {name: 'Draft', gameModes: [1], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9)})).level.objectId;
  for (const id of ['', draft]) assert.equal(await refused(nora, 'SaveLevelGroup', {levelIds: [level, id], gameModes: ['FREESTYLE', 'FREESTYLE']}), 142, 'nobody else could drive that');
  const {levelGroupId} = await call(nora, 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], published: true, resetPeriodDays: 1});
  const run = {levelGroupId, level, levelIndex: 0, levelScore: 700, gamemode: 'Freestyle', limit: 10, runId: 'b'.repeat(32)};
  const first = await call(omar, 'SubmitLevelGroupRun_v3', run);
  await backend.restart();
  assert.deepEqual(await call(omar, 'SubmitLevelGroupRun_v3', run), first);
  assert.equal((await call(omar, 'SubmitLevelGroupRun_v3', {...run, levelScore: 40_000_000})).levelLeaderboard[0].LevelScore, 700, 'one id, one score');

  await call(nora, 'SubmitLevelGroupRun_v3', {...run, levelScore: 600, runId: 'c'.repeat(32)});
  await backend.setClock(backend.now() + DAY);
  const claim = claimId => call(omar, 'ClaimLevelGroupReward', {levelGroupId, claimId});
  assert.deepEqual(await claim('mine'), {granted: true, rank: 1});
  await backend.restart();
  assert.deepEqual(await claim('mine'), {granted: true, rank: 1});
  assert.deepEqual(await claim('another'), {granted: false, rank: 0});
});

test('leagues of players are no money press: no prize for who drives alone, and one of each place a day', async () => {
  const [paul, rita] = await Promise.all(['Paul', 'Rita'].map(name => backend.join(name))), level = await publish(paul, 'Mint');
  const found = async racers => {
    const {levelGroupId} = await call(paul, 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], resetPeriodDays: 1});
    for (const [index, racer] of racers.entries()) await call(racer, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex: 0, levelScore: 900 - index, gamemode: 'Freestyle', limit: 10});
    return levelGroupId;
  };
  const alone = await found([paul]), leagues = [await found([paul, rita]), await found([paul, rita]), await found([rita, paul]), await found([rita, paul])];
  const offered = async () => (await call(paul, 'GetUnclaimedLeaguePodiums', {})).rewards.map(one => one.rank).sort();
  const claim = levelGroupId => call(paul, 'ClaimLevelGroupReward', {levelGroupId});
  await backend.setClock(backend.now() + DAY);
  assert.deepEqual(await offered(), [1, 2]);
  assert.equal((await claim(alone)).granted, false);
  assert.deepEqual((await Promise.all(leagues.map(claim))).map(one => one.rank).sort(), [0, 0, 1, 2]);
  assert.deepEqual(await offered(), []);
  assert.equal((await call(paul, 'GetUnclaimedLeaguePodiums', {})).waits, true);
  assert.equal((await Promise.all(leagues.map(claim))).filter(one => one.waits).length, 2);
  await backend.setClock(backend.now() + DAY);
  assert.deepEqual(await offered(), [1, 2]);
  assert.deepEqual((await Promise.all(leagues.map(claim))).map(one => one.rank).sort(), [0, 0, 1, 2]);
});

test('of two machines that edit a league, the second hears of what the first has changed', async () => {
  const tess = await backend.join('Tess'), content = {levelIds: [await publish(tess, 'Ridge')], gameModes: ['FREESTYLE']};
  const {levelGroupId} = await call(tess, 'SaveLevelGroup', {...content, displayName: 'New', edition: 'a'});
  const look = () => call(tess, 'GetLevelGroup_v3', {levelGroupId, forEdit: true});
  const save = (displayName, edition, basedOn) => call(tess, 'SaveLevelGroup', {...content, levelGroupId, displayName, edition, basedOn});
  assert.equal((await look()).edition, 'a');
  for (const time of ['sent', 'sent again']) assert.equal((await save('By the first', 'b', 'a')).levelGroupId, levelGroupId, time);
  assert.deepEqual(await save('By the second', 'c', 'a'), {changedSince: true});
  assert.equal((await look()).displayName, 'By the first');
  await save('By the second, who was asked', 'c');
  assert.equal((await look()).displayName, 'By the second, who was asked');
});

test('beside a run on a board lies its own replay, until a better run takes the place of both', async () => {
  const vic = await backend.join('Vic'), level = await publish(vic, 'Loop'), gamemode = 'Freestyle';
  const {levelGroupId} = await call(vic, 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], published: true});
  const drive = async levelScore => [
    (await call(vic, 'PostCommunityLevelScore_v8', {level, gamemode, levelScore})).replayBoards,
    (await call(vic, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex: 0, gamemode, levelScore, limit: 1})).replayBoards,
  ];
  const attach = async (name, levelScore) => {
    const replayFile = {__type: 'File', name: (await backend.send('POST', `files/${name}`, new Uint8Array(9), vic)).name};
    return [(await call(vic, 'AttachLeaderboardReplay_v1', {level, gamemode, levelScore, boards: ['level 0'], replayFile})).attached,
            (await call(vic, 'AttachLevelGroupReplay_v1', {levelGroupId, level, gamemode, levelScore, replayFile})).attached];
  };
  const shown = async () => {
    const rows = [await call(vic, 'GetLevelUserLeaderboardData_v2', {levelId: level, gamemode}), (await call(vic, 'GetLevelGroupLeader_v1', {levelGroupId, level, gamemode})).leader];
    return rows.map(row => ['first', 'late', 'better'].find(name => row.replayUrl?.includes(name)));
  };
  const both = one => [one, one];
  assert.deepEqual(await drive(500), [['level 0'], ['league']]);
  assert.deepEqual(await attach('first.replay', 500), [['level 0'], true]);
  assert.deepEqual(await drive(400), [[], []], 'nobody races against a worse one');
  assert.deepEqual(await shown(), both('first'));
  await drive(600);
  assert.deepEqual(await attach('late.replay', 500), [[], false], 'that run is no longer there');
  assert.deepEqual(await shown(), both(undefined));
  await attach('better.replay', 600);
  assert.deepEqual(await shown(), both('better'));
});

test('a run that had to wait for the server counts in the season in which it was driven, and goes back no further than it can have waited', async () => {
  const wes = await backend.join('Wes'), level = await publish(wes, 'Late'), gamemode = 'Freestyle', day = 24 * 3600;
  const now = new Date(backend.now()), [first, second] = [1, 2].map(ahead => Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + ahead));
  await backend.setClock(first + 1000);
  await call(wes, 'SetLevelLeaderboardSeasons', {levelIds: [level], cadence: 'monthly'});
  const began = (await call(wes, 'GetLevelLeaderboardPeriods', {levelId: level, limit: 1})).current.periodStart;
  await backend.setClock(second + 10 * day * 1000);
  const post = (levelScore, waited) => call(wes, 'PostCommunityLevelScore_v8', {level, gamemode, levelScore, waited});
  const scores = () => Promise.all([began, second].map(async periodStart =>
    (await call(wes, 'GetLevelPeriodLeaderboardData_v2', {levelId: level, periodStart, gamemode, limit: 9})).rows.map(one => one.LevelScore)));
  const {replayBoards: boards} = await post(500, 11 * day);
  await post(400, 9 * day);
  assert.deepEqual(await scores(), [[500], [400]]);
  const replayFile = {__type: 'File', name: (await backend.send('POST', 'files/late.replay', new Uint8Array(9), wes)).name};
  assert.deepEqual((await call(wes, 'AttachLeaderboardReplay_v1', {level, gamemode, levelScore: 500, boards, replayFile})).attached, boards);
  await post(600, 61 * day);
  assert.deepEqual(await scores(), [[500], [600]], 'nobody has waited so long');
});

test('whoever was first when a season ended stays it, and late runs stand below with their scores', async () => {
  const [faye, gil, hal, ida] = await Promise.all(['Faye', 'Gil', 'Hal', 'Ida'].map(name => backend.join(name)));
  const level = await publish(faye, 'Too late'), now = new Date(backend.now()), [first, second] = [1, 2].map(ahead => Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + ahead));
  await backend.setClock(first - 1000);  // so that the first season begins at a boundary
  await call(faye, 'SetLevelLeaderboardSeasons', {levelIds: [level], cadence: 'monthly'});
  await backend.setClock(first + 1000);
  const post = (as, gamemode, levelScore, days = 0) => call(as, 'PostCommunityLevelScore_v8', {level, gamemode, levelScore, waited: days * DAY / 1000});
  const board = async gamemode => (await call(faye, 'GetLevelPeriodLeaderboardData_v2', {levelId: level, periodStart: first, gamemode, limit: 9})).rows
    .map(one => [one.user.username, one.LevelScore, one.Rank]);
  await post(faye, 'Freestyle', 500), await post(gil, 'Freestyle', 400), await post(faye, 'Drag', 20_000);
  await backend.setClock(second + 1000);

  await post(hal, 'Freestyle', 700, 2), await post(ida, 'Freestyle', 900, 2), await post(gil, 'Freestyle', 450, 2);
  assert.deepEqual(await board('Freestyle'), [['Faye', 500, 1], ['Ida', 900, 2], ['Hal', 700, 3], ['Gil', 450, 4]]);
  const {user} = await call(ida, 'GetLevelPeriodLeaderboardData_v2', {levelId: level, periodStart: first, gamemode: 'Freestyle', limit: 1});
  assert.deepEqual([user.LevelScore, user.Rank], [900, 2]);
  await post(hal, 'Freestyle', 600, 2), await post(faye, 'Freestyle', 800, 2), await post(gil, 'Freestyle', 800, 2);
  assert.deepEqual(await board('Freestyle'), [['Faye', 800, 1], ['Ida', 900, 2], ['Gil', 800, 3], ['Hal', 700, 4]], 'who was first can still better their own');
  await post(ida, 'Drag', 15_000, 2), await post(hal, 'Drag', 10_000, 2), await post(gil, 'Drag', 20_000, 2);
  assert.deepEqual(await board('Drag'), [['Faye', 20_000, 1], ['Gil', 20_000, 2], ['Hal', 10_000, 3], ['Ida', 15_000, 4]]);
  await post(hal, 'Rumble', 10, 2), await post(ida, 'Rumble', 20, 2);
  assert.deepEqual(await board('Rumble'), [['Ida', 20, 1], ['Hal', 10, 2]], 'nobody had driven, so nobody loses a place');
});

test('whoever has no points follows in the order of arrival, and no prize is paid before the season is over', async () => {
  const names = Array.from({length: 13}, (_, index) => `Racer ${index + 1}`), racers = await Promise.all(names.map(name => backend.join(name)));
  const level = await publish(racers[0], 'Crowded');
  const {levelGroupId} = await call(racers[0], 'SaveLevelGroup', {levelIds: [level], gameModes: ['FREESTYLE'], published: true, resetPeriodDays: 1});
  for (const [index, racer] of racers.entries())
    await call(racer, 'SubmitLevelGroupRun_v3', {levelGroupId, level, levelIndex: 0, levelScore: 900 - index, gamemode: 'Freestyle', limit: 10});
  const standings = as => call(as, 'GetLevelGroupStandings', {levelGroupId});
  const {leaderboard} = await standings(racers[0]);
  assert.deepEqual(leaderboard.map(row => [row.user.username, row.Rank, row.Points]), names.map((name, index) => [name, index + 1, Math.max(10 - index, 0)]));
  for (const rank of [10, 11, 13]) {
    const points = Math.max(11 - rank, 0);
    assert.deepEqual((await standings(racers[rank - 1])).user, {points, rank, total: 13, gapToFirst: 10 - points, gapToNext: rank > 11 ? 0 : 1});
  }
  const claim = () => call(racers[0], 'ClaimLevelGroupReward', {levelGroupId});
  assert.deepEqual(await claim(), {granted: false, rank: 0});
  await backend.setClock(backend.now() + DAY);
  assert.deepEqual(await claim(), {granted: true, rank: 1}, 'and asking early has cost nothing');
});
