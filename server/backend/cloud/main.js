// The game's functions. Whatever is not defined here answers 141.
require('./guards');
require('./accounts');
require('./community');
require('./levels');
require('./level_lists');
require('./reviews');
require('./boards');
require('./props');
require('./scripts');
require('./sessions');
const relays = require('./relays');

Parse.Cloud.define('GetGameConfig_v2', () => ({
  success: true,
  config: relays.config(),
  features: {replays: true, freeroam_v2: true, communityGameModes: true},
  merchItems: [],
}));

// The game asks these of everybody who signs in. This backend has no liveries and no leagues.
Parse.Cloud.define('RestoreLiveryTrucks_v2', () => ({rows: []}));
Parse.Cloud.define('GetUnclaimedLeaguePodiums', () => ({rewards: []}));
