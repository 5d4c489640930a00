const {MODES, level} = require('../evening');

module.exports = async ({evening, anna, ben, eve}) => {
  const list = {returnCount: 9, kind: 'mode', apiVersion: 3};
  ben.watches('GetCommunityGameModes', list);
  const tag = {
    ownId: 'tag', edition: 'one', basedOn: '', kind: 'mode', name: 'Tag', description: 'Catch them', source: 'class Tag {}', scope: 'roam', files: {'hud.uxml': '<UXML/>'}, tags: ['party'],
    propertySchema: [{key: 'speed', label: 'Speed', type: 'int', required: true}], apiVersion: 2, aiTrucks: 3, isPublished: true,
  };
  const {objectId} = await anna('SaveCommunityGameMode', tag), second = {...tag, objectId, edition: 'two', basedOn: 'one', source: 'class Tag { int speed; }'};
  anna.watches('GetCommunityGameModeLatestVersions', {objectIds: [objectId]}), eve.watches('GetCommunityGameModeLatestVersions', {objectIds: [objectId]});
  await anna.only('SaveCommunityGameMode', second), await anna('SaveCommunityGameMode', second), await anna('SaveCommunityGameMode', {...second, edition: 'other', basedOn: 'one'});
  await anna('SaveCommunityGameMode', {...second, edition: 'four', basedOn: 'three', past: 'one two'});  // the server has missed one
  await ben('IncrementGameModeUsed', {objectId});
  await anna('SaveLevel_v6', level('Canyon', {gameModeData: {SCRIPTED: 1}, scriptedModeIds: [objectId], scriptedModeNames: ['Tag'], modIds: [''], modNames: ['Own']}));
  for (const more of [{communityScriptId: objectId}, {communityScriptId: 'another'}, {scriptFilter: 'mode+mod'}]) await ben('GetLevels_v7', {returnCount: 9, gameModes: MODES, ...more});

  await anna.only('SetCommunityGameModePublic', {objectId, isPublic: false});
  await eve('GetCommunityGameMode', {objectId}), await anna('GetCommunityGameMode', {objectId}), await eve('IncrementGameModeUsed', {objectId});
  await anna('GetCommunityGameModes', {...list, filterOwner: anna.id}), await eve('GetCommunityGameModes', {...list, filterOwner: anna.id}), await anna('SetCommunityGameModePublic', {objectId, isPublic: true});
  await ben('SaveCommunityGameMode', {...tag, ownId: 'moon', kind: 'mod', name: 'Moon'}), await ben('SaveCommunityGameMode', {...tag, ownId: 'hill', name: 'Hill', tags: []});
  for (const more of [{kind: 'mod'}, {apiVersion: 1}, {search: 'PARTY'}, {search: 'hill'}, {sortBy: 'popular'}, {returnCount: 1}, {returnCount: 1, pgToken: '1'}]) await eve('GetCommunityGameModes', {...list, ...more});
  await eve('GetScriptTemplates');

  // ---- The assistant. Three requests at a time
  const jobs = [];
  for (let i = 0; i < 4; i++) jobs.push((await anna('ScriptAI_Start', {op: 'create'})).jobId);
  const ask = (who, content) => who('ScriptAI_Turn', {jobId: jobs[0], request: {messages: [{role: 'user', content}]}});
  for (const words of ['Make it rain.', 'Now snow.']) {
    await ask(eve, words);
    const {turnId} = await ask(anna, words);
    while (!(await evening.ask(anna, 'ScriptAI_TurnResult', {turnId})).result.done);
    await anna.only('ScriptAI_TurnResult', {turnId});
  }
  await anna.only('ScriptAI_Finish', {jobId: jobs[0]}), await ask(anna, 'And wind.'), await anna('ScriptAI_Start', {op: 'fix'});
};
