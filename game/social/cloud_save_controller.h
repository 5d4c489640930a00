#pragma once

// Keeps copies of the save store with the games service. There is no such service yet, so nothing is copied.
namespace game::CloudSaveController {

inline void AutoSaveToCloud() {}      // when the player is in the main menu
inline void RequestPurchaseSave() {}  // wherever he is

}  // namespace game::CloudSaveController
