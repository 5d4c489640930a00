#include "game/driving/damage/failures/hard_driving.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "game/driving/damage/damage_controller.h"

using namespace engine;

namespace game {
namespace {

constexpr float kThreshold = 0.36f;                             // the score from which driving counts as hard
constexpr float kMinorUnlock = 30, kUnlock = 45, kJitter = 20;  // seconds of hard driving
constexpr float kProgress = 12, kRearm = 25;
constexpr float kPressureWeight = 6, kPressureMaxBoost = 2;

struct Kind {
    float chance;        // how likely this part is the one that fails; 0: never
    int maxStage;        // driving alone breaks it no further
    int organicCeiling;  // the worst stage that a blow alone can start; -1: none
    int points;
};
constexpr Kind kKinds[kFailureKinds] = {
    {4, 1, 1, 4},   // Wheel
    {1, 2, 0, 4},   // Suspension
    {1, 3, 0, 4},   // LinkRod
    {3, 2, 0, 4},   // LockedWheel
    {1, 2, 2, 1},   // Engine
    {1, 1, 0, 2},   // Driveshaft
    {5, 2, 2, 4},   // TireOff
    {2, 1, 1, 4},   // TireDeflate
    {0, 0, -1, 2},  // AxleOff
    {1, 1, 0, 1},   // OilLeak
    {0, 0, 0, 4},   // AxleBend
    {0, 0, 0, 4},   // Differential
    {2, 1, 0, 4},   // BrakeFade
    {1, 1, 0, 1},   // SteeringRack
    {0, 0, 0, 1},   // ChassisTwist
};
const Kind& Of(TruckFailureId id) { return kKinds[std::size_t(id)]; }

bool Spent(const DamageController& truck, TruckFailureId id, int point) {
    return truck.GetRaisedFailureStage(id, point) >= Of(id).maxStage;
}
bool Spent(const DamageController& truck, TruckFailureId id) {
    for (int point = 0; point < Of(id).points; point++)
        if (!Spent(truck, id, point)) return false;
    return true;
}

}  // namespace

void HardDriving::Reset() {
    recentImpact_ = hardDrivingSeconds_ = nextTimedFailureProgress_ = 0;
    timedFailureChosen_ = false;
    timedFailureId_ = TruckFailureId::Wheel;
    timedFailurePoint_ = 0;
    timedFailureStage_ = -1;
    nextTimedFailureUnlock_ = kUnlock + Random::Shared().Range(0.f, kJitter);
    pressure_.clear();
}

void HardDriving::Sample(const Now& now, DamageController& truck) {
    recentImpact_ *= std::exp(-1.5f * Time::Delta());
    if (!truck.failuresEnabled) return;
    const float score = Clamp01(recentImpact_ / 40) * 0.18f + (now.airborne ? 0.14f : 0) + now.load * 0.18f +
                        Clamp01((now.rpmShare - 0.5f) * 2) * 0.22f + std::min(now.speed / 22, 1.f) * 0.16f +
                        Clamp01(now.sideways / 8) * 0.12f;
    if (score >= kThreshold) hardDrivingSeconds_ += Time::Delta();
    Tick(truck);
}

void HardDriving::Tick(DamageController& truck) {
    const float clock = hardDrivingSeconds_;
    const auto raise = [&](int stage) {
        return truck.TryRaiseFailure(timedFailureId_, TruckFailureParam::Pack(timedFailurePoint_, stage), true);
    };
    if (timedFailureChosen_ && timedFailureStage_ < Of(timedFailureId_).maxStage) {
        if (clock < nextTimedFailureProgress_) return;
        // Set before the call, since the checks in it ask for the stage that is running.
        const int before = timedFailureStage_++;
        if (!raise(timedFailureStage_))
            timedFailureStage_ = std::max(before, truck.GetRaisedFailureStage(timedFailureId_, timedFailurePoint_));
        nextTimedFailureProgress_ = clock + kProgress;
    } else if (timedFailureChosen_) {
        timedFailureChosen_ = false;
        timedFailureStage_ = -1;
        nextTimedFailureUnlock_ = clock + kRearm;
    } else if (clock >= nextTimedFailureUnlock_) {
        if (!Choose(truck)) {
            nextTimedFailureUnlock_ = clock + kRearm;
            return;
        }
        timedFailureChosen_ = true;
        timedFailureStage_ = truck.GetRaisedFailureStage(timedFailureId_, timedFailurePoint_);
        nextTimedFailureProgress_ = clock;
        if (timedFailureStage_ >= 0) return;  // the part has failed already: from now on that failure gets worse
        timedFailureStage_ = 0;
        nextTimedFailureProgress_ = clock + kProgress;
        raise(0);
    }
}

bool HardDriving::Choose(DamageController& truck) {
    std::array<float, kFailureKinds> weights{}, pressures{};
    for (const auto& [key, pressure] : pressure_) pressures[std::size_t(key >> 16)] += pressure.amount;
    for (int i = 0; i < kFailureKinds; i++) {
        const float chance = Spent(truck, TruckFailureId(i)) ? 0 : kKinds[i].chance;
        weights[i] = chance + std::min(kPressureWeight * pressures[i], kPressureMaxBoost * chance);
    }
    const float total = std::accumulate(weights.begin(), weights.end(), 0.f);
    if (total <= 0) return false;

    float left = Random::Shared().Range(0.f, 1.f) * total;
    for (int i = 0; i < kFailureKinds; i++) {
        if (weights[i] <= 0) continue;
        timedFailureId_ = TruckFailureId(i);
        left -= weights[i];
        if (left <= 0) break;
    }
    timedFailurePoint_ = ChoosePoint(timedFailureId_, truck);
    return true;
}

// A point of the part that has been hit before, if there is one; otherwise any point.
int HardDriving::ChoosePoint(TruckFailureId id, const DamageController& truck) const {
    const Kind& kind = Of(id);
    int point = kind.points == 4 ? truck.RandomLiveWheelPoint() : Random::Shared().Range(0, kind.points);

    std::vector<std::pair<int, const Pressure*>> hit;
    float total = 0;
    for (const auto& [key, pressure] : pressure_)
        if (key >> 16 == int(id)) {
            hit.emplace_back(key & 0xFFFF, &pressure);
            total += pressure.amount;
        }
    std::ranges::sort(hit, {}, [](const auto& entry) { return entry.second->order; });
    float left = Random::Shared().Range(0.f, 1.f) * total;
    for (const auto& [where, pressure] : hit) {
        point = where;
        left -= pressure->amount;
        if (left <= 0) break;
    }

    if (!Spent(truck, id, point)) return point;
    for (int other = 0; other < kind.points; other++)
        if (!Spent(truck, id, other)) return other;
    return point;
}

void HardDriving::RecordPressure(TruckFailureId id, int param) {
    if (timedFailureChosen_) return;
    const int key = int(id) << 16 | TruckFailureParam::Point(param);
    auto entry = std::ranges::lower_bound(pressure_, key, {}, &std::pair<int, Pressure>::first);
    if (entry == pressure_.end() || entry->first != key) {
        entry = pressure_.insert(entry, {key, {}});
        entry->second.order = int(pressure_.size());
    }
    Pressure& pressure = entry->second;
    if (Time::Now() - pressure.sampled < 0.75) return;
    pressure.sampled = Time::Now();
    pressure.amount += 1 + 0.5f * float(TruckFailureParam::Stage(param));
}

bool HardDriving::Allows(TruckFailureId id, int point, int stage, int raisedStage) const {
    if (raisedStage >= 0 && (stage == 0 || raisedStage >= 1)) return stage == 0 || hardDrivingSeconds_ >= kUnlock;
    if (timedFailureChosen_ && timedFailureId_ == id && timedFailurePoint_ == point && timedFailureStage_ >= stage)
        return true;
    return stage <= Of(id).organicCeiling && hardDrivingSeconds_ >= kMinorUnlock;
}

}  // namespace game
