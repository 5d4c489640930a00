#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/assets/preferences.h"
#include "engine/core/task.h"
#include "game/framework/platform/games_service.h"

// Keeps copies of the save store with the games service, and brings them back. One at a time, the newest last.
namespace game::CloudSaveController {

// What runs now allows a copy to be made. `forced`: also outside the main menu. Without it nothing is copied by itself.
inline std::function<bool(bool forced)> mayAutoSave;

// By itself, a second after the last call: for this weekday, and once a day for this week and this month. Nothing happens when all is
// as it was. Copies of which nothing else has gone on stay under another name: see SavedCareer. False: no copy was made.
engine::Task<bool> AutoSaveToCloudAsync(bool forced);
inline void AutoSaveToCloud() { AutoSaveToCloudAsync(false).Forget(); }     // when the player is in the main menu
inline void RequestPurchaseSave() { AutoSaveToCloudAsync(true).Forget(); }  // wherever the player is

engine::Task<bool> ManualSaveToCloudAsync();  // at the player's wish, who is told when it fails
inline void Save() { ManualSaveToCloudAsync().Forget(); }

// For whoever is about to leave: at once, and for as long as they wait. It is one that the game makes by itself.
// `isInSight`: a picture of the screen shows the career.
engine::Task<bool> SaveNowAsync(bool isInSight = true);
engine::Task<> SaveBeforeExitAsync();  // 3 seconds at most. However the game is closed, it does that

// Has the account of whoever plays got the open career? Without an account, or while nobody has played, nothing is missing.
enum class InAccount { Never, Earlier, Now };  // as it was earlier, or as it is now
InAccount Reached();

// Shows the player what this save would replace, and puts it in the place of the store if they agree. What it replaces is
// saved before. False: the store is as it was.
engine::Task<bool> RestoreAsync(CloudSaveMetadata);

// Another career comes into the place of the open one, which is saved before. Throws, and the store is as it was.
engine::Task<bool> ReplaceKeeping(std::function<engine::Task<bool>()> put, bool isInSight = true);

// For whoever has just signed out, and goes on as they were. Tells the player if it fails.
engine::Task<> GoOnWithCopyOf(std::string owner);

// All that the player may choose from: saved games, and the careers of this machine's other players. They may load all of them,
// but delete only their own.
engine::Task<std::vector<CloudSaveMetadata>> ListAsync();
engine::Task<bool> DeleteAsync(std::string name);  // if it was the last copy of the open career, that is saved anew
bool IsCareer(const CloudSaveMetadata&);           // its `deviceName` describes it
std::string OwnerOf(const CloudSaveMetadata&);     // as Ownership knows them

inline bool IsAutoSaveEnabled() { return engine::Preferences::Int("AUTO_SAVE_V2", 1) != 0; }
inline void EnableAutoSave(bool on) { engine::Preferences::Set("AUTO_SAVE_V2", int(on)); }

// The names of the copies, by the clock on the wall.
std::string GetDaySlotFilename();    // "AUTO_SAVE_Monday"
std::string GetWeekSlotFilename();   // "AUTO_SAVE_WEEK2": the second seven days of the month
std::string GetMonthSlotFilename();  // "AUTO_SAVE_March"
std::string GetTodayManualSaveFilename();

}  // namespace game::CloudSaveController
