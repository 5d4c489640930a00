// The database filters and sorts lists. Here they are compared with lists that the test sorts itself, for random levels and
// queries.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const DAY = 24 * 3600 * 1000, MODES = ['FREEROAM', 'FREESTYLE', 'DRAGRACE', 'FLOORISLAVA', 'SCRIPTED'];

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const call = (as, name, parameters) => backend.result(as, name, parameters);
const sql = text => backend.sql(text);

const seed = Number(process.env.SEED ?? 1);
let state = seed;
const below = most => (state = state * 48271 % 2147483647) % most;
const oneOf = list => list[below(list.length)];
const some = list => list.filter(() => below(2));

const publishedAt = level => level.published ? level.at : level.created;
const rankOf = level => (level.rating * level.ratings + 6) / (level.ratings + 2) + Math.log10(1 + level.plays);
const WORTH = {AverageRating: level => level.rating, HighestPlayCount: level => level.plays, createdAt: level => level.created, PublishedAt: publishedAt, Ranked: rankOf, IsFeatured: publishedAt};
const isAsked = (filter, isSo) => !filter || (filter > 0) === isSo;

function expected(levels, player, {filterOwner, publishedOnly, hiddenOnly, filterTemplate, sortColumnName, minTime, gameModes, scriptFilter, search}) {
  const isListed = level => level.published && !level.hidden;
  return levels.filter(level =>
    (filterOwner ? level.owner === player : isListed(level) || (!publishedOnly && level.owner === player)) &&
    isAsked(publishedOnly, level.published) && isAsked(hiddenOnly, level.hidden) &&
    (filterTemplate < 0 || (filterTemplate === 4 ? level.template > 0 : level.template === filterTemplate)) &&
    (sortColumnName !== 'IsFeatured' || level.featured) && publishedAt(level) >= minTime &&
    (gameModes.length === 5 || gameModes.some(mode => level.modes.includes(mode))) && (scriptFilter !== 'mod' || level.mods) &&
    `${level.name}\n${level.owner}`.toLowerCase().includes(search.toLowerCase()))
    .sort((a, b) => WORTH[sortColumnName](b) - WORTH[sortColumnName](a) || b.created - a.created).map(level => level.name);
}

test('levels are listed as they were asked for, page by page', async () => {
  const players = {Anna: await backend.join('Anna'), Ben_1: await backend.join('Ben_1')}, levels = [], now = backend.now();
  for (let n = 0; n < 24; n++) {
    const level = {
      name: `${oneOf(['Canyon', 'Pit 100%', 'Quarry', 'Benn'])} ${n}`, owner: oneOf(Object.keys(players)), published: below(4) > 0, hidden: !below(5), featured: !below(3), template: below(4),
      plays: below(5) * 10, ratings: below(3), rating: below(6), created: now - below(40) * DAY - n * 1000, at: now - below(40) * DAY - n * 1000, modes: some(MODES), mods: !below(3),
    };
    levels.push(level);
    const {objectId} = (await call(players[level.owner], 'SaveLevel_v6', {name: level.name, gameModeData: {}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9)})).level;
    sql(`UPDATE "PublishedLevel" SET "IsPublished" = ${level.published}, "IsHidden" = ${level.hidden}, "IsFeatured" = ${level.featured}, "TemplateSetting" = ${level.template},
      "HighestPlayCount" = ${level.plays}, "RatingCount" = ${level.ratings}, "AverageRating" = ${level.rating}, "HasMods" = ${level.mods},
      "createdAt" = to_timestamp(${level.created / 1000}), "PublishedAt" = ${level.published ? `to_timestamp(${level.at / 1000})` : null},
      "GameModeData" = '${JSON.stringify(Object.fromEntries(level.modes.map(mode => [mode, 1])))}' WHERE "objectId" = '${objectId}'`);
  }
  for (let n = 0; n < 80; n++) {
    const player = oneOf(Object.keys(players)), returnCount = 1 + below(9), asked = {
      returnCount, sortColumnName: oneOf(Object.keys(WORTH)), filterOwner: !below(3), publishedOnly: below(3) - 1, hiddenOnly: oneOf([0, 0, 1, -1]), filterTemplate: oneOf([-1, -1, 0, 3, 4]),
      minTime: oneOf([0, now - 20 * DAY]), gameModes: oneOf([MODES, some(MODES)]), scriptFilter: oneOf(['any', 'any', 'mod']), search: oneOf(['', '', 'pit', 'BEN', '0%', '_', "'"]),
    };
    const names = [];
    for (let pgToken = ''; pgToken !== null;) {
      const page = await call(players[player], 'GetLevels_v7', {...asked, pgToken, minTime: {__type: 'Date', iso: new Date(asked.minTime).toISOString()}});
      assert.ok(page.levels.length <= returnCount);
      names.push(...page.levels.map(level => level.Name));
      pgToken = page.next_page;
    }
    assert.deepEqual(names, expected(levels, player, asked), `seed ${seed}, ${player}: ${JSON.stringify(asked)}`);
  }

  const listed = levels.filter(level => level.published && !level.hidden).map(level => level.name).sort();
  for (const name of ['GetRisingLevels', 'GetTopCreatorLevels', 'GetRandomLevels'])
    assert.deepEqual((await call(players.Anna, name, {returnCount: 50, gameModes: MODES})).levels.map(level => level.Name).sort(), listed, name);
});

