#pragma once

namespace engine {
class Camera;
}

namespace game::SceneCamera {

engine::Camera* Active();   // the tester's own; nullptr: it was not started
engine::Camera& Running();  // throws then

}  // namespace game::SceneCamera
