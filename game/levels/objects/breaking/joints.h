#pragma once

#include "engine/core/task.h"
#include "engine/physics/body.h"
#include "game/levels/objects/after_run.h"

// Small components that fix the part on their object to something else, and can release it.
namespace game {

// Hangs on the topmost body of its tree by the fixed joint on its object, until it is hit hard enough. Before the next run
// it is attached again.
class FallAwayPiece final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::Body>;

    float accumulatedBreakForce = 5000, currentForce = 0;  // N: what it bears, and the last hit

    void OnAwake() override;
    void OnStart() override;
    void OnCollisionEnter(const engine::Collision&) override;
    static void Describe(engine::Type<FallAwayPiece>&);

private:
    AfterEachRun afterRun_;
};

// Connects the joint on its object to the nearest body above, and to the world until there is one.
class JointFindRigidbody final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::Body>;

    void OnAwake() override;
    void OnStart() override { StartRoutine(Connect()); }
    static void Describe(engine::Type<JointFindRigidbody>&);

private:
    engine::Task<> Connect();
};

// Leaves its parent when a joint breaks, until the next run. If there is a DynamicPropResetter on the same object, add this
// component before it.
class OnFixedJointRemoved final : public engine::Behaviour {
public:
    void OnAwake() override;
    void OnJointBroke(float) override;
    static void Describe(engine::Type<OnFixedJointRemoved>&);

private:
    void OnPlayStateChanged(bool) { Return(); }
    void Return();

    engine::Ref<engine::Transform> parent_;
};

// Lets a flag swing about its upright axis, attached to the nearest body above it, or to the world.
class Flag final : public engine::Behaviour {
public:
    engine::Ref<engine::Body> body;

    void OnStart() override;
    static void Describe(engine::Type<Flag>&);
};

// Passes the contacts of its object on to the behaviours of another object.
class CollisionForwarder final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> target;

    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerStay(engine::Collider&) override;
    void OnTriggerExit(engine::Collider&) override;
    static void Describe(engine::Type<CollisionForwarder>&);

private:
    template <auto event, class What> void Forward(What&) const;
};

}  // namespace game
