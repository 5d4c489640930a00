#include "game/driving/parts/truck_suspension.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

std::array<Transform*, 4> TruckSuspension::Corners() const {
    return {flSuspension.Get(), frSuspension.Get(), rlSuspension.Get(), rrSuspension.Get()};
}

void TruckSuspension::Describe(Type<TruckSuspension>& t) {
    t.Name("TruckSuspension").Base<Behaviour>();
    t.Field("flSuspension", &TruckSuspension::flSuspension);
    t.Field("frSuspension", &TruckSuspension::frSuspension);
    t.Field("rlSuspension", &TruckSuspension::rlSuspension);
    t.Field("rrSuspension", &TruckSuspension::rrSuspension);
}

}  // namespace game
