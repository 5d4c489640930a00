#include "game/levels/objects/course/lava.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/zones/holds.h"

using namespace engine;

namespace game {

void LavaTrigger::OnTriggerEnter(Collider& other) {
    constexpr float kChassisDrag = 15, kAxleDrag = 30, kSpinDrag = 7;
    RestartTrigger::OnTriggerEnter(other);
    const TruckRoot* const truck = Enabled() ? TruckOf(other) : nullptr;
    if (!truck || other.AttachedBody()->Kinematic()) return;
    Body& body = *other.AttachedBody();
    if (auto* arrived = stuck_.Enter(body, other))
        arrived->hold =
            WithDamping(body, truck->chassis == &body ? kChassisDrag : kAxleDrag, kSpinDrag, Layers::Index("Truck"));
}

void LavaTrigger::Describe(Type<LavaTrigger>& t) { t.Name("LavaTrigger").Base<RestartTrigger>(); }

void LavaData::OnAwake() {
    if (lava) originalPosition_ = lava->LocalPosition();
    afterRun_.Do([this] { Reset(); });
}

void LavaData::Reset() {
    if (lava) lava->SetLocalPosition(originalPosition_);
}

void LavaData::OnUpdate() {
    if (lava && risingSpeed_ > 0) lava->SetPosition(lava->Position() + Vec3::Up() * (risingSpeed_ * Time::Delta()));
}

void LavaData::Describe(Type<LavaData>& t) {
    t.Name("LavaData").Base<Behaviour>();
    t.Field("m_lava", &LavaData::lava);
    t.Field("m_trigger", &LavaData::trigger);
    t.Field("m_risingSpeed", &LavaData::risingSpeed_);
}

}  // namespace game
