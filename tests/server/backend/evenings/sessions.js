const {MINUTE} = require('../evening');

module.exports = async ({anna, ben, eve, nobody, later}) => {
  const version = {appVersion: '1'};
  await nobody('GetGameConfig_v2');
  for (const who of [ben, nobody]) who.watches('ListSessions_v2', version);
  ben.watches('GetOnlineCounts_v2', version), ben.watches('FindSessionByJoinCode_v2', {...version, joinCode: 'home1'});
  const beat = (who, more) => who('PostSessionHeartbeat_v2', {
    ...version, sessionKey: 'arena', kind: 'lobby', region: 'eu', lobbyName: 'Anna\'s place', gameMode: 'FREESTYLE', levelName: 'Canyon', playerCount: 1, maxPlayers: 8, open: true, listed: true, joinCode: 'HOME1', machine: 'annas', ...more,
  });
  await beat(anna), await beat(anna, {playerCount: 2}), await beat(eve, {playerCount: 0});
  await ben('ListSessions_v2', {...version, excludeSessionKey: 'arena'}), await ben('ListSessions_v2', {appVersion: '2'}), await ben('FindSessionByJoinCode_v2', {appVersion: '2', joinCode: 'HOME1'});
  await beat(anna, {listed: false}), await beat(anna, {listed: false, waiting: true}), await beat(anna, {open: false}), await beat(anna);
  await beat(ben, {sessionKey: 'match', kind: 'matchmaking', playerCount: 3, joinCode: '', region: 'us'});
  await beat(anna, {playerCount: 0}), await beat(anna, {sessionKey: 'next', lobbyName: 'Again'}), await beat(eve, {sessionKey: 'trap', machine: 'eves'});
  await later(2 * MINUTE);
  await beat(eve, {sessionKey: 'trap', machine: 'eves'}), await beat(anna, {sessionKey: 'tomorrow'});
  await anna('GetRelayTicket');
};
