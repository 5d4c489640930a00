#include "game/driving/damage/failures/failure_profile.h"

#include <algorithm>
#include <span>

#include "engine/core/random.h"

using namespace engine;

namespace game {
namespace {

struct Range {
    float low, high;
    float Draw() const { return Random::Shared().Range(low, high); }
    float Draw(float strength) const {  // the lower the strength, the nearer the result is to 1
        return Random::Shared().Range(1 + strength * (low - 1), 1 + strength * (high - 1));
    }
};
struct Kind {
    Range baseline, primed, strength;
};
constexpr Kind kKinds[kFailureKinds] = {
    {{3, 4.5f}, {8, 11}, {1, 1}},              // Wheel
    {{1.5f, 2.25f}, {8, 12}, {0.45f, 0.65f}},  // Suspension
    {{2, 3}, {8, 12}, {0.45f, 0.62f}},         // LinkRod
    {{2, 3}, {8, 11}, {1, 1}},                 // LockedWheel
    {{1.5f, 2.25f}, {14, 18}, {0.8f, 0.95f}},  // Engine
    {{2, 3}, {3.5f, 5}, {1, 1}},               // Driveshaft
    {{3.5f, 5}, {10, 14}, {0.7f, 0.9f}},       // TireOff
    {{4, 6}, {10, 14}, {0.55f, 0.75f}},        // TireDeflate
    {{2, 3}, {1, 1}, {1, 1}},                  // AxleOff
    {{2, 3}, {7, 10}, {0.45f, 0.7f}},          // OilLeak
    {{2, 3}, {7, 10}, {0.45f, 0.65f}},         // AxleBend
    {{2, 3}, {7, 10}, {1, 1}},                 // Differential
    {{2, 3}, {8, 12}, {1, 1}},                 // BrakeFade
    {{2, 3}, {7, 10}, {0.5f, 0.7f}},           // SteeringRack
    {{2, 3}, {6, 9}, {0.55f, 0.75f}},          // ChassisTwist
};

// The more often a kind is listed here, the likelier it is drawn.
using enum TruckFailureId;
constexpr TruckFailureId kDriving[] = {TireDeflate, TireDeflate,  TireDeflate, TireDeflate, TireDeflate,
                                       TireOff,     TireOff,      TireOff,     TireOff,     BrakeFade,
                                       BrakeFade,   Differential, Engine,      Driveshaft,  OilLeak};
constexpr TruckFailureId kImpact[] = {Wheel,       Wheel,        Wheel,        Wheel,    Wheel,    TireDeflate,
                                      TireDeflate, TireDeflate,  TireDeflate,  TireOff,  TireOff,  TireOff,
                                      LockedWheel, LockedWheel,  LockedWheel,  AxleBend, AxleBend, Suspension,
                                      LinkRod,     SteeringRack, ChassisTwist, OilLeak};
constexpr TruckFailureId kCatastrophic[] = {Wheel,       Wheel,     Wheel,        TireDeflate,  TireDeflate, TireDeflate,
                                            TireDeflate, TireOff,   TireOff,      TireOff,      TireOff,     LockedWheel,
                                            LockedWheel, BrakeFade, Differential, Engine,       Driveshaft,  Suspension,
                                            LinkRod,     OilLeak,   AxleBend,     SteeringRack, ChassisTwist};

TruckFailureId Pick(std::span<const TruckFailureId> from, std::initializer_list<TruckFailureId> taken) {
    while (true) {
        const TruckFailureId id = from[std::size_t(Random::Shared().Range(0, int(from.size())))];
        if (std::ranges::find(taken, id) == taken.end()) return id;
    }
}

}  // namespace

FailureProfile::FailureProfile() {
    for (float& corner : corners_) corner = Random::Shared().Range(0.75f, 1.35f);
    for (std::size_t i = 0; i < attributes_.size(); i++) attributes_[i].stressSensitivity = kKinds[i].baseline.Draw();

    const TruckFailureId driving = Pick(kDriving, {}), impact = Pick(kImpact, {driving});
    Prime(driving, 1, 2);
    Prime(impact, 1, 2);
    Prime(Pick(kCatastrophic, {driving, impact}), 0.6f, 1);

    // An axle comes off at least as easily as its suspension breaks.
    FailureDamageAttribute& axle = attributes_[std::size_t(AxleOff)];
    const FailureDamageAttribute& suspension = attributes_[std::size_t(Suspension)];
    axle = {std::max(axle.stressSensitivity, suspension.stressSensitivity),
            std::min(axle.impactStrength, suspension.impactStrength), std::max(axle.priority, suspension.priority)};
}

void FailureProfile::Prime(TruckFailureId id, float strength, uint8_t priority) {
    const Kind& kind = kKinds[std::size_t(id)];
    const float sensitivity = kind.primed.Draw(strength);
    attributes_[std::size_t(id)] = {sensitivity, kind.strength.Draw(strength), priority};
}

float FailureProfile::WeakPoint(uint32_t mask) const {
    float weakest = 1;
    for (std::size_t i = 0; i < corners_.size(); i++)
        if (mask >> i & 1) weakest = std::max(weakest, corners_[i]);
    return weakest;
}

uint32_t FailureProfile::CornerMask(TruckFailureId id, int point) {
    constexpr uint32_t kFront = 0b0011, kBack = 0b1100, kAll = 0b1111;
    switch (id) {
        case Engine:
        case OilLeak:
        case ChassisTwist: return kAll;
        case SteeringRack: return kFront;
        case Driveshaft:
        case AxleOff: return point == 0 ? kFront : kBack;
        case Differential: return point < 2 ? kFront : kBack;
        case LinkRod: return 1u << std::clamp(point < 4 ? point : (point - 4) / 2, 0, 31) & kAll;
        default: return 1u << std::clamp(point, 0, 3);
    }
}

}  // namespace game
