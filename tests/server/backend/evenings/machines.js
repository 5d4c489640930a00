const {DAY, level, text} = require('../evening');

// What players have in their account when they start the game on another machine.
module.exports = async ({anna, ben, later}) => {
  // ---- Careers
  anna.watches('ListSavedGames', {state: 'home'});
  const save = (name, state, past, more) => anna('SaveGame', {name, data: text(state), career: {state, past, cash: 5000, trucks: 2, played: 3.5}, ...more}), load = name => anna.only('LoadSavedGame', {name});
  await save('AUTO_SAVE_Monday.pc', 'home', '', {picture: text('in the garage')});
  await save('AUTO_SAVE_Monday.pc', 'race', 'home'), await load('AUTO_SAVE_Monday.pc');
  await save('AUTO_SAVE_Monday.pc', 'another career', ''), await load('AUTO_SAVE_Monday.pc');
  await save('MANUAL_SAVE_1', 'party', 'home race', {picture: text('at the party')});
  await anna.only('DeleteSavedGame', {name: 'AUTO_SAVE_Monday.pc'}), await anna('DeleteSavedGame', {name: 'AUTO_SAVE_Monday.pc'}), await load('AUTO_SAVE_Monday.pc'), await load('MANUAL_SAVE_1');

  // ---- Levels that nobody has published
  anna.watches('ListLevelCopies'), anna.watches('GetLevelCopy', {ownId: 'park', state: 'a'});
  const told = {Name: 'Park', GameModes: [1], GameModeData: {FREESTYLE: 1}, ScriptedModeNames: []}, own = {ownId: 'park'};
  const keep = (state, past, more) => anna('KeepLevelCopy', {...own, state, past, told, levelEditorVersion: 7, data: text(state), ...more});
  const {level: park} = await keep('a', '', {picture: text('grass')});
  await keep('b', 'a'), await keep('from the laptop', 'a'), await anna('KeepAsRevision', {...own, state: 'b'});
  await anna('SaveLevel_v6', level('Park', {...own, level: park, state: 'c', past: 'a b', revisionText: 'With a pond'}));
  await keep('d', 'a b c', {told: {...told, Name: 'Park by night'}}), await ben('GetLevel_v3', {level: park}), await ben('GetLevelCopy', {level: park});
  await anna('DropLevelCopy', {...own, state: 'c', past: 'a b'}), await anna('DropLevelCopy', {...own, state: 'd', past: 'a b c'});

  // ---- Packs of props, scripts and leagues
  anna.watches('ListUploads'), anna.watches('GetOwnedCommunityLevelProps', {returnCount: 9}), ben.watches('GetOwnedCommunityLevelProps', {returnCount: 9});
  const pack = {name: 'Ramps', ownId: 'ramps', edition: 'one', basedOn: '', dataBytes: text('three ramps'), screenshotBytes: text('ramps'), cameraFOV: 50, cameraOffset: {x: 1, y: 2, z: 3}, cameraRotation: {x: 0, y: 90, z: 0}};
  const {objectId} = await anna('SaveCommunityLevelProp', pack), next = {...pack, edition: 'two', basedOn: 'one', dataBytes: text('four ramps'), screenshotBytes: undefined};
  await anna('SaveCommunityLevelProp', next), await anna('SaveCommunityLevelProp', {...pack, edition: 'other'}), await anna('SaveCommunityLevelProp', {...pack, ownId: 'more'});
  await anna('SaveCommunityLevelProp', {...pack, ownId: 'walls', name: 'Walls'});
  await anna.only('RenameCommunityLevelProp', {objectId, edition: 'three', name: 'Hills'}), await anna('RenameCommunityLevelProp', {objectId, edition: 'four', name: 'Walls'});
  await anna('GetOwnedCommunityLevelProps', {search: 'HILL'});
  await later(DAY);
  await anna.only('DeleteCommunityLevelProp', {objectId});
};
