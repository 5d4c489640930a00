#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace VYRGames::RuntimeEditor {

using namespace Inspector;

enum class MagnetMode { Attract = 1, Repel, DirectionalFlow };
void Describe(engine::Type<MagnetMode>&);

// Pulls all bodies in a box to its middle, pushes them away, or carries them along its centre line, which is its z axis.
class PhysicsMagnetData final : public BaseInspectableData {
public:
    using Vec3 = engine::Vec3;

    MagnetMode m_magnetMode = MagnetMode::DirectionalFlow;
    float m_magnetStrength = 0;  // m/s²
    // Of a flow: it turns bodies along itself, wheels to the line, and pushes on those that are slower than a speed in m/s.
    float m_alignmentTorque = 100, m_assistBoost = 50, m_minBoostSpeed = 8;
    bool m_affectGravity = true, m_reverseDirection = false, m_showDebugGizmos = true;
    Vec3 m_zoneSize{10, 5, 10};

    Vec3 GetNearestPointOnCenterLine(Vec3 point) const;
    void ApplyMagnetForce(engine::Body&) const;

    std::string DataGuid() const override { return "physics_magnet_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerStay(engine::Collider& other) override { OnTriggerEnter(other); }  // what lay inside when a run began
    void OnTriggerExit(engine::Collider& other) override { m_affectedObjects.Leave(other); }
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

    engine::Ref<engine::BoxCollider> m_triggerCollider;
    game::Occupants<engine::Body> m_affectedObjects;
};

}  // namespace VYRGames::RuntimeEditor
