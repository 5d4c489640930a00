#pragma once

namespace engine {
class Transform;
}

namespace game {

struct Cameras {
    // For all cameras that follow.
    static void SetFollow(bool freeRotation, engine::Transform& target, float smoothTime);
};

}  // namespace game
