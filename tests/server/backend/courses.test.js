// Tests the league that every backend creates at its first start, with levels that are driven one after the other.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend} = require('./backend');

const DENIED = 119;
let backend, league;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const leagueId = async () => (await backend.call('GetGameConfig_v2')).result.config.floorIsLavaGroupId;
const look = async as => (await backend.call('GetLevelGroup_v3', {levelGroupId: league}, as)).result;
const place = ({revisions, levelIndexes}, index) => ({levelGroupId: league, levelId: revisions[index].level.objectId, levelIndex: levelIndexes[index]});
const skip = async (as, courses, index) => (await backend.call('IncrementLevelGroupProgress', place(courses, index), as)).code;
const progress = async as => (await backend.call('GetLevelGroupProgress', {levelGroupId: league}, as)).result;
async function drive(as, courses, index, levelScore = 20_000, objectives = {finish: true, time: false, noHit: true}) {
  const {levelId: level, ...at} = place(courses, index);
  return (await backend.call('SubmitLevelGroupRun_v3', {...at, level, levelScore, bestTime: levelScore, objectives, gamemode: 'Floorislava'}, as)).code;
}

test('anybody sees the courses, which no list shows', async () => {
  league = await leagueId();
  const courses = await look();
  assert.ok(courses.revisions.length >= 2);
  assert.deepEqual([courses.displayName, courses.published, courses.resetPeriodDays, courses.currentLevelIndex], ['Floor is Lava', false, 30, 0]);
  assert.ok(courses.revisions.every(({level}) => level.ThumbnailPublished && level.GameModeData.FLOORISLAVA));
  assert.deepEqual((await backend.call('GetLevels_v7', {returnCount: 50, publishedOnly: 1, gameModes: ['FLOORISLAVA']})).result.levels, []);
});

test('each player drives or skips to the next one: two skips in a season, and no other way', async () => {
  const [anna, ben] = await Promise.all(['Anna', 'Ben'].map(name => backend.join(name))), courses = await look();
  assert.equal(await drive(anna, courses, 1), DENIED);
  assert.equal(await skip(anna, courses, 1), DENIED);
  assert.ok((await backend.call('PostLevelCompletion_v2', place(courses, 0), anna)).error, 'a course is not done without a time');
  assert.equal(await drive(anna, courses, 0), undefined);
  assert.equal(await drive(anna, courses, 0, 21_000, {finish: true, time: true, noHit: false}), undefined, 'she drives it again');
  assert.equal(await skip(anna, courses, 1), undefined);
  assert.equal(await skip(anna, courses, 1), undefined, 'asked again, it is the same skip');
  const {metadata, skips} = await progress(anna), [first, second] = Object.values(metadata);
  assert.deepEqual([skips, first.bestTime, first.objectives, second.bestTime, second.objectives],
                   [1, 20_000, {finish: true, time: true, noHit: true}, 0, {}], 'a later run takes nothing away');
  if (courses.revisions.length > 3) {
    assert.equal(await skip(anna, courses, 2), undefined);
    assert.equal(await skip(anna, courses, 3), DENIED);
  }
  assert.equal((await progress(ben)).skips, 0);
});

// Leagues of players pay nothing to a player who drives alone, and only one first prize a day.
test('each season of the courses pays its prize, also to whoever drives them alone', async () => {
  const cara = await backend.join('Cara'), courses = await look(), call = (name, parameters = {}) => backend.result(cara, name, parameters);
  const nextSeason = () => backend.setClock(backend.now() + 30 * 24 * 3600 * 1000);
  for (let season = 0; season < 2; ++season) {
    await nextSeason();
    assert.equal(await drive(cara, courses, 0), undefined);
  }
  await nextSeason();
  const {rewards} = await call('GetUnclaimedLeaguePodiums');
  assert.deepEqual(rewards.map(one => one.rank), [1, 1]);
  for (const {rotationStart} of rewards)
    assert.deepEqual(await call('ClaimLevelGroupReward', {levelGroupId: league, rotationStart}), {granted: true, rank: 1});
  assert.deepEqual((await call('GetUnclaimedLeaguePodiums')).rewards, []);
});

test('a later start finds the league as it is', async () => {
  const before = await look();
  await backend.restart();
  assert.equal(await leagueId(), league);
  assert.deepEqual((await look()).revisions.map(one => one.objectId), before.revisions.map(one => one.objectId));
});

test('a course that has changed begins with an empty board, and players go on from where they were', async () => {
  const dora = await backend.join('Dora'), before = await look();
  const first = async () => (await backend.call('GetLevelGroupLeader_v1', {levelGroupId: league, level: (await look()).revisions[0].level.objectId, gamemode: 'Floorislava'})).result.leader;
  for (const index of [0, 1]) assert.equal(await drive(dora, before, index), undefined);
  assert.ok(await first());
  backend.sql(`UPDATE "Revision" SET "revisionText" = 'older' WHERE "levelId" = '${before.revisions[0].level.objectId}'`);
  await backend.restart();
  const now = await look(), levels = courses => courses.revisions.map(({level}) => level.objectId);
  assert.deepEqual(levels(now).map((id, index) => id === levels(before)[index]), levels(before).map((_, index) => index > 0));
  assert.deepEqual(now.revisions.map(({level}) => level.Name), before.revisions.map(({level}) => level.Name));
  assert.equal(await first(), null);
  assert.equal(await drive(dora, now, 2), undefined);
  assert.equal(await drive(dora, now, 0), undefined);
  assert.ok(await first());
});
