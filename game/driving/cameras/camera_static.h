#pragma once

#include "game/driving/cameras/camera_base.h"

namespace game {

// Rides on what it hangs under, or copies the pose of another object.
class CameraStatic final : public CameraBase {
public:
    Ref<engine::Transform> parent;  // whom it copies; none: it rides
    Vec3 position;                  // from the parent, along the world's axes
    Vec3 lockAxis;                  // 1: keeps this angle as it was
    Vec3 originalRotation;          // degrees

    void Init();  // remembers how it is turned
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraStatic>&);
};

}  // namespace game
