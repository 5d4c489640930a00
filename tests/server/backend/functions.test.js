// Calls each function once, in an order in which all of them succeed. This shows that none uses a field that schema.js
// lacks.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const fs = require('node:fs');
const path = require('node:path');
const {Backend, bytes} = require('./backend');

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

test('every function that saves finds its fields', async () => {
  const anna = await backend.join('Anna');
  const call = (name, parameters) => backend.result(anna, name, parameters);
  const content = {name: 'Canyon', gameModes: [1], gameModeData: {DRAG: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), thumbnailBytes: bytes(9)};
  const level = (await call('SaveLevel_v6', content)).level.objectId;
  const mode = {ownId: 'made here', kind: 'mode', name: 'Tag', source: 'class Tag {}', files: {hud: '<UXML/>'}, propertySchema: [{key: 'speed'}], isPublished: true};
  const {objectId} = await call('SaveCommunityGameMode', mode);
  assert.deepEqual(await call('SaveCommunityGameMode', mode), {objectId, version: 2}, 'sent again, since the answer was lost');
  await call('IncrementGameModeUsed', {objectId});
  const scripts = {scriptedModeIds: [objectId, ''], scriptedModeNames: ['Tag', 'written in this level'], modIds: ['']};
  // The name is cut in the middle of this character.
  await call('SaveLevel_v6', {...content, level, name: 'x'.repeat(99) + '\u{1F600}'});
  const saved = await call('SaveLevel_v6', {...content, level, baseLevel: level, ...scripts, isPublished: true});
  assert.equal(saved.level.ScriptCredits[0].name, 'Tag');

  const review = {level, rating: 4, review: 'Steep'};
  assert.equal((await backend.call('ReviewLevel_v3', review, await backend.join('Rita'))).result.Rating, 4);
  assert.match((await backend.call('ReviewLevel_v3', review, anna)).error, /Others rate it/);
  await backend.result(await backend.join('Rolf'), 'ReviewLevel_v3', {...review, review: 'Too steep'});
  const {results, count} = await call('GetAndCountLevelReviews_v2', {level, count: 9, page: 0});
  assert.deepEqual([count, results.map(one => one.Review)], [2, ['Too steep', 'Steep']], 'the latest first');
  await call('SetLevelLeaderboardSeasons', {levelIds: [level], cadence: 'yearly'});
  await call('PostCommunityLevelScore_v8', {level, gamemode: 'Drag', levelScore: 9000, horsepower: 800, truckoid: 7, liveryId: 'flames'});
  await call('SetLevelHidden_v3', {level, isHidden: true});
  const {objectId: pack} = await call('SaveCommunityLevelProp', {name: 'Ramps', dataBytes: bytes(9), screenshotBytes: bytes(9), cameraOffset: {x: 1}, cameraRotation: {y: 1}, cameraFOV: 50});
  await assert.rejects(call('SaveCommunityLevelProp', {name: 'Ramps', dataBytes: bytes(9), cameraFOV: 50}), /with this name already/);
  const lost = {ownId: 'made here', name: 'Walls', dataBytes: bytes(9), cameraFOV: 50}, {objectId: walls} = await call('SaveCommunityLevelProp', lost);
  assert.equal((await call('SaveCommunityLevelProp', {...lost, name: 'High walls'})).objectId, walls);  // sent again, since the answer was lost
  assert.equal(await call('RenameCommunityLevelProp', {objectId: pack, name: 'Ramps'}), 'Ramps', 'its own name is free');
  for (const time of ['at first', 'as it took long']) assert.equal(await call('DeleteCommunityLevelProp', {objectId: pack}), true, time);
  await call('VGCC_SetIsUserFavorite_v2', {columnKey: 'favoriteLevels', objectId: level, value: true});
  await call('VGCC_ReportContent', {contentClassName: 'PublishedLevel', objectId: level, reportList: ['spam']});

  await call('ChangeUsername', {username: 'Annie'});
  await call('MarkUserForDeletion', {emailOrUsername: 'annie', password: 'hunter2'});
  const comesBack = async () => Boolean((await call('ValidateAndUpdateUserVersion', {currentVersion: 7, utcOffsetMinutes: 60})).deletionMarkedAt);
  assert.deepEqual([await comesBack(), await comesBack()], [true, false], 'she is told once');
  assert.deepEqual(await call('RequestPasswordResetCode', {emailOrUsername: 'annie'}), {ask: ''});
  const {result: {code}} = await backend.call('MakePasswordResetCode', {emailOrUsername: 'annie'}, 'master');
  await call('ResetPasswordWithCode', {emailOrUsername: 'annie', code, newPassword: 'hunter3'});
});

test('what was published stays, even if its maker publishes again at once or deletes the level, and so do drafts', async () => {
  const ben = await backend.join('Ben');
  let level;
  const save = async (revisionText, isPublished = true, more = {}) => {
    const content = {level, name: 'Quarry', gameModes: [1], gameModeData: {DRAG: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), revisionText, isPublished, ...more};
    ({result: {level: {objectId: level}}} = await backend.call('SaveLevel_v6', content, ben));
  };
  const kept = async publishedOnly =>
    (await backend.call('GetRevisions', {level, levelEditorVersion: 99, limit: 9, publishedOnly}, ben)).result.map(one => one.revisionText);

  await save('one');
  await save('two');
  await save('a draft', false);
  const nameFor = async as => (await backend.call('GetLevel_v3', {level}, as)).result.Name, name = 'Quarry at night';
  await save('a draft of another name', false, {name});
  assert.deepEqual([await nameFor(ben), await nameFor()], [name, 'Quarry']);
  await save('three');
  assert.deepEqual(await kept(true), ['three', 'two', 'one']);
  assert.deepEqual(await kept(false), ['three', 'a draft of another name', 'a draft', 'two', 'one']);

  await backend.call('DeleteLevel_v3', {level}, ben);
  assert.equal((await backend.call('DeleteLevel_v3', {level}, ben)).result, true, 'a slow call is sent again');
  assert.deepEqual(await kept(true), ['three', 'two', 'one'], 'replays were driven there');
  assert.equal((await backend.call('GetLevel_v3', {level}, ben)).result.Owner, undefined);
  const listed = more => backend.call('GetLevels_v7', {returnCount: 50, gameModes: ['DRAG'], search: 'Quarry', ...more}, ben);
  for (const more of [{}, {filterOwner: true}, {publishedOnly: 1}]) assert.deepEqual((await listed(more)).result.levels, []);
  assert.equal((await backend.call('GetLevelFromName_v3', {name: 'Quarry'}, ben)).result, null);
});

test('the operator adds templates for scripts and replaces some, and games get all of them', async () => {
  const templates = async () => (await backend.call('GetScriptTemplates', {language: 'en'})).result;
  assert.deepEqual(await templates(), [], 'games keep their own');
  const own = [{key: 'Hill', kind: 'mode', label: 'Hill', source: 'int hill;'}, {key: 'Tag', kind: 'mode', label: 'Tag', source: 'int tag;'}];
  fs.writeFileSync(path.join(backend.folder, 'script_templates.json'), JSON.stringify(own));
  const all = await templates(), find = key => all.filter(each => each.key === key);
  assert.deepEqual(find('Hill'), [own[0]]);
  assert.deepEqual(find('Tag'), [own[1]]);
  assert.match(find('FlagHunt')[0].files[0].content, /UXML/);
});
