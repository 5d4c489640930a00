#include "game/screens/customisation/flex_lifts.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {

bool FlexLifts::Spawn(const TruckRoot& truck) {
    if (!lifts_.empty()) return true;
    if (!truck.wheels) return false;
    liftBuriedY_ = kInfinity;
    for (const Ref<Wheel>& wheel : {truck.wheels->frontLeftWheel, truck.wheels->rearRightWheel}) {
        if (!wheel || wheel->broken) continue;
        liftBuriedY_ = std::min(liftBuriedY_, wheel->GetTransform().Position().y - wheel->radius - LiftHeight);
        Body& lift = Assets::Instantiate<Body>("Customisation/SuspensionTestLift");
        lift.GetTransform().Find("Plate")->SetLocalScale({wheel->radius, 0.06f, wheel->radius});
        lifts_.push_back({&lift, wheel});
    }
    FollowWheels();
    return !lifts_.empty();
}

void FlexLifts::FollowWheels() const {
    for (const auto& [body, wheel] : lifts_) {
        if (!body || !wheel) continue;
        const Vec3 hub = wheel->GetTransform().Position();
        body->GetTransform().SetPosition({hub.x, liftBuriedY_ + liftRise_, hub.z});
    }
}

bool FlexLifts::Move(bool up, float seconds) {
    liftRise_ = MoveTowards(liftRise_, up ? LiftHeight : 0, LiftHeight / LiftRiseSeconds * seconds);
    FollowWheels();
    if (!up && liftRise_ == 0) Remove();
    return !lifts_.empty();
}

void FlexLifts::Remove() {
    for (const Lift& lift : std::exchange(lifts_, {}))
        if (lift.body) Destroy(&lift.body->GetObject());
    liftRise_ = 0;
}

}  // namespace game
