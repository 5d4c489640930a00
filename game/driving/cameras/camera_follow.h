#pragma once

#include <optional>

#include "game/driving/cameras/camera_base.h"

namespace game {

// Trails a truck, and swings round when it backs up. Over a truck in the air or on its tail it rises, to show what lies
// ahead. While the truck flies, tumbles or spins, the picture stays the same way round, until it drives on.
class CameraFollow final : public CameraBase {
public:
    bool lerpToTarget = false;  // lags behind the truck, at the rate of lerpTargetDamping
    float lerpTargetDamping = 0;
    float height = 5, heightDamping = 2;
    float distance = 0;                  // a change counts from the next Initialise on
    float rotationSnapTime = 0.3f;       // seconds
    float velocityThresholdRotate = 15;  // m/s backwards from which the camera swings round
    Ref<engine::Body> parentRigidbody;   // the body whose speed decides whether the camera swings round
    bool freeRotation = false;           // the camera keeps looking in the same direction

    CameraFollow() { looksOverEdge_ = true; }

    void Initialise();
    void SetFollowTarget(engine::Transform* next, bool freeRotation, float smoothTime);

    void Show(bool) override;
    void SetLookAtRigidbody(engine::Body&) override;
    void SetLookAtTransform(engine::Transform&) override;
    void OnStart() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraFollow>&);

private:
    bool WasPlaced(float seconds) const;
    void FollowTarget(float seconds);
    void ChooseHeading();
    void JudgeCourse(float jump, float seconds);
    void Turn(float seconds);
    float Jump();
    void OverlookTruck(float jump, float seconds);

    bool initialised_ = false, reverse_ = false;
    float usedDistance_ = 0;
    struct Pose {
        Vec3 place;
        engine::Quat turn;
    };
    std::optional<Pose> last_;  // pose of the target in the last frame
    Vec3 velocity_;  // velocity_ and the next: of the target, smoothed over a few frames, in m/s and degrees a second
    float spin_ = 0;
    float onCourse_ = 1;  // 0: where it points says nothing of where it goes; 1: it drives there
    Vec3 usedTarget_;     // the point that it follows, which lags behind the target
    float wantedRotationAngle_ = 0, currentRotationAngle_ = 0, yVelocity_ = 0;
    float freeRotationBlend_ = 0, freeRotationBlendDuration_ = 0;
    float rise_ = 0, riseVelocity_ = 0;  // 0: on the ground, 1: in a high jump, more over a truck that stands on end
    float drop_ = 0, dropVelocity_ = 0;  // how far below the truck's middle it looks, degrees

    struct Handover {  // the move from one target to the next
        Ref<engine::Transform> from;
        Vec3 fromPosition;
        double started = 0;
        float duration = 0;
        bool active = false;
    } handover_;
};

}  // namespace game
