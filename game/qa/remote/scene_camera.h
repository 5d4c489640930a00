#pragma once

namespace engine {
class Camera;
}

namespace game::SceneCamera {

engine::Camera& Running();  // the tester's own; throws when it was not started

}  // namespace game::SceneCamera
