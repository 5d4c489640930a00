#include "game/levels/objects/colliders.h"

#include <algorithm>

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

template <class Handler, class What>
void ColliderEvent::Relay(const Handler& handler, const Collider& other, What& told) const {
    const auto isOther = [&](const Ref<Collider>& allowed) { return allowed.Get() == &other; };
    if (!handler || (allowedCollisions && std::ranges::none_of(*allowedCollisions, isOther))) return;
    if (Collider* own = Get<Collider>()) handler(*own, told);
}

void ColliderEvent::OnTriggerEnter(Collider& other) { Relay(onTriggerEnterEvent, other, other); }
void ColliderEvent::OnTriggerExit(Collider& other) { Relay(onTriggerExitEvent, other, other); }
void ColliderEvent::OnCollisionEnter(const Collision& hit) { Relay(onCollisionEnterEvent, hit.other, hit); }
void ColliderEvent::OnCollisionExit(const Collision& hit) { Relay(onCollisionExitEvent, hit.other, hit); }

void ColliderTriggerData::Describe(Type<ColliderTriggerData>& t) {
    t.Name("ColliderTriggerData").Base<BaseInspectableData>().With(InspectorOrderAttribute{10});
    t.Field("m_isTrigger", &ColliderTriggerData::isTrigger).With(Saveable{"collider_trigger"});
    t.Field("m_colliders", &ColliderTriggerData::colliders);
}

void ColliderEvent::Describe(Type<ColliderEvent>& t) { t.Name("ColliderEvent").Base<Behaviour>(); }

}  // namespace game
