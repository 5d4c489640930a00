// What players do in the menus, and how often. The ids are those of the records in town.sql.
const {randomBytes} = require('node:crypto');

const LEVELS = 20_000, LEAGUES = 200;
const id = (kind, number) => kind + String(number).padStart(10 - kind.length, '0');
const upTo = most => 1 + Math.floor(Math.random() * most);
const popularLevel = () => id('level', 1 + Math.floor(LEVELS * Math.random() ** 3));
const league = () => id('league', upTo(LEAGUES));

const bytes = size => ({__type: 'Bytes', base64: randomBytes(size).toString('base64')});
const career = bytes(200_000), picture = bytes(20_000);

const levelPage = {
  returnCount: 20, pgToken: '', sortColumnName: 'Ranked', minTime: {__type: 'Date', iso: '1970-01-01T00:00:00.000Z'}, search: '', filterOwner: false, publishedOnly: 1, hiddenOnly: 0, filterTemplate: -1,
  gameModes: ['FREEROAM', 'FREESTYLE', 'DRAGRACE', 'FLOORISLAVA', 'SCRIPTED'], internalFilters: ['TEST'], levelEditorVersion: 8, communityScriptId: '', scriptFilter: 'any',
};
const freestyle = {gamemode: 'Freestyle', horsepower: 1500, truckoid: 3, bestCombo: 4};

// [how often, function, its parameters]
module.exports = [
  [4, 'GetGameConfig_v2', () => ({})],
  [6, 'CheckMessages', () => ({})],
  [8, 'GetLevels_v7', () => levelPage],
  [2, 'GetLevels_v7 newest, second page', () => ({...levelPage, sortColumnName: 'PublishedAt', pgToken: '20'})],
  [2, 'GetLevels_v7 of one mode', () => ({...levelPage, sortColumnName: 'HighestPlayCount', gameModes: ['DRAGRACE']})],
  [4, 'GetLevels_v7 search', () => ({...levelPage, search: `level ${upTo(999)}`})],
  [1, 'GetRisingLevels', () => levelPage],
  [1, 'GetTopCreatorLevels', () => levelPage],
  [1, 'GetRandomLevels', () => ({...levelPage, minRating: 3})],
  [7, 'GetLevelGroups', () => ({returnCount: 20, withCardInfo: true, published: true})],
  [3, 'GetMyLevelGroups', () => ({returnCount: 20, withCardInfo: true, bucket: 'active'})],
  [1, 'GetMyLevelGroups completed', () => ({returnCount: 20, withCardInfo: true, bucket: 'completed'})],
  [5, 'GetLevelGroup_v3', () => ({levelGroupId: league()})],
  [4, 'GetLevelGroupStandings', () => ({levelGroupId: league()})],
  [2, 'GetUnclaimedLeaguePodiums', () => ({withCardInfo: true})],
  [10, 'GetLevelAllLeaderboardsData_v3', () => ({levelId: popularLevel(), gamemode: 'Freestyle', limit: 20, skip: 0})],
  [5, 'GetLevelUserLeaderboardData_v2', () => ({levelId: popularLevel(), gamemode: 'Freestyle'})],
  [2, 'GetNearestLeaderboardsDataFromScoreWithRankDescending_v2', () => ({...freestyle, levelId: popularLevel(), range: 15, score: upTo(900_000)})],
  [1, 'GetLevelScoreDistribution_v1', () => ({levelId: popularLevel(), gamemode: 'Freestyle'})],
  [2, 'GetAndCountLevelReviews_v2', () => ({level: popularLevel(), count: 20, page: 0})],
  [8, 'PostCommunityLevelScore_v8', () => ({...freestyle, level: popularLevel(), levelScore: upTo(900_000)})],
  [3, 'SubmitLevelGroupRun_v3', () => {
    const number = upTo(LEAGUES), runId = randomBytes(16).toString('hex');
    return {...freestyle, levelGroupId: id('league', number), level: id('level', number * 10), levelIndex: 0, levelScore: upTo(900_000), runId, limit: 10};
  }],
  [4, 'SaveGame', () => ({name: `auto.${upTo(5)}`, data: career, picture})],
  [1, 'ListSavedGames', () => ({})],
  [5, 'ListSessions_v2', () => ({appVersion: '1'})],
  [3, 'PostSessionHeartbeat_v2', player => ({sessionKey: `of ${player}`, playerCount: 3, maxPlayers: 8, kind: 'lobby', open: true, listed: true, appVersion: '1'})],
].map(([weight, name, parameters]) => ({weight, name, function: name.split(' ')[0], parameters}));
