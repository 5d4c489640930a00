#pragma once

#include <vector>

#include "engine/core/task.h"
#include "game/run/drag/tables.h"

// What is shown between two races of a player's level. Each lasts until the player goes on.
namespace game {

inline constexpr const char* kDragScreens = "DragRaceGameModeRunner";  // the type of their objects

engine::Task<bool> ShowHeatPanel(HeatResult, bool mayRetry);  // true: they want to drive it again
engine::Task<> ShowQualifyingPanel(QualifyingTable);
engine::Task<> ShowBracketPanel(std::vector<std::vector<int>> rounds,
                                int playerTruck);  // trucks, by rounds that they reached

}  // namespace game
