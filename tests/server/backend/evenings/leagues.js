const {DAY, level} = require('../evening');

module.exports = async ({evening, anna, ben, eve, later}) => {
  const publish = async (name, more) => (await anna('SaveLevel_v6', level(name, {gameModeData: {FREESTYLE: 1, DRAGRACE: 1}, ...more}))).level.objectId;
  const levels = [await publish('Canyon'), await publish('Quarry')], gameModes = ['FREESTYLE', 'DRAGRACE'];
  const logo = await anna.upload('a logo'), league = {levelIds: levels, gameModes, displayName: 'Dusty', groupName: 'Friends', description: 'On Sundays', tags: ['fun'], resetPeriodDays: 7, logoUrl: logo.url, collage: [levels[0]], mechanicalFailures: true};
  for (const who of [ben, eve]) who.watches('GetLevelGroups', {returnCount: 9, withCardInfo: true}), who.watches('GetMyLevelGroups', {bucket: 'active', returnCount: 9, withCardInfo: true});
  const {levelGroupId, inviteCode} = await anna('SaveLevelGroup', league), here = more => ({levelGroupId, ...more});
  await ben('GetLevelGroup_v3', {inviteCode: 'ZZZZ'}), await ben('GetLevelGroup_v3', {inviteCode: inviteCode.toLowerCase()});
  ben.watches('GetLevelGroup_v3', here()), ben.watches('GetLevelGroupStandings', here()), ben.watches('GetLevelGroupProgress', here());

  // ---- Runs
  const run = (who, levelIndex, levelScore, more) => who('SubmitLevelGroupRun_v3', here({level: levels[levelIndex], levelIndex, levelScore, gamemode: ['Freestyle', 'Drag'][levelIndex], limit: 9, horsepower: 800, truckoid: 7, ...more}));
  await run(ben, 1, 20_000), await run(ben, 0, 500, {objectives: {flip: true, jump: false}, bestTime: 60}), await run(ben, 0, 400, {objectives: {flip: false, jump: true}, bestTime: 70}), await run(ben, 1, 0);
  await run(anna, 0, 600), await run(eve, 0, 100), await run(anna, 1, 0, {forfeited: true}), await run(ben, 0, 700, {runId: 'twice'}), await run(ben, 0, 700, {runId: 'twice'});
  const attach = async (who, levelScore, words) => who('AttachLevelGroupReplay_v1', here({level: levels[0], gamemode: 'Freestyle', levelScore, replayFile: await who.upload(words)}));
  await attach(ben, 700, 'Ben\'s run'), await attach(ben, 500, 'an old one'), await eve('GetLevelGroupLeader_v1', here({level: levels[0], gamemode: 'Freestyle'})), await eve('GetLevelScoreDistribution_v1', here({levelId: levels[0], gamemode: 'Freestyle'}));
  const passed = {levelId: levels[1], levelIndex: 1, gamemode: 'Drag'};
  await eve('IncrementLevelGroupProgress', here(passed)), await eve('IncrementLevelGroupProgress', here(passed)), await eve('PostLevelCompletion_v2', here({...passed, bestTime: 30_000, objectives: {finish: true}}));

  // ---- News
  const {id: announcementId} = await anna.only('PostLevelGroupAnnouncement', here({message: 'Sunday, 8 pm'})), react = (who, reaction) => who('SetLevelGroupAnnouncementReaction', {announcementId, reaction});
  await react(ben, 'thumb'), await react(anna, 'thumb'), await react(ben, 'flame'), await react(ben, ''), await react(anna, '');
  await anna.only('SaveLevelGroup', {...league, levelGroupId, mechanicalFailures: false, displayName: 'Dustier'}), await anna('SaveLevelGroup', {...league, levelGroupId, displayName: 'Dustier'});

  // ---- The next seasons
  for (const who of [anna, ben, eve]) who.watches('GetUnclaimedLeaguePodiums', {withCardInfo: true});
  const past = {bucket: 'completed', returnCount: 9, withCardInfo: true};
  await later(7 * DAY), await ben('GetMyLevelGroups', past), await ben('ClaimLevelGroupReward', here({claimId: 'a'})), await ben('ClaimLevelGroupReward', here({claimId: 'a'})), await ben('ClaimLevelGroupReward', here({claimId: 'b'}));
  await run(ben, 0, 300), await run(anna, 0, 400), await anna('PostLevelGroupAnnouncement', here({message: 'Again on Sunday'}));
  const hill = await publish('Hill'), withHill = {levelIds: [hill, ...levels], gameModes: ['FREESTYLE', ...gameModes]};
  await anna('SaveLevelGroup', {...league, ...withHill, levelGroupId, displayName: 'Dustier'}), await run(ben, 1, 21_000);
  for (const season of [1, 2, 3]) await ben('GetLevelGroupSeasonAnnouncements', here({season}));
  await later(7 * DAY), await ben('GetMyLevelGroups', past), await ben('ClaimLevelGroupReward', here({claimId: 'c'}));
  for (const search of ['DUST', 'anna', 'nothing']) await ben('GetMyLevelGroups', {returnCount: 9, search});

  // ---- A public league keeps its promise until the season is over
  const open = {...league, ...withHill, published: true, displayName: 'Open', mechanicalFailures: false}, {levelGroupId: id} = await anna('SaveLevelGroup', open), change = more => anna('SaveLevelGroup', {...open, levelGroupId: id, ...more});
  ben.watches('GetLevelGroup_v3', {levelGroupId: id});
  await publish('Hill', {level: hill, gameModeData: {DRAGRACE: 1}}), await ben('SubmitLevelGroupRun_v3', {levelGroupId: id, level: levels[0], levelIndex: 1, levelScore: 500, gamemode: 'Freestyle', limit: 9});
  await change({mechanicalFailures: true, resetPeriodDays: 14, levelIds: [levels[0]], gameModes: ['FREESTYLE']}), await anna('GetLevelGroup_v3', {levelGroupId: id, forEdit: true}), await eve('GetLevelGroup_v2', {levelGroupId: id});
  await ben('VGCC_SetIsUserFavorite_v2', {columnKey: 'favoriteLevelGroups', objectId: id, value: true}), await ben('GetLevelGroups', {favoritesOnly: true});
  const carl = await evening.join('Carl', true);
  await carl.only('SetFeaturedLevelGroup', {levelGroupId: id, featured: true}), await eve('GetLevelGroups', {featured: true});
  for (const more of [{search: 'open'}, {search: 'ANNA'}, {ownedByUser: true}, {excludeInProgress: true}, {sort: 'mostPlayed'}, {published: false}]) await ben('GetLevelGroups', more);
  evening.watched = [];  // the lists know of a change some seconds after its season has begun
  await later(8 * DAY), await ben('GetLevelGroup_v3', {levelGroupId: id});
  while (evening.backend.sql('SELECT 1 FROM "LevelGroup" WHERE next IS NOT NULL')) await new Promise(resolve => setTimeout(resolve, 200));
  await anna('SaveLevelGroup', {...open, levelIds: levels, gameModes, displayName: 'Quiet'});
  for (const more of [{}, {sort: 'mostPlayed'}, {featured: true}]) await eve('GetLevelGroups', more);
  await carl('SetFeaturedLevelGroup', {levelGroupId: id, featured: false}), await eve('GetLevelGroups', {featured: true});
};
