#include "game/levels/objects/colliders.h"

#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "game/levels/objects/data_component.h"

namespace game {

void ColliderTriggerData::ApplyPropertyChanges() {
    for (std::size_t i = 0; i < colliders.size(); i++) {
        auto* const mesh = dynamic_cast<MeshCollider*>(colliders[i].Get());
        if (i == originalConvex_.size()) originalConvex_.push_back(mesh && mesh->Convex());
        if (mesh && isTrigger) mesh->SetConvex(true);
        if (colliders[i]) colliders[i]->SetTrigger(isTrigger);
        if (mesh && !isTrigger) mesh->SetConvex(originalConvex_[i]);
    }
}

void ColliderTriggerData::CreateControlsUI(SceneObject& parent) { ToggleProperty(*this, "Trigger", "m_isTrigger", parent); }

void ColliderTriggerData::Describe(Type<ColliderTriggerData>& t) {
    t.Name("ColliderTriggerData").Base<BaseInspectableData>().With(InspectorOrderAttribute{10});
    t.Field("m_isTrigger", &ColliderTriggerData::isTrigger).With(Saveable{"collider_trigger"});
    t.Field("m_colliders", &ColliderTriggerData::colliders);
}

}  // namespace game
