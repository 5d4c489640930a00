#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/run/run.h"

// What all kinds of event in the career's arenas do alike, in the order in which they do it.
namespace game {

class GameModeBase;
class Level;
class UIEndScreen;
struct LevelAsset;
struct TruckAsset;

// ---- Before the start. The first two throw when there is none.

const LevelAsset& CareerLevel(int oid);
engine::Task<engine::Ref<Level>> OpenArena(std::string prefab, std::string modeType);

// A new camera of that name glides from one pose to another.
engine::Task<> Glide(std::string name, engine::Ref<Level>, RunPlace::Pose from, RunPlace::Pose to, float delay);
RunPlace::Pose StartingCamera(const Level&, std::size_t);
RunPlace::Pose Beside(const RunPlace::Pose& truck, engine::Vec3 aside);  // looks at it; right is its side in the light

engine::Task<> LookRound(engine::Ref<Level>);     // two such cameras over the arena, one after the other
engine::Task<> LookAtPlayer(engine::Ref<Level>);  // the first of them, then one that comes up to the player's truck

// ---- The end

int Prize(const LevelAsset&, int place);      // 1 is the first
int PaidPrize(const LevelAsset&, int place);  // what the end screen makes of that
void ReportScore(const std::string& leaderboard, int64_t score);
void CountUp(const std::string& preference);
void CheckAchievementsOnFinish(float damage);  // of a winner

// The next level; in a championship, this one. Nothing: it was open before, or there is none.
std::optional<int> UnlockPrizeLevel(const LevelAsset&, bool inChampionship);

void LeaveResults(GameModeBase&, UIEndScreen&, std::optional<int> levelUnlocked);  // announces it, then BackToMenu
void BackToMenu();                                                                 // by way of the garage

void CloseArena(const std::string& modeType);  // with all that was made for it. The player's truck keeps its damage

}  // namespace game
