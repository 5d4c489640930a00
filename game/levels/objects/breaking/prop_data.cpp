#include "game/levels/objects/breaking/prop_data.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "game/driving/breakables/breakable.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/soft_bodies/soft_crush_body.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/data_component.h"

namespace game {

// ---- Physics

void PhysicsData::ApplyPropertyChanges() {
    const auto skip = [this](std::string_view what) {
        Log::Warning(fmt::format("[LEVELEDITOR] PhysicsData of GameObject '{}' has {}. Skipped applying property changes.",
                                 Name(), what));
    };
    if (bodies.empty()) return skip("no bodies");
    for (std::size_t i = 0; i < bodies.size(); i++) {
        Body* const body = bodies[i].Get();
        if (!body) {
            skip(fmt::format("a missing body @ index {}", i));
            continue;
        }
        const bool isLoose =
            enabled &&
            !IsLoadInProgress();  // a loose prop would fall while the level loads, since the ground may not be there yet
        if (auto* const prop = body->Get<DynamicPropResetter>()) prop->SetLoose(isLoose);
        else body->SetKinematic(!isLoose);
        if (!enabled) return;
        body->SetMass(mass);
        body->SetDrag(drag);
        body->SetSpinDrag(angularDrag);
    }
}

void PhysicsData::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "Physics", "m_enabled", parent);
    RangeProperty(*this, "Mass", "m_mass", 5, 15000, parent);
    RangeProperty(*this, "Drag", "m_drag", 0.01f, 5, parent);
    RangeProperty(*this, "Angular Drag", "m_angularDrag", 0, 1, parent);
}

void PhysicsData::Describe(Type<PhysicsData>& t) {
    t.Name("PhysicsData").Base<BaseInspectableData>();
    t.Field("m_enabled", &PhysicsData::enabled).With(Saveable{"physics_enabled"});
    t.Field("m_mass", &PhysicsData::mass).With(Saveable{"physics_mass"});
    t.Field("m_drag", &PhysicsData::drag)
        .With(Saveable{"physics_drag"}, InspectableHelpAttribute{"How soon it stops sliding"});
    t.Field("m_angularDrag", &PhysicsData::angularDrag)
        .With(Saveable{"physics_angular_drag"}, InspectableHelpAttribute{"How soon it stops rolling"});
    t.Field("m_entityGuid", &PhysicsData::entityGuid);
    t.Field("bodies", &PhysicsData::bodies);
}

// ---- Loose parts

void DestructibleCarData::ApplyPropertyChanges() {
    for (DynamicPropResetter* part : GetAll<DynamicPropResetter>(Where::Below, Inactive::Include)) {
        Body* const body = part->Get<Body>();
        if (!body) continue;
        part->SetEnabled(breakableParts);
        part->networkControlled = !breakableParts;
        if (!breakableParts) body->SetKinematic(true);
    }
}

void DestructibleCarData::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "Breakable Parts", "m_breakableParts", parent);
}

void DestructibleCarData::Describe(Type<DestructibleCarData>& t) {
    t.Name("DestructibleCarData").Base<BaseInspectableData>();
    t.Field("m_breakableParts", &DestructibleCarData::breakableParts).With(Saveable{"breakable_parts"});
}

// ---- Dents

void DamageTargetData::ApplyPropertyChanges() {
    for (const Ref<DamageTarget>& target : targets) {
        if (!target) continue;
        target->collideMultiplier = colliderMultiplier;
        target->maxSingleForce = std::max(colliderMultiplier * 0.15f, 0.05f);
    }
}

void DamageTargetData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Deformation", "m_colliderMultiplier", 0, 10, parent);
}

void DamageTargetData::Describe(Type<DamageTargetData>& t) {
    t.Name("DamageTargetData").Base<BaseInspectableData>();
    t.Field("m_colliderMultiplier", &DamageTargetData::colliderMultiplier)
        .With(Saveable{"collider_multiplier"}, InspectableHelpAttribute{"How easily it dents"});
    t.Field("targets", &DamageTargetData::targets);
}

// ---- What else a run breaks

void MendedAfterRun::OnAwake() {
    afterRun_.Do([this] {
        if (auto* breakable = Get<Breakable>()) breakable->Reset();
        if (auto* soft = Get<SoftCrushBody>()) soft->ResetCrush();
    });
}

void MendedAfterRun::Describe(Type<MendedAfterRun>& t) { t.Name("MendedAfterRun").Base<Behaviour>(); }

}  // namespace game
