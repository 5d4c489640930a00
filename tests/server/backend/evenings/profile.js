const {DAY, HOUR, MINUTE, level} = require('../evening');

module.exports = async ({evening, anna, ben, eve, operator, later}) => {
  anna.watches('users/me'), anna.watches('CheckMessages'), ben.watches('CheckMessages');

  // Points for what players do, some of which wait until they are claimed
  for (const claimedSocialPointsToAdd of [3, 3, 4]) await anna('IncreaseClaimedSocialPoints', {claimedSocialPointsToAdd});
  for (const name of ['ClaimRateAppReward', 'ClaimRateAppReward', 'ClaimJoinGroupReward', 'ClaimJoinGroupReward']) await anna(name);
  await anna('RecordTosAcceptance_v1', {version: '1'});
  await anna('SaveLevel_v6', level('Canyon')), await anna('SaveLevel_v6', level('Quarry'));
  await anna('SaveReplay_v1', {replayFile: await anna.upload('a run'), public: true});
  const newcomer = await evening.join('Fay');
  await newcomer('ThankFriend', {username: 'Nobody'}), await anna('ThankFriend', {username: 'Fay'}), await newcomer('ThankFriend', {username: ' ANNA '}), await newcomer('ThankFriend', {username: 'Ben'});
  await anna('ClaimUnclaimedSocialPoints'), await anna('ClaimUnclaimedSocialPoints');
  await later(DAY);
  for (let i = 0; i < 4; i++) await anna('IncreaseClaimedSocialPoints', {claimedSocialPointsToAdd: 1});
  await anna('IncreaseClaimedSocialPoints', {claimedSocialPointsToAdd: 1}), await later(5 * MINUTE), await anna('IncreaseClaimedSocialPoints', {claimedSocialPointsToAdd: 1});

  await anna('UploadScreenshot', {imageBytes: 'AAAA'});
  const poster = await anna.upload('a poster'), hangUp = assignments => anna('SetPosterAssignments', {assignments});
  await hangUp({wall: {eventId: 'made', url: poster.url, updatedAt: 'on Monday'}, door: {eventId: 'stolen', url: 'https://stranger.example.org/a.png', updatedAt: 'on Monday'}});
  await hangUp({wall: {eventId: 'made', url: poster.url, updatedAt: 'on Tuesday'}});

  const star = (columnKey, objectId, value) => anna('VGCC_SetIsUserFavorite_v2', {columnKey, objectId, value}), hasStar = (columnKey, objectId) => anna('VGCC_GetIsUserFavorite', {columnKey, objectId});
  await star('favoriteAuthors', ben.id, true), await star('favoriteAuthors', eve.id, true), await star('favoriteLevels', 'pit', true);
  await hasStar('favoriteAuthors', ben.id), await hasStar('favoriteLevels', ben.id);
  await star('favoriteAuthors', ben.id, false), await hasStar('favoriteAuthors', ben.id);
  await anna('VGCC_ReportContent', {contentClassName: 'Replay', objectId: 'pit', reportList: []}), await anna('VGCC_ReportContent', {contentClassName: 'Replay', objectId: 'pit', reportList: ['spam']});

  const write = (body, more) => operator('classes/Message', {body, ...more}), toAnna = {type: 'player', from: 'Carl', to: {__type: 'Pointer', className: '_User', objectId: anna.id}};
  for (const [body, more] of [['New season', {type: 'global'}], ['Well done', toAnna], ['Thank you', toAnna], ['See you', toAnna]]) await write(body, more), await later(HOUR);
  const {messages} = await anna('GetMessages', {type: '', limit: 2});
  await anna('GetMessages', {type: '', limit: 2, before: messages.at(-1).at}), await anna('GetMessages', {type: 'global', limit: 2});
  await ben('MarkRead', {ids: messages.map(one => one.id)});
  await anna('MarkRead', {ids: [messages[0].id]}), await anna('MarkRead', {ids: [], globalBefore: Math.floor(evening.time / 1000)});
  await write('Another season', {type: 'global'});
  await (await evening.join('Gus'))('CheckMessages');
};
