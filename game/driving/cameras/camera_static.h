#pragma once

#include "game/driving/cameras/camera_base.h"

namespace game {

// Stays on its parent object, or copies the pose of another object.
class CameraStatic final : public CameraBase {
public:
    Ref<engine::Transform> parent;  // the object whose pose it copies; none: it stays on its own parent
    Vec3 position;                  // offset from the parent, along the world's axes
    Vec3 lockAxis;                  // for each axis, 1 keeps the angle as it was
    Vec3 originalRotation;          // degrees

    void Init();  // remembers the object's present rotation
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraStatic>&);
};

}  // namespace game
