#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/scenes.h"

namespace engine {
class SceneObject;
class Transform;
}  // namespace engine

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

// Menus and displays of the sprite kit. Modes file them under a type, and clear that when they close.
struct UI {
    // From the template "UI/<path>", at a local position. Throws when there is none.
    static engine::SceneObject& CreateImmediate(std::string name, std::string type, std::string_view path,
                                                engine::Transform* parent = nullptr, engine::Vec3 position = {},
                                                engine::Quat rotation = {});
    static void ClearAllFromType(std::string_view type);
    static void UpdateRootScale();  // the kit measures in lines of a screen 800 high
};

}  // namespace game::Generator
