#include "game/screens/customisation/flex_lifts.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {

bool FlexLifts::Spawn(const CarController& truck) {
    if (!m_lifts.empty()) return true;
    if (!truck.wheels) return false;
    m_liftBuriedY = kInfinity;
    for (const Ref<Wheel>& wheel : {truck.wheels->frontLeftWheel, truck.wheels->rearRightWheel}) {
        if (!wheel || wheel->broken) continue;
        m_liftBuriedY = std::min(m_liftBuriedY, wheel->GetTransform().Position().y - wheel->radius - LiftHeight);
        Body& lift = Assets::Instantiate<Body>("Customisation/SuspensionTestLift");
        lift.GetTransform().Find("Plate")->SetLocalScale({wheel->radius, 0.06f, wheel->radius});
        m_lifts.push_back({&lift, wheel});
    }
    FollowWheels();
    return !m_lifts.empty();
}

void FlexLifts::FollowWheels() const {
    for (const auto& [body, wheel] : m_lifts) {
        if (!body || !wheel) continue;
        const Vec3 hub = wheel->GetTransform().Position();
        body->GetTransform().SetPosition({hub.x, m_liftBuriedY + m_liftRise, hub.z});
    }
}

bool FlexLifts::Move(bool up, float seconds) {
    m_liftRise = MoveTowards(m_liftRise, up ? LiftHeight : 0, LiftHeight / LiftRiseSeconds * seconds);
    FollowWheels();
    if (!up && m_liftRise == 0) Remove();
    return !m_lifts.empty();
}

void FlexLifts::Remove() {
    for (const Lift& lift : std::exchange(m_lifts, {}))
        if (lift.body) Destroy(&lift.body->GetObject());
    m_liftRise = 0;
}

}  // namespace game
