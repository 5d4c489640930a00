#pragma once

#include <string_view>

#include "game/framework/io/json.h"

namespace engine {
class Camera;
}

namespace game::SceneCamera {

engine::Camera* Active();   // the tester's own; nullptr: it was not started
engine::Camera& Running();  // throws if it was not started
float Aspect();             // width of its pictures divided by their height
std::string_view RenderMode();
Json::List RenderModes();  // the modes that can be chosen

}  // namespace game::SceneCamera
