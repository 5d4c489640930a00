// The events of free roam, as the game names them in freeroam_event_type.cpp. All players get the boards of all kinds, so nobody
// may invent some.
module.exports = [
  'BestScore2Min', 'HighestJump2Min', 'LongestJump2Min', 'LongestCombo2Min', 'DestructionDerby', 'SumoRing', 'KingOfTheHill', 'ReachAPoint',
  'CheckpointRace', 'CollectKRB', 'Tag', 'PropHunt', 'TrickScoreFrenzy', 'HotZoneTricks', 'BoostGateRush', 'CaptureTheFlag', 'FireworkShootout',
  'MoneyDropFrenzy', 'FollowTheLeader', 'BombHotPotato', 'MusicalTrucks', 'GhoulTag', 'PinataSmash',
];
