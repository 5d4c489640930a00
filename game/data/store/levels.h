#pragma once

#include <optional>
#include <vector>

#include "game/data/records/database_assets.h"
#include "game/data/records/results.h"

// The levels of the career: which are open, and what the player achieved in them.
namespace game::Database {

using LevelAssets = std::vector<const LevelAsset*>;

inline const std::vector<LevelAsset>& Levels() { return DatabaseAssets::AllLevels; }
const LevelAsset* Level(int oid);  // nullptr: there is none

bool IsLevelUnlocked(const LevelAsset&);
LevelAssets FindUnlockedLevels();
bool SetUnlockedLevel(int level);  // true: the level was locked before

// ---- Results. Only the best one is kept.

bool SetFreestyleScore(FreestyleResult newResult);  // false: the player was better before
void SetDragScore(DragResult newResult);
void SetSideBySideScore(const DragResult& newResult);

std::optional<FreestyleResult> GetFreestyleScore(int level);  // the best, unless that is 0 points
std::optional<FreestyleResult> FindBestFreestyleResult(int level);
std::optional<DragResult> FindBestDragResult(int level);
std::optional<SideBySideResult> FindBestSideBySideResult(int level);

float GetTotalFreestylePoints();  // over all levels
float GetTotalDragTime();         // milliseconds

}  // namespace game::Database
