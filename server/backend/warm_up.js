// The first requests to a new process take twenty times as long: functions must be compiled, and each connection plans its
// queries. If hundreds of players came at once, they would wait for seconds. So a new process first sends the most frequent
// requests to itself.
const {once} = require('node:events');
const http = require('node:http');

const AT_ONCE = 10, ROUNDS = 2;  // as many as a process has connections to the database

module.exports = async (app, {appId, dotNetKey}) => {
  const server = http.createServer(app).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const headers = {'X-Parse-Application-Id': appId, 'X-Parse-Windows-Key': dotNetKey, 'Content-Type': 'application/json'};
  const ask = async (name, parameters = {}) => {
    const reply = await fetch(`http://127.0.0.1:${server.address().port}/parse/functions/${name}`, {method: 'POST', headers, body: JSON.stringify(parameters)});
    return (await reply.json()).result;
  };
  const visit = async () => {
    const {levels: [level]} = await ask('GetLevels_v7', {returnCount: 20, sortColumnName: 'Ranked', publishedOnly: 1});
    const {levelGroups: [league]} = await ask('GetLevelGroups', {returnCount: 20, withCardInfo: true, published: true});
    const board = {levelId: level?.objectId, gamemode: 'Freestyle', limit: 20}, levelGroupId = league?.objectId;
    await Promise.all([
      ask('GetGameConfig_v2'), ask('ListSessions_v2'), ask('GetRisingLevels', {returnCount: 20}), ask('GetLevelGroup_v3', {levelGroupId}), ask('GetLevelGroupStandings', {levelGroupId}),
      ask('GetLevelAllLeaderboardsData_v3', board), ask('GetNearestLeaderboardsDataFromScoreWithRankDescending_v2', {...board, score: 1, range: 15}), ask('GetAndCountLevelReviews_v2', {level: level?.objectId, count: 20}),
    ]);
  };
  try {
    for (let round = 0; round < ROUNDS; round++) await Promise.all(Array.from({length: AT_ONCE}, visit));
  } catch {}  // if this fails, the first players wait a little longer
  server.closeAllConnections();
  server.close();
};
