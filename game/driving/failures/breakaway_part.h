#pragma once

#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/respawn_targets.h"

namespace engine {
class Body;
class Collider;
class Transform;
}  // namespace engine

namespace game {

// A part that hangs from a truck by a hinge. Shaking and knocks loosen it until it falls off.
class BreakawayPartBody final : public engine::Behaviour, public IRespawnTarget {
public:
    float despawnAfter = 8;    // seconds after it fell; 0: it stays
    bool goesForGood = false;  // whether it stays off after it has fallen
    float breakLoad = 12;      // how much loosening the part takes before it breaks off
    float stiffness = 1;       // 0: it dangles
    float stiffAngle = 5, looseAngle = 80, inwardAngle = -1, restAngle = 0;  // degrees. Inward -1: as far as outward
    float loosenPerSpeed = 0.02f, loosenPerImpact = 0.06f;

    void SetStiffness(float);
    void Loosen(float amount);
    void FallOff();

    engine::Body* AttachedBody() const override;
    void OnRespawn(engine::Vec3 oldPivot, engine::Vec3 newPivot, engine::Quat deltaRot) override;

    void OnEnable() override { RespawnTargets::Add(*this); }
    void OnDisable() override { RespawnTargets::Remove(*this); }
    void OnPhysics() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnJointBroke(float) override;

    static void Describe(engine::Type<BreakawayPartBody>&);

private:
    void ApplyStiffness();

    float load_ = 0;
};

// Turns any object into something loose.
namespace BreakawayPart {

struct Hang {
    engine::Vec3 hingeAxis;  // in the part's space
    float mass = 1;
    float stiffness = 1, breakLoad = 12, despawnAfter = 8;
    float breakForce = engine::kInfinity, breakTorque = engine::kInfinity;
    bool goesForGood = false;                 // nobody puts it back once it has fallen
    float initialWhip = 0;                    // rad/s
    std::optional<engine::Vec3> anchor = {};  // none: the part's origin
};

int DebrisLayer();
BreakawayPartBody& Dangle(engine::Transform& part, engine::Body& from, const Hang&);
// Hangs it from the nearest body above it, or if there is none, from the world
BreakawayPartBody& Dangle(engine::Transform& part, const Hang&);
engine::Body& FallOff(engine::Transform& part, engine::Vec3 impulse, float mass, float despawnAfter);  // see LongAgo
void PlayBreakFx(engine::Vec3 point);

}  // namespace BreakawayPart

// Lets a wheel that has just come off leave its truck, before the two collide again.
class DetachedWheelSeparationGuard final : public engine::Behaviour {
public:
    void Init(const engine::Transform& truckRoot);

    void OnPhysics() override;
    void OnDestroy() override;

    static void Describe(engine::Type<DetachedWheelSeparationGuard>&);

private:
    struct Pair {
        engine::Ref<engine::Collider> wheel, truck;
    };
    bool IsClear() const;
    void RestorePairs();

    std::vector<Pair> pairs_;
    float remaining_ = 1.25f;  // seconds
};

}  // namespace game
