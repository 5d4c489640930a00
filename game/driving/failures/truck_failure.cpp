#include "game/driving/failures/truck_failure.h"

#include "engine/types/type.h"
#include "game/driving/failures/chassis/axle_bend_failure.h"
#include "game/driving/failures/chassis/axle_off_failure.h"
#include "game/driving/failures/chassis/chassis_twist_failure.h"
#include "game/driving/failures/chassis/link_rod_failure.h"
#include "game/driving/failures/chassis/steering_rack_failure.h"
#include "game/driving/failures/chassis/suspension_failure.h"
#include "game/driving/failures/power/differential_failure.h"
#include "game/driving/failures/power/driveshaft_failure.h"
#include "game/driving/failures/power/engine_failure.h"
#include "game/driving/failures/power/oil_leak_failure.h"
#include "game/driving/failures/wheels/brake_fade_failure.h"
#include "game/driving/failures/wheels/locked_wheel_failure.h"
#include "game/driving/failures/wheels/tire_deflate_failure.h"
#include "game/driving/failures/wheels/tire_off_failure.h"

namespace game {

template <class... Module> static std::vector<std::unique_ptr<ITruckFailureModule>> Make() {
    std::vector<std::unique_ptr<ITruckFailureModule>> modules;
    (modules.push_back(std::make_unique<Module>()), ...);
    return modules;
}

std::vector<std::unique_ptr<ITruckFailureModule>> MakeFailureModules() {
    return Make<SuspensionFailure, LinkRodFailure, LockedWheelFailure, EngineFailure, DriveshaftFailure, TireOffFailure,
                TireDeflateFailure, AxleOffFailure, OilLeakFailure, AxleBendFailure, DifferentialFailure, BrakeFadeFailure,
                SteeringRackFailure, ChassisTwistFailure>();
}

void Describe(engine::Type<TruckFailureId>& t) {
    t.Name("TruckFailureId");
    t.Value("Wheel", TruckFailureId::Wheel)
        .Value("Suspension", TruckFailureId::Suspension)
        .Value("LinkRod", TruckFailureId::LinkRod)
        .Value("LockedWheel", TruckFailureId::LockedWheel)
        .Value("Engine", TruckFailureId::Engine)
        .Value("Driveshaft", TruckFailureId::Driveshaft)
        .Value("TireOff", TruckFailureId::TireOff)
        .Value("TireDeflate", TruckFailureId::TireDeflate)
        .Value("AxleOff", TruckFailureId::AxleOff)
        .Value("OilLeak", TruckFailureId::OilLeak)
        .Value("AxleBend", TruckFailureId::AxleBend)
        .Value("Differential", TruckFailureId::Differential)
        .Value("BrakeFade", TruckFailureId::BrakeFade)
        .Value("SteeringRack", TruckFailureId::SteeringRack)
        .Value("ChassisTwist", TruckFailureId::ChassisTwist);
}

}  // namespace game
