#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/scene/scenes.h"

// Makes what modes ask for, and remembers it, so that they can clear it away when they close.
namespace game::Generator {

struct Global {
    static void ManualUpdate();  // each frame in a mode, before the mode's own
};

// The arenas of the career. All scenes but "Game", which the machine lives in, count as theirs.
struct Levels {
    // The level, and what its kind of event adds: "level_07" with "level_07_freestyle" or "level_07_drag". What was open
    // before is closed first. Gives a scene that is not valid when there is none of this name.
    static engine::Task<engine::Scene> Create(std::string name, std::string modeType);
    static void ClearAll();
};

}  // namespace game::Generator
