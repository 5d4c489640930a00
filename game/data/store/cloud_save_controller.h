#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/assets/preferences.h"
#include "engine/core/task.h"
#include "game/framework/platform/games_service.h"

// Keeps copies of the save store among the saved games, on this machine and with the account, and brings them back. One at a
// time, the newest last.
namespace game::CloudSaveController {

// Whether the present mode allows a copy to be made. `forced`: also outside the main menu. If this isn't set, nothing is
// copied automatically.
inline std::function<bool(bool forced)> mayAutoSave;

// Whether the truck stands where pictures show it. If this isn't set, pictures don't wait.
inline std::function<bool()> isPosed;

// Saves automatically, a second after the last call: a copy for this weekday, and once a day copies for this week and this
// month. Does nothing if nothing has changed. Copies that no later save has come from are kept under another name: see
// SavedCareer. False: no copy was made.
engine::Task<bool> AutoSaveToCloudAsync(bool forced);
inline void AutoSaveToCloud() { AutoSaveToCloudAsync(false).Forget(); }     // when the player is in the main menu
inline void RequestPurchaseSave() { AutoSaveToCloudAsync(true).Forget(); }  // wherever the player is

engine::Task<bool> ManualSaveToCloudAsync();  // saves because the player wants it, and tells them if it fails
inline void Save() { ManualSaveToCloudAsync().Forget(); }

// Saves at once when the player is about to leave, as an automatic save. They see a spinner and can stop waiting.
// `isInSight`: a picture of the screen shows the career.
engine::Task<bool> SaveNowAsync(bool isInSight = true);
engine::Task<> SaveBeforeExitAsync();  // takes 3 seconds at most. Called however the game is closed

// Whether the account of the present player has the open career. Without an account, or while nobody has played, nothing is
// missing.
enum class InAccount { Never, Earlier, Now };  // never; in an earlier state; as it is now
InAccount Reached();

// Shows the player what this save would replace, and puts it in the place of the store if they agree. What it replaces is
// saved before. False: the store is as it was.
engine::Task<bool> RestoreAsync(CloudSaveMetadata);

// Saves the open career, then replaces it. If that fails, it throws and the store stays as it was.
engine::Task<bool> ReplaceKeeping(std::function<engine::Task<bool>()> put, bool isInSight = true);

// For a player who has signed out and wants to go on with the same career. Tells them if that fails.
engine::Task<> GoOnWithCopyOf(std::string owner);

// Everything that the player can load: saved games, and the careers of other players on this machine. They can only delete
// their own.
engine::Task<std::vector<CloudSaveMetadata>> ListAsync();
engine::Task<bool> DeleteAsync(std::string name);  // if it was the last copy of the open career, that career is saved again
bool IsCareer(const CloudSaveMetadata&);           // whether a saved game is a career, which `deviceName` then describes
std::string OwnerOf(const CloudSaveMetadata&);     // the owner, in the names that Ownership uses

inline bool IsAutoSaveEnabled() { return engine::Preferences::Int("AUTO_SAVE_V2", 1) != 0; }
inline void EnableAutoSave(bool on) { engine::Preferences::Set("AUTO_SAVE_V2", int(on)); }

// The names of the copies, by the clock on the wall.
std::string GetDaySlotFilename();    // "AUTO_SAVE_Monday"
std::string GetWeekSlotFilename();   // "AUTO_SAVE_WEEK2": the second seven days of the month
std::string GetMonthSlotFilename();  // "AUTO_SAVE_March"
std::string GetTodayManualSaveFilename();

}  // namespace game::CloudSaveController
