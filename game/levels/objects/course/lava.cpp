#include "game/levels/objects/course/lava.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/objects/zones/holds.h"

using namespace engine;

namespace game {

void LavaTrigger::OnTriggerEnter(Collider& other) {
    constexpr float kChassisDrag = 15, kAxleDrag = 30, kSpinDrag = 7;
    RestartTrigger::OnTriggerEnter(other);
    const CarController* const truck = Enabled() ? TruckOf(other) : nullptr;
    if (!truck || other.AttachedBody()->Kinematic()) return;
    Body& body = *other.AttachedBody();
    if (auto* arrived = _stuck.Enter(body, other))
        arrived->hold =
            WithDamping(body, truck->chassis == &body ? kChassisDrag : kAxleDrag, kSpinDrag, Layers::Index("Truck"));
}

void LavaTrigger::Describe(Type<LavaTrigger>& t) { t.Name("LavaTrigger").Base<RestartTrigger>(); }

void LavaData::OnAwake() {
    if (Lava) m_originalPosition = Lava->LocalPosition();
    afterRun.Do([this] { Reset(); });
}

void LavaData::Reset() {
    if (Lava) Lava->SetLocalPosition(m_originalPosition);
}

void LavaData::OnUpdate() {
    if (Lava && m_risingSpeed > 0) Lava->SetPosition(Lava->Position() + Vec3::Up() * (m_risingSpeed * Time::Delta()));
}

void LavaData::Describe(Type<LavaData>& t) {
    t.Name("LavaData").Base<Behaviour>();
    t.Field("m_lava", &LavaData::Lava);
    t.Field("m_trigger", &LavaData::Trigger);
    t.Field("m_risingSpeed", &LavaData::m_risingSpeed);
}

}  // namespace game
