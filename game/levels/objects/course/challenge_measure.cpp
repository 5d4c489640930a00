#include "game/levels/objects/course/challenge_measure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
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
    if (CarController* truck = other.Get<CarController>(Where::Above)) m_membership.Enter(*truck, other);
}

void ChallengeMeasureData::OnTriggerExit(Collider& other) {
    if (m_membership.Leave(other)) m_stint = {};
}

bool ChallengeMeasureData::IsPlayerInside(const CarController* truck) const {
    return truck && m_membership.Contains(*truck);
}

void ChallengeMeasureData::ResetMeasurement() {
    m_best = m_accumulated = 0;
    m_stint = {};
}

void ChallengeMeasureData::Sample(const CarController& truck, ChallengeType type) {
    const TrickMachine* const senses = truck.trickController.get();
    const bool flies = senses && senses->OnGroundWheels == 0;
    const Vec3 place = truck.GetTransform().Position(), onMap{place.x, 0, place.z};
    switch (type) {
        using enum ChallengeType;
        case PeakHeight: return Reach(place.y - GetTransform().Position().y);
        case JumpDistance: return MeasureJump(flies, onMap);
        case TopSpeed: return Reach(std::abs(truck.veloKmh));
        case LongestAirtime: return Time(flies);
        case DistanceTravelled: m_accumulated += Distance(std::exchange(m_stint.last, onMap).value_or(onMap), onMap); return;
        case LongestWheelie:
            return Time(senses && !senses->OnGroundFL && !senses->OnGroundFR && senses->OnGroundRL && senses->OnGroundRR);
        case HardestLanding:
            if (flies && truck.chassis) Reach(-truck.chassis->Velocity().y);
            return;
        case MostCarnage:
            if (truck.damageController) CountHits(truck.damageController->hitCount);
            return;
    }
}

void ChallengeMeasureData::Time(bool lasts) {
    if (!lasts) return m_stint.since.reset();
    m_stint.since = m_stint.since.value_or(engine::Time::Now());
    Reach(float(engine::Time::Now() - *m_stint.since));
}

void ChallengeMeasureData::MeasureJump(bool flies, Vec3 onMap) {
    if (flies) m_stint.takeoff = m_stint.takeoff.value_or(onMap);
    else if (m_stint.takeoff) Reach(Distance(*std::exchange(m_stint.takeoff, {}), onMap));
}

// A repair sets the truck's count back: hits count again once it has passed the old one.
void ChallengeMeasureData::CountHits(int hits) {
    const int before = m_stint.hits.value_or(hits);
    m_stint.hits = std::max(before, hits);
    m_accumulated += float(*m_stint.hits - before);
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
