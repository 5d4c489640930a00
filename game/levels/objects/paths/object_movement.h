#pragma once

#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/physics/body.h"
#include "engine/scene/behaviour.h"

#include "game/levels/objects/after_run.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

// The starting point of a moving object, to which it returns after each run.
struct Beginning {
    engine::Vec3 position;  // position and rotation relative to the parent
    engine::Quat rotation;
    std::size_t goal = 0;  // index of its target point

    static Beginning Of(const engine::Transform&, std::size_t goal);
    void PutBack(engine::Transform&) const;
};

enum class ObjectProfile { Helicopter, Plane, Bullet, Arrow, Rocket, Car };
void Describe(engine::Type<ObjectProfile>&);

// Flies or drives a piece of scenery from point to point. Points may do things when it arrives: see path_nodes.h.
// Rockets and cars stop at a point with the tag "EndNode", bullets at the second one; all others go round.
class ObjectMovement final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::Body>;

    std::vector<engine::Ref<engine::Transform>> targetPoints;
    engine::Ref<engine::Transform> targetPoint;  // where it is going
    ObjectProfile profile = ObjectProfile::Helicopter;
    float maxSpeed = 50;  // m/s. The profile sets it at the start, and enablePitchAndRoll too
    float acceleration = 5, deceleration = 10;
    bool enablePitchAndRoll = true;
    float tiltSpeed = 2, maxTiltAngle = 30;
    engine::Ref<engine::Transform> carPivotPoint;

    bool enableSmoothHover = true;  // true: a fast object bobs less than a slow one
    float hoverSpeed = 2, hoverAmplitude = 0.5f, hoverDamping = 0.5f;
    float rotationSpeed = 2, rotationAmplitude = 5;  // of its wobble: radians a second, degrees

    bool enablePhysics = true;  // true: it moves by its body's velocity
    bool enableDrag = true;
    float drag = 0.1f;

    bool resetAtEnd = true, disappearAtEnd = false;
    float resetDelay = 1;

    // For rockets only
    bool landAtEndNode = false;
    engine::Ref<engine::AudioClip> liftOffSound, approachSound;
    float hoverHeightBeforeLanding = 2, hoverDuration = 3, liftOffWaitTime = 4;

    float currentSpeed = 0;
    float SpeedShare() const { return maxSpeed > 0 ? currentSpeed / maxSpeed : 0; }
    void FindStartAndEndNodes();

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<ObjectMovement>&);

private:
    void MakeFor(std::size_t index);
    void Steer();
    engine::Quat Bank(engine::Vec3 direction);
    void Arrive();
    void Bob() const;
    void Land();
    void PlayLiftOff();
    void ReturnToStart();
    void BeginAnew();

    std::optional<Beginning> beginning_;  // where it was when it first moved
    AfterEachRun afterRun_;
    engine::Ref<engine::AudioSource> audioSource_;
    std::size_t currentIndex_ = 0;
    bool isLanding_ = false, approachSoundPlayed_ = false;
    double hoversUntil_ = 0;  // game time
};

// Flies towards a marker. When it is near, it moves the marker to the next point. It flies backwards while it turns to a
// marker behind it.
class HelicopterHover final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Transform>> targetPoints;
    engine::Ref<engine::Transform> targetPoint;  // the marker
    float maxSpeed = 5, acceleration = 2, deceleration = 4;
    float turnSpeed = 1.5f, tiltSpeed = 2, maxTiltAngle = 30, maxRollAngle = 10;

    static int DetermineSide(engine::Vec3 forward, engine::Vec3 direction);  // 1: to the right or in line; -1: to the left

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<HelicopterHover>&);

private:
    void BeginAnew();

    std::optional<Beginning> beginning_, marker_;  // where it and its marker were when it first moved
    AfterEachRun afterRun_;
    engine::Vec3 currentDirection_{0.1f, 0, 0};
    float currentSpeed_ = 0;
    std::size_t currentIndex_ = 0;
};

}  // namespace game
