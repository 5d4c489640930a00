#pragma once

#include <vector>

#include "engine/core/task.h"
#include "game/run/drag/tables.h"

// What is shown between two races of a player's level. Each lasts until the player goes on.
namespace game {

inline constexpr const char* kDragScreens = "DragRaceGameModeRunner";  // the type of their objects

engine::Task<bool> ShowHeatPanel(HeatResult, bool mayRetry);  // true: the player wants to repeat the race
engine::Task<> ShowQualifyingPanel(QualifyingTable);
engine::Task<> ShowBracketPanel(std::vector<std::vector<int>> rounds,
                                int playerTruck);  // `rounds`: for each round, the trucks that have reached it

}  // namespace game
