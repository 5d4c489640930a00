#pragma once

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/body_anchors.h"

namespace engine {
class Body;
class Joint;
class SkinnedMeshRenderer;
}  // namespace engine

namespace game {

class DamageTarget;
class TruckRoot;

// One flag on a truck's body. A second after it appears, it hangs on a sprung hinge, if the truck can move. It moves with
// the dents below it, falls off with the metal that held it, and returns after a repair.
class FlagPole final : public engine::Behaviour {
public:
    engine::Ref<engine::SkinnedMeshRenderer> cloth;  // the mesh that its Cloth moves; the pole holds the edge at z = 0
    float flagAnchorReleaseDistance = 0.15f;         // metres that the metal may move before it lets go

    bool Torn() const { return torn_; }
    void Reset();  // a flag that is torn off stays off

    void OnAwake() override;
    void OnEnable() override { Reset(); }
    void OnUpdate() override;
    void OnDestroy() override { ReleaseFlagAnchor(); }
    void OnJointBroke(float force) override;
    static void Describe(engine::Type<FlagPole>&);

private:
    void PinCloth() const;
    void LayOver(const TruckRoot&) const;  // the cloth slides over the truck's capsules with the tag "FlagCollider"
    void Blow() const;
    void Fix();
    void ConfigureFlagJoint();
    void RemoveFlagJoint();
    void ReleaseFlagAnchor();
    void OnBodyDeformed();
    void TearOffFlag();
    void OnFlagDamageRepaired();

    engine::Ref<engine::Transform> restParent_;
    engine::Vec3 restLocalPos_;
    engine::Quat restLocalRot_;

    engine::Ref<engine::Body> truckBody_;
    engine::Ref<engine::Joint> joint_;
    engine::Vec3 restConnectedAnchor_;

    engine::Ref<DamageTarget> target_;
    BodyAnchor handle_;
    engine::Subscription deformed_, repaired_;
    bool torn_ = false;
};

}  // namespace game
