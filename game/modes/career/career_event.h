#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/run/run.h"

// Steps that all events in the career's arenas share, in the order in which they happen.
namespace game {

class GameModeBase;
class Level;
class UIEndScreen;
struct LevelAsset;
struct TruckAsset;

// ---- Before the start. The first two throw when there is none.

const LevelAsset& CareerLevel(int oid);
engine::Task<engine::Ref<Level>> OpenArena(std::string prefab, std::string modeType);

// Makes a camera with this name that glides from one pose to another.
engine::Task<> Glide(std::string name, engine::Ref<Level>, RunPlace::Pose from, RunPlace::Pose to, float delay);
RunPlace::Pose StartingCamera(const Level&, std::size_t);
RunPlace::Pose Beside(const RunPlace::Pose& truck, engine::Vec3 aside);  // looks at it; right is its side in the light

engine::Task<> LookRound(engine::Ref<Level>);     // two such cameras over the arena, one after the other
engine::Task<> LookAtPlayer(engine::Ref<Level>);  // the first of them, then one that comes up to the player's truck

// ---- The end

int Prize(const LevelAsset&, int place);      // 1 is the first
int PaidPrize(const LevelAsset&, int place);  // the cash that the end screen shows for this place
void ReportScore(const std::string& leaderboard, int64_t score);
void CountUp(const std::string& preference);
void CheckAchievementsOnFinish(float damage);  // for the winner

// The level that a win opens: the next one, or in a championship this one. Nothing: it is open already, or there is none.
std::optional<int> UnlockPrizeLevel(const LevelAsset&, bool inChampionship);

void LeaveResults(GameModeBase&, UIEndScreen&, std::optional<int> levelUnlocked);  // announces it, then BackToMenu
void BackToMenu();                                                                 // shows the garage first

// Also destroys what was made for the event. The player's truck keeps its damage
void CloseArena(const std::string& modeType);

}  // namespace game