test('an almost unchanged template is found by its name only', async () => {
  const vera = await backend.join('Vera'), wim = await backend.join('Wim');
  const publish = (name, similarityToBase) =>
    call(vera, 'SaveLevel_v6', {name, similarityToBase, gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true});
  await publish('Dune as it was', 1);
  await publish('Dune with more', 0.9);
  const names = async (as, asked) => (await call(as, 'GetLevels_v7', {returnCount: 100, gameModes: MODES, ...asked})).levels.map(level => level.Name).filter(name => name.startsWith('Dune')).sort();
  assert.deepEqual(await names(wim, {publishedOnly: 1}), ['Dune with more']);
  assert.deepEqual(await names(wim, {publishedOnly: 1, search: 'dune'}), ['Dune as it was', 'Dune with more']);
  assert.deepEqual(await names(vera, {filterOwner: true}), ['Dune as it was', 'Dune with more']);
});

test('what an older backend has stored is found under the new address', async () => {
  const cleo = await backend.join('Cleo'), stored = await backend.send('POST', 'files/run 1.replay', new Uint8Array(9), cleo);
  const level = (await call(cleo, 'SaveLevel_v6', {name: 'Old', gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true})).level.objectId;
  await call(cleo, 'PostCommunityLevelScore_v8', {level, gamemode: 'Freestyle', levelScore: 500});
  sql(`UPDATE "Leaderboards" SET "replayUrl" = 'http://10.0.0.1:7/parse/files/x/${encodeURIComponent(stored.name)}'`);
  for (const index of sql(`SELECT indexname FROM pg_indexes WHERE indexname LIKE 'made_%'`).split('\n')) sql(`DROP INDEX "${index}"`);
  await backend.restart();
  const [row] = await call(cleo, 'GetLevelAllLeaderboardsData_v3', {levelId: level, gamemode: 'Freestyle', limit: 9});
  assert.equal((await fetch(row.replayUrl)).status, 200, row.replayUrl);
});

