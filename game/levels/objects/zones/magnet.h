#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

enum class MagnetMode { Attract = 1, Repel, DirectionalFlow };
void Describe(engine::Type<MagnetMode>&);

// Pulls all bodies in a box to its middle, pushes them away, or carries them along its centre line, which is its z axis.
class PhysicsMagnetData final : public BaseInspectableData {
public:
    using Vec3 = engine::Vec3;

    MagnetMode magnetMode = MagnetMode::DirectionalFlow;
    float magnetStrength = 0;  // m/s²
    // For a flow: it turns bodies in its direction, with their wheels along the line, and pushes those that are slower than
    // a speed in m/s.
    float alignmentTorque = 100, assistBoost = 50, minBoostSpeed = 8;
    bool affectGravity = true, reverseDirection = false, showDebugGizmos = true;
    Vec3 zoneSize{10, 5, 10};

    Vec3 GetNearestPointOnCenterLine(Vec3 point) const;
    void ApplyMagnetForce(engine::Body&) const;

    std::string DataGuid() const override { return "physics_magnet_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    void OnTriggerEnter(engine::Collider&) override;
    // Also catches objects that were inside when the run began
    void OnTriggerStay(engine::Collider& other) override { OnTriggerEnter(other); }
    void OnTriggerExit(engine::Collider& other) override { affectedObjects_.Leave(other); }
    void OnPhysics() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<PhysicsMagnetData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void OnPlayModeChanged(bool playing);
    void OnDrawGizmo() override;

    Vec3 Flow() const;
    void Carry(engine::Body&) const;
    void Align(engine::Body&, Vec3 fromLine) const;

    engine::Ref<engine::BoxCollider> triggerCollider_;
    Occupants<engine::Body> affectedObjects_;
};

}  // namespace game
