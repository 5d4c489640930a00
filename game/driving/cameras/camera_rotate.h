#pragma once

#include "engine/core/task.h"
#include "engine/input/touch.h"
#include "game/driving/cameras/camera_base.h"

namespace game {

class TruckUpgrade;

enum class CameraRotateState { Orbit, Zoom };

// Turns round its target by finger, and spins on for a while; or turns by itself. Two fingers bring it closer.
class CameraRotate final : public CameraBase {
public:
    float x = 0, y = 0;                            // yaw and pitch, degrees
    float distance = 15, defaultDistance = 15;     // metres; the camera goes back to defaultDistance after a close view
    float distanceMin = 0.5f, distanceMax = kAny;  // metres
    float distanceMaxAtMaxY = kAny;  // the greatest distance at the highest pitch; it shrinks towards this on the way up
    float xSpeed = 80, ySpeed = 80;  // worked out anew from the field of view with each drag
    float touchSensitivity = 1, inputSmoothing = 25;  // inputSmoothing is a rate per second
    float slowDownX = 0.5f, slowDownY = 0.5f;         // how fast the spin slows down, per second
    float xFriction = 0, yFriction = 0;               // the present speed of the spin; its sign is the direction
    float inputDirection = 1;                         // the direction in which it turns by itself: 1 or -1
    float rotateXSpeed = 0, rotateYSpeed = 0;         // how fast it turns by itself: degrees in a sixtieth of a second
    bool autoRotate = false;
    float idealYAngle = 0;  // with useIdealYAngle, the pitch drifts to this angle
    bool useIdealYAngle = false;
    bool overrideUIPointer = false;  // turns also while the finger is on a control
    bool allowZoom = false;
    bool staysBeforeWalls = false;  // for cameras of a run, where something can stand between camera and truck
    float fovDamping = 10;          // degrees a second, towards defaultFov
    bool checkPause = true, blockRotation = false;
    float transitionDuration = 0.45f;  // seconds, from target to target

    void SetAngle(int x, int y);  // turns to these angles at once
    void TurnToFreeSide();        // no further than it takes to see the truck, also in the coming second
    // Glides to another target. `close`: remembers the present speeds, which the way back restores.
    void ChangeTargetMode(bool close, engine::Transform& target, float x, float y, float distance, bool blockRotation);
    void ChangeMode(CameraRotateState, TruckUpgrade*);  // Zoom: moves close to this part of the truck
    CameraRotateState State() const { return cameraState_; }
    void ChangeInputDirection(float direction);
    engine::Task<> Stop();  // stops the camera for good, after 1.5 s
    engine::Task<> LerpToTarget(float x, float y);

    void OnStart() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraRotate>&);

private:
    static constexpr float kAny = std::numeric_limits<float>::max();
    struct View {
        float x = 0, y = 0, distance = 0;
        Vec3 focus;
    };

    void NoteFingers();
    bool MayTurn(const engine::Touch& finger) const;
    bool Dragged() const;
    void Drag(float seconds);
    void Coast(float seconds);
    void UpdatePinchZoom();
    void LimitDistance();
    View Glide(const View& wanted, float seconds);
    void Place(View, float seconds);
    void PlaceBeforeWalls(Vec3 focus, Vec3 wanted, float seconds);
    Vec3 MiddleOf(Vec3 focus);

    CameraRotateState cameraState_ = CameraRotateState::Orbit;
    engine::Ref<engine::Component> currentUpgrade_;
    bool stopped_ = false;
    uint32_t onControls_ = 0;  // a bit for each finger that went down on a control
    float oldXSpeed_ = 80, oldYSpeed_ = 80;
    float transitionT_ = 1;  // progress of a change of mode; 1: none is going on
    View transitionFrom_, rendered_;
    bool hasRenderedPose_ = false;
    float raised_ = 0;       // degrees above `y`, for a while, to see over what stands there
    Vec3 chosenAt_;          // where the truck was when it or its player last chose a side
    double nextChoice_ = 0;  // the earliest time at which it may turn away from a wall again
};

}  // namespace game
