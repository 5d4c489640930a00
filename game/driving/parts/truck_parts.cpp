#include "game/driving/parts/truck_parts.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void TruckChassis::Describe(Type<TruckChassis>& t) { t.Name("TruckChassis").Base<Behaviour>(); }

void TruckFront::Describe(Type<TruckFront>& t) {
    t.Name("TruckFront").Base<Behaviour>();
    t.Field("centerOfMass", &TruckFront::centerOfMass);
    t.Field("suspensionPivotLeft", &TruckFront::suspensionPivotLeft);
    t.Field("suspensionPivotRight", &TruckFront::suspensionPivotRight);
    t.Field("hasRigidbody", &TruckFront::hasRigidbody);
}

void TruckBack::Describe(Type<TruckBack>& t) {
    t.Name("TruckBack").Base<Behaviour>();
    t.Field("centerOfMass", &TruckBack::centerOfMass);
    t.Field("suspensionPivotLeft", &TruckBack::suspensionPivotLeft);
    t.Field("suspensionPivotRight", &TruckBack::suspensionPivotRight);
}

}  // namespace game
