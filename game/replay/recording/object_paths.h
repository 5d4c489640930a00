#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/core/object.h"
#include "engine/scene/scenes.h"

namespace engine {
class Transform;
}

// How a recorded thing is found again: "Axle#1/Wheel#0" below a truck, "Arena:Ramp#0/Gate#2" in a level. Both the name and
// the place among its siblings must fit, so templates must keep their order.
namespace game {

std::string RelativePath(const engine::Transform* root, const engine::Transform&);  // empty for the root itself
std::string ScenePath(const engine::Transform&);
engine::Transform* ResolveRelative(engine::Transform& root, std::string_view path);  // nullptr: there is no such object
engine::Transform* ResolveScene(std::string_view path);

bool IsLevelScene(engine::Scene);

using RootSet = std::unordered_set<engine::Ref<engine::SceneObject>>;
std::vector<engine::SceneObject*> LoadedRoots();  // of all loaded scenes, in order
RootSet LoadedRootSet();

}  // namespace game
