#pragma once

#include "game/driving/cameras/camera_base.h"

namespace game {

// Stands still and turns after its target.
class CameraSmoothLook final : public CameraBase {
public:
    float damping = 6;
    bool smooth = true;  // false: never lags behind

    void OnStart() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraSmoothLook>&);
};

// Keeps its target between itself and what it looks at, and falls back when that goes fast.
class CameraSmoothLookFrame final : public CameraBase {
public:
    Ref<engine::Transform> lookAtTarget;
    Ref<engine::Body> trackRigidbody;  // the target's body, whose speed counts; without one, the camera doesn't move
    float trackingLead = 0;            // seconds
    float distance = 0, height = 5;    // metres behind and above the target
    float damping = 2, rotationDamping = 5;

    CameraSmoothLookFrame() {
        looksOverEdge_ = stopsBeforeCars_ = true;
        shownFrom_ = 0.2f;
    }

    void OnUpdate() override;

    static void Describe(engine::Type<CameraSmoothLookFrame>&);

private:
    engine::Vec3 free_, shown_;  // free_: where the camera would be without walls; shown_: where it is
};

}  // namespace game
