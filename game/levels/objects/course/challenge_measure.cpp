#include "game/levels/objects/course/challenge_measure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/data_component.h"

namespace game {
namespace {

struct Metric {
    std::string_view label, units;
    bool sum = false;
};

Metric MetricOf(ChallengeType type) {
    constexpr Metric kMetrics[] = {{"HEIGHT", "m"},         {"JUMP", "m"},    {"SPEED", "km/h"}, {"AIRTIME", "s"},
                                   {"DISTANCE", "m", true}, {"WHEELIE", "s"}, {"SLAM", "m/s"},   {"CARNAGE", "", true}};
    return std::size_t(type) < std::size(kMetrics) ? kMetrics[std::size_t(type)] : Metric{"SCORE", "m"};
}

}  // namespace

std::string_view ChallengeMetrics::Label(ChallengeType type) { return MetricOf(type).label; }
std::string_view ChallengeMetrics::Units(ChallengeType type) { return MetricOf(type).units; }
bool ChallengeMetrics::IsSum(ChallengeType type) { return MetricOf(type).sum; }

void ChallengeMeasureData::OnTriggerEnter(Collider& other) {
    if (TruckRoot* truck = other.Get<TruckRoot>(Where::Above)) membership_.Enter(*truck, other);
}

void ChallengeMeasureData::OnTriggerExit(Collider& other) {
    if (membership_.Leave(other)) stint_ = {};
}

bool ChallengeMeasureData::IsPlayerInside(const TruckRoot* truck) const { return truck && membership_.Contains(*truck); }

void ChallengeMeasureData::ResetMeasurement() {
    best_ = accumulated_ = 0;
    stint_ = {};
}

void ChallengeMeasureData::Sample(const TruckRoot& truck, ChallengeType type) {
    const TrickMachine* const senses = truck.trickController.get();
    const bool flies = senses && senses->onGroundWheels == 0;
    const Vec3 place = truck.GetTransform().Position(), onMap{place.x, 0, place.z};
    switch (type) {
        using enum ChallengeType;
        case PeakHeight: return Reach(place.y - GetTransform().Position().y);
        case JumpDistance: return MeasureJump(flies, onMap);
        case TopSpeed: return Reach(std::abs(truck.veloKmh));
        case LongestAirtime: return Time(flies);
        case DistanceTravelled: accumulated_ += Distance(std::exchange(stint_.last, onMap).value_or(onMap), onMap); return;
        case LongestWheelie:
            return Time(senses && !senses->onGroundFL && !senses->onGroundFR && senses->onGroundRL && senses->onGroundRR);
        case HardestLanding:
            if (flies && truck.chassis) Reach(-truck.chassis->Velocity().y);
            return;
        case MostCarnage:
            if (truck.damageController) CountHits(truck.damageController->hitCount);
            return;
    }
}

void ChallengeMeasureData::Time(bool lasts) {
    if (!lasts) return stint_.since.reset();
    stint_.since = stint_.since.value_or(engine::Time::Now());
    Reach(float(engine::Time::Now() - *stint_.since));
}

void ChallengeMeasureData::MeasureJump(bool flies, Vec3 onMap) {
    if (flies) stint_.takeoff = stint_.takeoff.value_or(onMap);
    else if (stint_.takeoff) Reach(Distance(*std::exchange(stint_.takeoff, {}), onMap));
}

// A repair sets the truck's own count back to 0. Hits are counted again once it has passed its old value.
void ChallengeMeasureData::CountHits(int hits) {
    const int before = stint_.hits.value_or(hits);
    stint_.hits = std::max(before, hits);
    accumulated_ += float(*stint_.hits - before);
}

void Describe(Type<ChallengeType>& t) {
    using enum ChallengeType;
    t.Name("ChallengeType").Value("PeakHeight", PeakHeight).Value("JumpDistance", JumpDistance).Value("TopSpeed", TopSpeed);
    t.Value("LongestAirtime", LongestAirtime).Value("DistanceTravelled", DistanceTravelled);
    t.Value("LongestWheelie", LongestWheelie).Value("HardestLanding", HardestLanding).Value("MostCarnage", MostCarnage);
}

void ChallengeMeasureData::Describe(Type<ChallengeMeasureData>& t) {
    t.Name("ChallengeMeasureData").Base<BaseInspectableData>();
}

}  // namespace game
