#pragma once

// How long the player has played, over all runs of the program. It counts game time, so pauses don't count.
namespace game::PlaytimeTracker {

void Initialize();      // call it when the save store is open
void UpdatePlaytime();  // each frame; stores it every few seconds
void ForceSave();

float GetTotalPlaytime();  // seconds

}  // namespace game::PlaytimeTracker
