const {DAY} = require('../evening');

module.exports = async ({anna, ben, nobody, later}) => {
  anna.watches('GetMyReplays_v1', {limit: 9}), nobody.watches('ExploreReplays_v1', {sort: 'score', days: 30});
  const run = {levelName: 'Canyon', gameMode: 'Freestyle', durationSec: 62.5, bestCombo: 4, highestJump: 12, biggestDamage: 3, truckNames: ['Grimrot'], highlights: [{type: 'flip', t: 3, score: 100}]};
  const save = async (who, name, score, more) => who('SaveReplay_v1', {...run, name, score, ownId: name, replayFile: await who.upload(name), thumbnail: await who.upload(`${name}, small`), ...more});
  await save(anna, 'Jump', 100, {public: true}), await anna('RecordTosAcceptance_v1', {version: '1'}), await ben('RecordTosAcceptance_v1', {version: '1'});
  const {objectId: replayId, code} = await save(anna, 'Jump', 100, {public: true, levelFile: await anna.upload('the canyon')});
  await save(ben, 'Flip', 300, {public: true}), await save(anna, 'Crash', 200), await save(anna, 'Jump', 100);
  const change = more => anna('UpdateReplay_v1', {replayId, ...more});
  await anna.only('UpdateReplay_v1', {replayId, pinned: true}), await change({name: 'High jump'}), await change({replayFile: await anna.upload('cut'), basedOn: 'another'}), await change({replayFile: await anna.upload('cut')});
  await nobody('GetReplayByCode_v1', {code: code.toLowerCase()}), await ben('LogReplayView_v1', {replayId}), await anna.only('SetReplayExported_v1', {replayId});
  await change({public: false}), await nobody('GetReplayByCode_v1', {code}), await ben('LogReplayView_v1', {replayId});
  await change({public: true}), await change({pinned: false});
  await later(10 * DAY), await ben('ExploreReplays_v1', {days: 7}), await ben('ExploreReplays_v1', {days: 20});
  await later(21 * DAY), await change({public: true});
  await anna.only('DeleteReplay_v1', {replayId}), await anna('DeleteReplay_v1', {replayId});
  await nobody('GetGiphyThemes_v1'), await nobody('SearchGiphy_v1');
};
