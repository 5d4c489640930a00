#pragma once

#include <string>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace game {

class CameraStatic;

// A camera for a staged scene. As long as it exists, it shows the picture; after that, the previous camera does.
class StagedCamera {
public:
    StagedCamera(std::string name, engine::Object& owner);
    StagedCamera(const StagedCamera&) = delete;
    ~StagedCamera();

    static bool AnyShows() { return alive_ > 0; }  // buttons over the picture would spoil it

    static constexpr float FieldOfView = 50;
    // The camera drifts around this pose
    void Look(engine::Vec3 from, engine::Vec3 at, float positionFloat, float rotationFloat);
    void LeaveRoom(engine::Vec2 share);  // keeps these shares of the screen free for a menu, at its left and its top

private:
    static inline int alive_ = 0;
    std::string name_, before_;
    engine::Ref<CameraStatic> camera_;
};

}  // namespace game