test('names are sorted as people sort them, also where an older backend has stored them', async () => {
  const anna = await backend.join('Annabel'), {objectId} = await backend.send('GET', 'users/me', undefined, anna);
  const names = ['a red robot', 'Ärger', 'green frog', 'Zebra in the night', 'zoo'], user = {__type: 'Pointer', className: '_User', objectId};
  for (const userPrompt of names.toReversed()) await backend.send('POST', 'classes/AIGenericEvent', {user, userPrompt}, 'master');
  backend.sql('ALTER TABLE "AIGenericEvent" ALTER "userPrompt" TYPE text COLLATE "default"');
  await backend.restart();
  const {results} = await backend.send('GET', `classes/AIGenericEvent?order=userPrompt&where=${encodeURIComponent(JSON.stringify({user}))}`, undefined, anna);
  assert.deepEqual(results.map(one => one.userPrompt), names);
});

// Ranks are sums of counts that the database keeps. Random runs are added, improved and deleted, many of them with equal
// scores, or at the border of two ranges of scores.
test('a rank is the place among all runs', async () => {
  const names = ['Dora', 'Emil', 'Fay'], players = await Promise.all(names.map(name => backend.join(name)));
  const level = (await call(players[0], 'SaveLevel_v6', {name: 'Busy', gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true})).level.objectId;
  const score = () => 16384 * (1 + below(3)) + 128 * below(2) + below(3) - 1;
  for (const [gamemode, isBetter] of [['Freestyle', '>'], ['Drag', '<']]) {
    sql(Array.from({length: 200}, (_, n) => `INSERT INTO "Leaderboards" ("objectId", "createdAt", "updatedAt", "levelId", period, "GameMode", "user", "LevelScore")
      VALUES ('${gamemode}${n}', now(), now() - ${n} * interval '1 s', '${level}', 0, '${gamemode}', 'nobody${n}', ${score()})`).join(';'));
    for (const player of players) for (let n = 0; n < 3; n++) await call(player, 'PostCommunityLevelScore_v8', {level, gamemode, levelScore: score()});
    sql(Array.from({length: 100}, () => `${below(2) ? 'DELETE FROM "Leaderboards"' : `UPDATE "Leaderboards" SET "LevelScore" = ${score()}`} WHERE "objectId" = '${gamemode}${below(200)}'`).join(';'));
    for (const player of players) {
      const own = await call(player, 'GetLevelUserLeaderboardData_v2', {levelId: level, gamemode});
      const better = sql(`SELECT count(*) FROM "Leaderboards" other JOIN "Leaderboards" own ON own."objectId" = '${own.objectId}' AND own."GameMode" = other."GameMode" AND own."levelId" = other."levelId"
        WHERE other."LevelScore" ${isBetter} own."LevelScore" OR (other."LevelScore" = own."LevelScore" AND other."updatedAt" < own."updatedAt")`);
      assert.equal(own.Rank, 1 + Number(better), `seed ${seed}, ${gamemode} ${own.LevelScore}`);
      const near = await call(player, 'GetNearestLeaderboardsDataFromScoreWithRankDescending_v2', {levelId: level, gamemode, score: own.LevelScore, range: 30});
      const page = await call(player, 'GetLevelAllLeaderboardsData_v3', {levelId: level, gamemode, limit: 30, skip: near[0].Rank - 1});
      assert.deepEqual(near.map(row => [row.objectId, row.Rank]), page.map(row => [row.objectId, row.Rank]), `seed ${seed}`);
    }
    const all = Number(sql(`SELECT count(*) FROM "Leaderboards" WHERE "levelId" = '${level}' AND "GameMode" = '${gamemode}'`));
    const {points} = await call(players[0], 'GetLevelScoreDistribution_v1', {levelId: level, gamemode});
    const rows = [...await call(players[0], 'GetLevelAllLeaderboardsData_v3', {levelId: level, gamemode, limit: 100}), ...await call(players[0], 'GetLevelAllLeaderboardsData_v3', {levelId: level, gamemode, limit: 100, skip: 100})];
    assert.equal(points.at(-1).rank, all);
    for (const point of points) assert.equal(point.score, rows[point.rank - 1]?.LevelScore ?? point.score, `seed ${seed}, rank ${point.rank}`);
  }
});
