#include "game/replay/director/moments.h"

#include <algorithm>
#include <set>

#include "game/framework/collections/stable_sort.h"

namespace game::directing {
namespace {

constexpr float kHugeAirHeight = 6, kHugeAirTime = 1.6f, kBigAirHeight = 4, kBigAirTime = 1.4f;
constexpr float kClimaxShortlist = 0.7f, kClimaxMusicBias = 0.5f;

struct Window {
    float lead, hold;
    bool lasts;  // the moment has a duration, and the hold begins after that
};

constexpr Window WindowOf(MomentKind kind) {
    using enum MomentKind;
    switch (kind) {
        case Jump: return {1.5f, kLandingHold + 2.5f, true};
        case Wreck: return {0.8f, kWreckImpactHold + 2.5f, false};
        case Speed: return {1.2f, 0.8f, false};
        case Battle: return {0, 0, true};
        case Overtake: return {2, 1.5f, false};
        case NearMiss: return {1, 1, false};
        default: return {0.8f, 1.4f, false};
    }
}

bool Fits(std::span<const Moment> picked, const Moment& m) {
    return std::ranges::none_of(picked, [&](const Moment& other) {
        return m.time - m.Lead() < other.Tail() && m.Tail() > other.time - other.Lead();
    });
}

float EnergyAt(std::span<const Bar> bars, float t) {
    const auto next = std::ranges::upper_bound(bars, t, {}, &Bar::time);
    return next == bars.begin() ? 0 : next[-1].energy;
}

}  // namespace

int Moment::AirSize() const {
    if (height >= kHugeAirHeight || duration >= kHugeAirTime) return 3;
    return height >= kBigAirHeight || duration >= kBigAirTime ? 2 : 1;
}

float Moment::Lead() const { return WindowOf(kind).lead; }

float Moment::Tail() const {
    const Window window = WindowOf(kind);
    return (window.lasts ? End() : time) + window.hold;
}

bool Moment::RepeatWorthy() const {
    using enum MomentKind;
    switch (kind) {
        case Wreck: return true;
        case Jump: return flips > 0 || AirSize() >= 2 || this->trick.contains("save");
        case MomentKind::Trick: return this->trick.contains("save");
        case Impact:
        case Collision: return score >= kSlowImpactScore;
        default: return false;
    }
}

std::vector<Moment> PickMoments(std::vector<Moment> found) {
    StableSort(found, std::greater(), &Moment::score);
    std::vector<Moment> picked, rest;
    std::set<int> served;
    for (const Moment& m : found) {
        const bool isFirst = !served.contains(m.truck) && Fits(picked, m);
        if (isFirst) served.insert(m.truck);
        (isFirst ? picked : rest).push_back(m);
    }
    for (const Moment& m : rest)
        if (Fits(picked, m)) picked.push_back(m);
    StableSort(picked, {}, &Moment::time);
    return picked;
}

const Moment* Climax(std::span<const Moment> moments, std::span<const Bar> bars) {
    float top = 0, best = 0;
    for (const Moment& m : moments) top = std::max(top, m.score);
    const Moment* climax = nullptr;
    for (const Moment& m : moments) {
        const float weighted = m.score * (1 + kClimaxMusicBias * EnergyAt(bars, m.time));
        if (m.score >= kClimaxShortlist * top && weighted > best) best = weighted, climax = &m;
    }
    return climax;
}

}  // namespace game::directing
