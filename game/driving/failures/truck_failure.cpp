#include "game/driving/failures/truck_failure.h"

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

}  // namespace game
