#include "game/framework/rendering/water/push_collider.h"

#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

float PushCollider::Depth() const { return water_ ? water_->GetDepthAtPosition(GetTransform().Position()) : 0; }

void PushCollider::OnClearColliders() {
    collidersCleared.Raise();
    water_ = nullptr;
}

void PushCollider::OnAwake() { GetObject().SetLayer(Layers::Index("Push")); }

void PushCollider::OnTriggerEnter(Collider& other) {
    water_ = other.Get<Water>(Where::Above);
    onPushEnter.Raise(water_.Get(), Get<Body>(Where::Above));
}

void PushCollider::OnTriggerExit(Collider&) {
    onPushExit.Raise();
    water_ = nullptr;
}

void PushCollider::Describe(Type<PushCollider>& t) { t.Name("VYRFramework.PushCollider").Base<Behaviour>(); }

void PushWaterCollider::OnRespawn() {
    if (InWater()) OnClearColliders();
}

void PushWaterCollider::OnAwake() {
    PushCollider::OnAwake();
    if (auto* collider = Get<Collider>()) collider->SetTrigger(true);
}

void PushWaterCollider::Describe(Type<PushWaterCollider>& t) {
    t.Name("VYRFramework.PushWaterCollider").Base<PushCollider>();
}

}  // namespace game
