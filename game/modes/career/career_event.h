#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/run/run.h"
#include "game/shell/prizes.h"

// Steps that all events in the career's arenas share, in the order in which they happen.
namespace game {

class GameModeBase;
class Level;
class UIEndScreen;
struct LevelAsset;
struct TruckAsset;

// ---- Before the start. The first two throw if the level or the arena doesn't exist.

const LevelAsset& CareerLevel(int oid);
engine::Task<engine::Ref<Level>> OpenArena(std::string prefab, std::string modeType);

// Makes a camera with this name that glides from one pose to another.
engine::Task<> Glide(std::string name, engine::Ref<Level>, RunPlace::Pose from, RunPlace::Pose to, float delay);
RunPlace::Pose StartingCamera(const Level&, std::size_t);
// A camera that stands beside the truck and looks at it. Positive x is the side that the sun lights.
RunPlace::Pose Beside(const RunPlace::Pose& truck, engine::Vec3 aside);

engine::Task<> LookRound(engine::Ref<Level>);  // two gliding cameras over the arena, one after the other
// The first of these cameras, then one that glides up to the player's truck.
engine::Task<> LookAtPlayer(engine::Ref<Level>);

// ---- The end

// Pays what the screen will show. Call it once the event is decided: the player may close the game before the results.
void Pay(const Winnings&, UIEndScreen&, std::string_view gamemode);
void ReportScore(const std::string& leaderboard, int64_t score);
void CountUp(const std::string& preference);
void CheckAchievementsOnFinish(float damage);  // call it when the player has won

// The level that a win opens: the next one, or in a championship this one. Nothing: that level is open already, or there is
// no next one.
std::optional<int> UnlockPrizeLevel(const LevelAsset&, bool inChampionship);

void LeaveResults(GameModeBase&, UIEndScreen&, std::optional<int> levelUnlocked);  // announces the level, then BackToMenu
void BackToMenu();                                                                 // shows the garage first

// Also destroys what was made for the event. The player's truck keeps its damage
void CloseArena(const std::string& modeType);

}  // namespace game
