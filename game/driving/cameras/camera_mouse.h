#pragma once

#include "game/driving/cameras/camera_base.h"

namespace game {

// Flies by keys and mouse, for those who build the game. The T key makes it keep looking at the player's truck, and ends
// that.
class CameraMouse final : public CameraBase {
public:
    float rotationX = 0, rotationY = 0, rotationZ = 0;  // degrees
    float lookSpeed = 1, moveSpeed = 0.2f;              // both for each frame
    bool track = false;
    Ref<engine::Body> trackRigidbody;
    float trackingLead = 0;  // seconds

    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraMouse>&);

private:
    void Look();
    void Move();
    void SwitchTracking();
};

// A camera that other code moves.
class CameraFree final : public CameraBase {
public:
    static void Describe(engine::Type<CameraFree>&);
};

}  // namespace game
