// All functions that the game can call. A call of an unknown one gets the protocol's error 141.
require('./guards');
require('./key_proof');
require('./session_proof');  // for games that know no keys yet
require('./accounts');
require('./new_passwords');
require('./archived_liveries');
require('./assistant');
require('./community');
require('./leaving');
require('./levels');
require('./level_copies');
require('./level_lists');
require('./reviews');
require('./boards');
require('./props');
require('./uploads');
require('./scripts');
require('./sessions');
require('./leagues');
require('./league_lists');
require('./league_runs');
require('./league_prizes');
require('./replays');
require('./unnamed_files');
require('./points');
require('./profile');
require('./saves');
require('./events');
require('./bans');
require('./liveries');
require('./pictures');
require('./worlds');
require('./world_sessions');
require('./world_states');
require('./old_checkpoints');
require('./long_texts');
const courses = require('./courses');
const relays = require('./relays');
const {define, anybody, perMinute} = require('./rights');

define('GetGameConfig_v2', anybody, perMinute(300), {}, async () => ({
  success: true,
  config: {...relays.config(), ...await courses.config()},
  // Each feature can be switched off for all players, without a new version of the game. The last two are modes of matches.
  features: {replays: true, freeroam_v2: true, communityGameModes: true, dragRaceMatches: true},
  merchItems: [],
}));
