#pragma once

#include <vector>

#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/after_run.h"

namespace engine {
class Body;
}

// How a prop takes a hit.
namespace game {

class DamageTarget;

// Whether it can be pushed about, and how easily.
class PhysicsData final : public BaseInspectableData, public IPhysicsSwitch {
public:
    bool enabled = true;  // false: its first body can't move
    float mass = 100, drag = 0.1f, angularDrag = 0.05f;
    std::string entityGuid;
    std::vector<engine::Ref<engine::Body>> bodies;

    bool PhysicsEnabled() const override { return enabled; }
    bool Multibody() const { return bodies.size() > 1; }

    std::string DataGuid() const override { return "physics_data_" + entityGuid; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<PhysicsData>&);
};

// Whether the loose parts of a wreck come off.
class DestructibleCarData final : public BaseInspectableData {
public:
    bool breakableParts = true;

    std::string DataGuid() const override { return "destructible_car_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<DestructibleCarData>&);
};

// How easily the prop dents.
class DamageTargetData final : public BaseInspectableData {
public:
    float colliderMultiplier = 1;
    std::vector<engine::Ref<DamageTarget>> targets;

    std::string DataGuid() const override { return "damage_target_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<DamageTargetData>&);
};

// Mends a prop after each run. Add it to an object with a Breakable or a SoftCrushBody, and after a DynamicPropResetter:
// what holds the prop must take hold where it is put back.
class MendedAfterRun final : public engine::Behaviour {
public:
    void OnAwake() override;
    static void Describe(engine::Type<MendedAfterRun>&);

private:
    AfterEachRun afterRun_;
};

}  // namespace game
