#include "game/driving/hud/problem_list.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/framework/localization/language.h"

namespace game {
namespace {

using enum TruckFailureId;

struct Problem {
    TruckFailureId id;
    LanguageKey text;  // {0} is the corner
    int leastStage = 0, leastPoint = 0;
};
// The first entry that fits a failure counts.
const Problem kProblems[] = {
    {Wheel, {"repair_wheel_torn_off", "Wheel torn off ({0})"}, 1},
    {Wheel, {"repair_wheel_loose", "Loose wheel ({0})"}},
    {Suspension, {"repair_suspension", "Collapsed suspension ({0})"}},
    {LinkRod, {"repair_link_rod", "Snapped link rod ({0})"}},
    {LockedWheel, {"repair_wheel_seized", "Seized wheel ({0})"}},
    {Engine, {"repair_engine_fire", "Engine fire"}, 2},
    {Engine, {"repair_engine_blown", "Blown engine"}, 1},
    {Engine, {"repair_engine_overheating", "Overheating engine"}},
    {Driveshaft, {"repair_driveshaft_rear", "Broken driveshaft (rear)"}, 0, 1},
    {Driveshaft, {"repair_driveshaft_front", "Broken driveshaft (front)"}},
    {TireOff, {"repair_tire_off", "Tyre thrown off the rim ({0})"}},
    {TireDeflate, {"repair_tire_flat", "Flat tyre ({0})"}},
    {AxleOff, {"repair_axle_rear", "Rear axle torn off"}, 0, 1},
    {AxleOff, {"repair_axle_front", "Front axle torn off"}},
    {OilLeak, {"repair_oil_critical", "Critical oil leak"}, 1},
    {OilLeak, {"repair_oil_leak", "Engine oil leak"}},
    {AxleBend, {"repair_axle_bent", "Bent axle end ({0})"}},
    {Differential, {"repair_differential", "Blown differential side ({0})"}},
    {BrakeFade, {"repair_brake_faded", "Faded brake ({0})"}},
    {SteeringRack, {"repair_steering_damaged", "Badly damaged steering rack"}, 1},
    {SteeringRack, {"repair_steering_bent", "Bent steering rack"}},
    {ChassisTwist, {"repair_chassis_twisted", "Twisted chassis"}},
};

const LanguageKey RepairCornerNames[] = {
    {"repair_corner_front_left", "front left"},
    {"repair_corner_front_right", "front right"},
    {"repair_corner_rear_left", "rear left"},
    {"repair_corner_rear_right", "rear right"},
};

// After the first four link rods, there are two for each corner.
int CornerOf(TruckFailureId id, int point) { return std::min(id == LinkRod && point >= 4 ? (point - 4) / 2 : point, 3); }

}  // namespace

LanguageKey FailureLabel(const TruckFailure& failure) {
    const auto id = TruckFailureId(failure.id);
    const int point = TruckFailureParam::Point(failure.param), stage = TruckFailureParam::Stage(failure.param);
    for (const Problem& problem : kProblems)
        if (problem.id == id && stage >= problem.leastStage && point >= problem.leastPoint)
            return problem.text.With(RepairCornerNames[CornerOf(id, point)]);
    return {"repair_damaged_part", "Damaged part"};
}

std::string BuildProblemList(float total, std::span<const TruckFailure> failures) {
    std::string list = Language::GetTranslation(
        LanguageKey("repair_body_damage", "{0}% body damage").With(engine::RoundToInt(total * 100)));
    for (const TruckFailure& failure : failures)
        list = Language::Joined({list, "\n- ", Language::GetTranslation(FailureLabel(failure))});
    return list;
}

}  // namespace game
