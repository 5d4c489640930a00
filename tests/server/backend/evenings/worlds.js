const {DAY, HOUR, MINUTE, level, text} = require('../evening');

module.exports = async ({evening, anna, ben, eve, later}) => {
  for (const who of [anna, ben, eve]) who.watches('buildworld_list_v2', {returnCount: 9});
  const canyon = (await anna('SaveLevel_v6', level('Canyon'))).level.objectId, found = {name: 'Mudtown', baseLevelId: canyon, maxPlayers: 8, password: 'mud'};
  const {objectId} = await anna('buildworld_create_v3', found), worldId = objectId, own = more => ({objectId, ...more}), there = more => ({worldId, ...more});
  ben.watches('buildworld_loadState_v2', own({additions: true})), ben.watches('buildplot_load_v2', there({additions: true})), ben.watches('buildworld_roster_v2', there());
  await ben('buildworld_join_v3', own()), await ben('buildworld_join_v3', own({password: 'dust'})), await ben('buildworld_join_v3', own({password: 'mud'})), await ben('buildworld_join_v3', own()), await eve('buildworld_join_v3', own({password: 'mud'}));

  // ---- A session
  const enter = (who, more) => who('buildworld_acquireSession_v2', own({networkVersion: '1', ...more})), ready = who => who('buildworld_markSessionReady_v2', own({networkVersion: '1', region: 'eu'}));
  await enter(anna), await enter(ben), await ready(anna), await enter(ben), await enter(ben, {networkVersion: '2'});
  await anna('buildworld_announce_v2', there({fusionId: 1})), await ben('buildworld_announce_v2', there({fusionId: 2}));
  await anna('buildworld_trustedSchedule', there());
  await eve('buildworld_releaseSession', own()), await enter(ben), await anna('buildworld_releaseSession', own()), await enter(ben), await ready(ben), await enter(anna);
  await ben('buildworld_releaseSession', own()), await enter(anna), await ready(anna);

  // ---- Building
  const plot = there({plotId: 'p1'}), build = (name, revision, words, more) => anna.only(name, own({revision, dataBytes: text(words), ...more})), onPlot = (name, revision, words) => anna.only(name, {...plot, revision, objectCount: 250, dataBytes: text(words)});
  await anna.only('buildplot_define_v2', {...plot, bounds: {w: 9, h: 9, d: 9, x: 1, y: 2, z: 3}, assignedUserObjectId: ben.id, maxObjects: 300});
  await build('buildworld_saveState_v2', 1, 'house', {plotAssignments: {p1: 'Ben'}}), await build('buildworld_addState', 2, 'tower'), await build('buildworld_addState', 3, 'bridge'), await build('buildworld_addState', 3, 'too late');
  await onPlot('buildplot_save_v2', 1, 'hut'), await onPlot('buildplot_addState', 2, 'shed'), await onPlot('buildplot_addState', 2, 'too late');
  await ben('buildplot_save_v2', {...plot, revision: 3, objectCount: 1, dataBytes: text('his')}), await anna('buildplot_save_v2', {...plot, revision: 3, objectCount: 301, dataBytes: text('a town')}), await anna.only('buildactivity_list', there({sinceHours: 2}));
  await anna.only('buildworld_setScreenshot', own({dataBytes: text('a picture')}));
  await later(2 * HOUR), await build('buildworld_saveState_v2', 4, 'lake'), await onPlot('buildplot_save_v2', 3, 'ruin');
  await anna.only('buildplot_delete_v2', plot), await anna.only('buildplot_recover_v2', plot), await anna('buildplot_define_v2', {...plot, assignedUserObjectId: ''}), await anna('buildplot_define_v2', {...plot, assignedUserObjectId: ben.id});

  // ---- Going back, and back again
  const states = () => anna.only('buildworld_history', there()), [{checkpointId}] = await states();
  await anna.only('buildworld_loadCheckpoint', there({checkpointId, additions: true})), await states();
  await later(2 * MINUTE), await anna.only('buildworld_restore_v2', there({checkpointId, frameOnly: true})), await ben('buildworld_announce_v2', there({fusionId: 2})), await anna('buildworld_addState', own({revision: 6, dataBytes: text('hill')}));
  await anna('buildworld_restore_v2', there({checkpointId: (await states())[0].checkpointId, frameOnly: false}));
  await ben('buildworld_leaveRoster', there({fusionId: 2})), await anna('buildworld_leaveRoster', there({fusionId: 1}));

  // ---- Settings
  const set = more => anna.only('buildworld_updateSettings_v2', own(more));
  await set({noBuildDuringEvents: true}), await set({buildingDisabled: true}), await set({name: 'Dustville', maxPlayers: 4}), await set({noBuildDuringEvents: false, buildingDisabled: false});
  await set({password: 'dust'}), await ben('buildworld_join_v3', own({password: 'mud'})), await ben('buildworld_join_v3', own({password: 'dust'})), await set({password: ''});
  for (const listed of [false, true]) await anna.only('buildworld_setListed_v2', own({listed}));
  await anna.only('buildworld_close', own()), await ben('buildworld_join_v3', own()), await anna('buildworld_join_v3', own()), await ben('buildworld_join_v3', own());
  await anna('buildworld_create_v3', {...found, name: 'Second', baseLevelId: ''}), await anna('buildworld_create_v3', {...found, name: 'Second', baseLevelId: ''});

  // ---- Order
  const sessions = {ownerObjectId: anna.id}, ban = {userObjectId: eve.id, reason: 'Rams', durationMinutes: 10};
  anna.watches('mp_listBans', sessions);
  await anna('buildworld_ban', there({...ban, durationMinutes: 60})), await anna.only('buildworld_ban', there(ban)), await eve('buildworld_join_v3', own()), await later(11 * MINUTE), await eve('buildworld_join_v3', own());
  await anna.only('mp_ban', {...sessions, ...ban, durationMinutes: 0}), await eve('buildworld_join_v3', own()), await anna('buildworld_ban', there(ban)), await anna.only('mp_unban', {...sessions, userObjectId: eve.id}), await eve('buildworld_join_v3', own());
  await ben('buildreport_create', there({reportedUserObjectId: eve.id, reason: 'Rams', context: 'At the lake'}));
  const [{reportId}] = await anna.only('buildreport_list', there());
  await anna.only('buildreport_resolve', {reportId}), await anna('buildreport_list', there()), await anna('buildreport_list', there({includeResolved: true}));
  await later(DAY);
};
