const {DAY, HOUR, level} = require('../evening');

module.exports = async ({evening, anna, ben, eve, operator, later}) => {
  const objectId = (await anna('SaveLevel_v6', level('Canyon', {gameModeData: {FREESTYLE: 1, DRAGRACE: 1}}))).level.objectId, onLevel = {levelId: objectId, gamemode: 'Freestyle'};
  const paint = (await operator('classes/ZOZizizaEvent', {truckName: 'Flames', prefabName: 'livery_pickup_1', iconFile: await anna.upload('icon'), iconFileAdmin: await anna.upload('large icon')})).objectId;
  const drive = (who, levelScore, gamemode = 'Freestyle', more) => who('PostCommunityLevelScore_v8', {level: objectId, gamemode, levelScore, horsepower: 800, truckoid: 7, liveryId: paint, bestCombo: 3, ...more});
  ben.watches('GetLevelAllLeaderboardsData_v3', onLevel), ben.watches('GetLevelUserLeaderboardData_v2', onLevel), ben.watches('GetLevel_v3', {level: objectId});

  await drive(anna, 500), await drive(ben, 700);
  const attach = async (who, levelScore, words) => who('AttachLeaderboardReplay_v1', {level: objectId, gamemode: 'Freestyle', levelScore, boards: ['level 0'], replayFile: await who.upload(words)});
  await attach(ben, 700, 'Ben\'s run'), await drive(ben, 600), await drive(eve, 800), await drive(ben, 900), await attach(ben, 700, 'an old run');
  for (const [who, time] of [[anna, 30_000], [ben, 20_000], [anna, 25_000], [ben, 21_000], [eve, 0], [eve, 5]]) await drive(who, time, 'Drag');
  const race = {...onLevel, gamemode: 'Drag'};
  await eve('GetLevelAllLeaderboardsData_v3', race), await eve('GetLevelAllLeaderboardsData_v3', {...race, skip: 1, limit: 1}), await eve('GetLevelScoreDistribution_v1', race);
  for (const way of ['Ascending', 'Descending']) await eve(`GetNearestLeaderboardsDataFromScoreWithRank${way}_v2`, {...race, score: 22_000, range: 2});

  // ---- Seasons
  ben.watches('GetLevelLeaderboardPeriods', {levelId: objectId});
  await anna.only('SetLevelLeaderboardSeasons', {levelIds: [objectId], cadence: 'monthly'}), await drive(ben, 300);
  await later(10 * DAY), await anna('SetLevelLeaderboardSeasons', {levelIds: [objectId], cadence: 'quarterly'}), await drive(anna, 400);
  await later(40 * DAY), await drive(anna, 200), await drive(eve, 100, 'Freestyle', {waited: 2 * 24 * 3600});
  const {current, periods} = await ben('GetLevelLeaderboardPeriods', {levelId: objectId});
  for (const {periodStart} of [current, ...periods]) await ben('GetLevelPeriodLeaderboardData_v2', {levelId: objectId, periodStart});

  // ---- Each level has its own plays
  ben.watches('GetLevels_v7', {returnCount: 9, search: 'Hill', gameModes: ['FREESTYLE']});
  for (let i = 1; i <= 6; i++) {
    const {level: hill} = await anna('SaveLevel_v6', level(`Hill ${i}`));
    await ben('PostCommunityLevelScore_v8', {level: hill.objectId, gamemode: 'Freestyle', levelScore: 100});
  }

  // ---- Events of free roam
  eve.watches('GetEventLeaderboards', {limit: 9}), eve.watches('GetEventChampions', {days: 7, limit: 9});
  const score = (who, points, eventType = 'SumoRing') => who('PostEventRecord_v2', {eventType, score: points, liveryId: paint}), win = who => who('PostEventWin_v2', {eventType: 'SumoRing', liveryId: paint});
  await score(ben, 50), await score(ben, 40), await score(ben, 60), await score(anna, 55), await score(anna, 5, 'PinataSmash');
  await win(ben), await win(ben), await later(60_000), await win(ben), await win(anna);
  await later(HOUR);
  const carl = await evening.join('Carl', true), banned = {userId: ben.id, reason: 'He cheats'};
  await carl.only('AdminSetUserBanned', {...banned, banned: true}), await score(ben, 90), await win(ben), await carl('AdminSetUserBanned', {...banned, banned: false});
  const record = evening.backend.sql(`SELECT "objectId" FROM "EventRecord" WHERE "BestScore" = 55`);
  await carl.only('AdminDeleteEventScore', {objectId: record});
  await later(8 * DAY);
};
