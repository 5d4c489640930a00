#pragma once

#include <utility>
#include <vector>

#include "engine/core/maths.h"
#include "engine/physics/body.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Joint;
}

// Things in a level that trucks can smash.
namespace game {

class Breakable : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::Body>;

    virtual void Reset() = 0;  // fixes the object again, where it is now
    // Takes over how the object has broken in another player's game: off its place, or turned in it
    virtual void Break(bool isOff, bool hasSwung) = 0;
    void OnRestore() { Reset(); }

    static void Describe(engine::Type<Breakable>&);
};

// Held fast until it is hit hard enough; rubble from then on. It cannot break before it has come to rest once, or a level
// would fall apart while it settles.
class BreakableFixedJoint final : public Breakable {
public:
    engine::Ref<engine::Body> connectedBody;       // none: it is fixed to the world
    float breakForce = 800, breakTorque = 400;     // N, N m
    float looseMass = 8;                           // kg
    engine::Ref<engine::SceneObject> breakEffect;  // a template that is shown when it breaks

    void Reset() override;
    void Break(bool isOff, bool hasSwung) override;
    void ProtectDuringSettle();

    void OnAwake() override;
    void OnPhysics() override;
    void OnJointBroke(float) override;

    static void Describe(engine::Type<BreakableFixedJoint>&);

private:
    void SpawnBreakEffect() const;

    engine::Ref<engine::Joint> fJoint_;
    std::vector<std::pair<engine::Ref<engine::SceneObject>, int>> originalLayers_;
    float originalMass_ = 1;
    int settleSteps_ = 0;
};

// A door or a flap: first it is held fast, then it swings, then it is off. Every knock weakens it.
class BreakableHinge final : public Breakable {
public:
    engine::Vec3 anchor, axis = engine::Vec3::Up();            // both in the coordinates of this object
    float maxAngle = 0;                                        // degrees; half of it to either side
    float fixedJointBreakForce = 0, hingejointBreakForce = 0;  // N

    void Reset() override;
    void Break(bool isOff, bool hasSwung) override;

    void OnStart() override { Reset(); }
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<BreakableHinge>&);

private:
    engine::Ref<engine::Joint> hingejoint_, fixedJoint_;
    bool firstCollision_ = false;  // true: something has hit it already
};

class BowlingPin final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::Body>;

    engine::Vec3 originalPosition;
    engine::Quat originalRotation;
    bool knockedDown = false;
    bool counted = false;  // whether its fall has scored already

    void ResetPin();

    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<BowlingPin>&);

private:
    void LetGo();
};

}  // namespace game
