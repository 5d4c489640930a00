#include "game/levels/objects/course/respawn.h"

#include <algorithm>
#include <set>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/inspector/help.h"
#include "game/framework/localization/name_order.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

std::vector<std::string> RespawnPointData::Choices() {
    std::set<std::string> ids;
    for (const RespawnPointData* point : Find::All<RespawnPointData>())
        if (!point->id.empty()) ids.insert(point->id);
    if (ids.empty()) return {""};
    std::vector<std::string> choices(ids.begin(), ids.end());
    std::ranges::sort(choices, {}, NameOrder);
    return choices;
}

RespawnPointData* RespawnTriggerData::ResolveTarget() const {
    if (respawnPointId.empty()) return nullptr;
    for (RespawnPointData* point : Find::All<RespawnPointData>())
        if (point->id == respawnPointId) return point;
    return nullptr;
}

void RespawnTriggerData::OnTriggerEnter(Collider& other) {
    const RespawnPointData* const point = ResolveTarget();
    if (!point || other.Trigger()) return;
    // In shared worlds, others drive while this player builds. What is built here stays.
    if (DynamicPropResetter::AreAllHeld() && !TruckOf(other)) return;
    const Transform& target = point->GetTransform();
    Body* const body = other.AttachedBody();
    if (!body) return other.GetTransform().Root().SetPose(target.Position(), target.Rotation());

    if (TruckRoot* truck = TruckOf(other)) {  // all of the truck is moved, even if only an axle has touched the trigger
        if (truck->respawnTime == Time::Now())
            return;  // another collider of this truck has already triggered it in this step
        truck->Respawn(target.Position(), target.Rotation(), false);
        if (resetTricksOnRespawn && truck->trickController) truck->trickController->CancelTrick();
        return;
    }
    body->GetTransform().SetPose(target.Position(), target.Rotation());
    body->SetVelocity({});
    body->SetSpin({});
}

void RespawnPointData::CreateControlsUI(SceneObject& parent) { StringProperty(*this, "Id", "m_id", parent); }

void RespawnTriggerData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Respawn Point", "m_respawnPointId", RespawnPointData::Choices(), parent);
    ToggleProperty(*this, "Reset Tricks", "m_resetTricksOnRespawn", parent);
}

void RespawnPointData::Describe(Type<RespawnPointData>& t) {
    t.Name("RespawnPointData").Base<BaseInspectableData>();
    t.Field("m_id", &RespawnPointData::id)
        .With(Saveable{"respawn_id"}, InspectableHelpAttribute{"Respawn areas find this point by its name"});
}

void RespawnTriggerData::Describe(Type<RespawnTriggerData>& t) {
    t.Name("RespawnTriggerData").Base<BaseInspectableData>();
    t.Field("m_respawnPointId", &RespawnTriggerData::respawnPointId).With(Saveable{"respawn_point_id"});
    t.Field("m_resetTricksOnRespawn", &RespawnTriggerData::resetTricksOnRespawn).With(Saveable{"reset_tricks"});
}

}  // namespace game
