#pragma once

#include "engine/core/task.h"
#include "engine/render/image.h"

namespace engine {
class Camera;
}

namespace game {

namespace SceneCamera {
engine::Camera* Active();   // the tester's own; nullptr: it was not started
engine::Camera& Running();  // throws then
}  // namespace SceneCamera

engine::Task<engine::Image> PictureOf(engine::Camera&, int height);  // what it sees now, also while it is disabled

}  // namespace game
