#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Animator;
class Body;
}  // namespace engine

// Small pieces of physics for templates and test scenes. No code calls them.
namespace game {

// Lets an ornament lag and bounce behind a body, without being a body itself.
class FauxSpring final : public engine::Behaviour {
public:
    engine::Ref<engine::Body> anchor;
    float springWeight = 1, stiffness = 0, damping = 0;

    void OnAwake() override;
    void OnPhysics() override;

    static void Describe(engine::Type<FauxSpring>&);

private:
    engine::Ref<engine::Transform> origin_;  // where the ornament is at rest
    engine::Vec3 lastSpringPosition_, lastVelocity_;
};

// The position of its object sets the centre of mass of the body above it.
class ChangeCenterOfMass final : public engine::Behaviour {
public:
    engine::Ref<engine::Body> r;

    void OnAwake() override;

    static void Describe(engine::Type<ChangeCenterOfMass>&);
};

// Lights that show the highest paddle which a truck has hit.
class JumpTester final : public engine::Behaviour {
public:
    engine::Ref<engine::Animator> lightAnimator;
    float endCooldown = 3;  // seconds until the lights go out
    bool keepHighScore = false;
    int score = 0;

    void OnPaddleHit(int paddleNumber);

    void OnUpdate() override;

    static void Describe(engine::Type<JumpTester>&);

private:
    void Show(bool resetting) const;

    float countdown_ = 0;
};

class JumpTesterPaddle final : public engine::Behaviour {
public:
    int paddleNumber = 0;
    engine::Ref<JumpTester> jumpTester;  // none: the one of the truck that this object belongs to

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<JumpTesterPaddle>&);
};

}  // namespace game
