#include "game/driving/parts/truck_suspension.h"

#include <algorithm>

#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/truck_parts.h"

using namespace engine;

namespace game {

std::array<Transform*, 4> TruckSuspension::Corners() const {
    return {flSuspension.Get(), frSuspension.Get(), rlSuspension.Get(), rrSuspension.Get()};
}

std::array<MeshRenderer*, 4> TruckSuspension::GetSuspensionMeshes() const {
    std::array<MeshRenderer*, 4> meshes;
    std::ranges::transform(Corners(), meshes.begin(), [](Transform* at) { return at ? at->Get<MeshRenderer>() : nullptr; });
    return meshes;
}

void TruckSuspension::SetTarget(std::span<const Ref<Transform>> all) {
    const auto first = all.first(std::min<size_t>(all.size(), 8));
    targets_.assign(first.begin(), first.end());
}

void TruckSuspension::UpdateSuspensionTargets() const {
    for (size_t i = 0; i < std::min(targets_.size(), targetRef_.size()); i++)
        if (targets_[i] && targetRef_[i]) targets_[i]->SetPosition(targetRef_[i]->Position());
}

void TruckSuspension::LookTowards(const Transform* part, const Transform* target) {
    if (part && target && part->Parent()) part->Parent()->LookAt(target->Position(), target->Right());
}

void TruckSuspension::ResetSuspensions() {
    onSuspensionChanged = false;
    for (const Transform* corner : Corners())
        if (corner && corner->Parent()) corner->Parent()->SetEulerAngles({90, 90, 90});
}

void TruckSuspension::Describe(Type<TruckSuspension>& t) {
    t.Name("TruckSuspension").Base<Behaviour>();
    t.Field("flSuspension", &TruckSuspension::flSuspension);
    t.Field("frSuspension", &TruckSuspension::frSuspension);
    t.Field("rlSuspension", &TruckSuspension::rlSuspension);
    t.Field("rrSuspension", &TruckSuspension::rrSuspension);
    t.Field("targetRef", &TruckSuspension::targetRef_);
    t.Method("UpdateSuspensionTargets", &TruckSuspension::UpdateSuspensionTargets);
    t.Method("ResetSuspensions", &TruckSuspension::ResetSuspensions);
}

}  // namespace game
