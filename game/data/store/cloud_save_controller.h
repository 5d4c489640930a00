#pragma once

#include "engine/assets/preferences.h"

// Keeps copies of the save store with the games service. There is no such service yet, so nothing is copied.
namespace game::CloudSaveController {

inline void AutoSaveToCloud() {}      // when the player is in the main menu
inline void RequestPurchaseSave() {}  // wherever he is
inline void Save() {}                 // at his wish
inline void LoadData() {}             // one that he chooses

inline bool IsAutoSaveEnabled() { return engine::Preferences::Int("AUTO_SAVE_V2", 1) != 0; }
inline void EnableAutoSave(bool on) { engine::Preferences::Set("AUTO_SAVE_V2", int(on)); }

}  // namespace game::CloudSaveController
