#include "game/modes/roam/start_places.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

using namespace engine;

namespace game {

static constexpr float kApart = 4.5f;  // metres, from truck to truck

static bool IsFree(Vec3 place, const std::vector<StartPlace>& taken) {
    return std::ranges::none_of(
        taken, [&](const StartPlace& other) { return EventModeBase::DistXZ(other.position, place) < kApart; });
}

// Whether a truck there would stand between this one and its camera.
static bool Hides(Vec3 place, const StartPlace& truck) {
    constexpr float kCamera = 12, kAside = 3.5f;  // metres behind the truck, and to each side
    const Vec3 seen = Inverse(truck.rotation) * (place - truck.position);
    return seen.z < 0 && seen.z > -kCamera && std::abs(seen.x) < kAside;
}

// Finds a free place near the wanted one, if possible out of all cameras' views. Walls and banks push the places of a ring or
// a row together, at worst all to one spot.
static Vec3 Beside(StartPlace wanted, const std::vector<StartPlace>& taken) {
    constexpr int kTurns = 12;
    constexpr float kReach = 40, kSlope = 0.4f;
    std::optional<Vec3> hiding;  // better than none
    for (float away = kApart; away <= kReach; away += kApart)
        for (int i = 0; i < kTurns; i++) {
            const Vec3 way = Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward();
            const Vec3 place = Ground::SnapToOpenGround(wanted.position + way * away, wanted.position);
            if (!IsFree(place, taken) || std::abs(place.y - wanted.position.y) >= 1 + away * kSlope) continue;
            const bool hides = std::ranges::any_of(taken, [&](const StartPlace& other) {
                return Hides(place, other) || Hides(other.position, {place, wanted.rotation});
            });
            if (!hides) return place;
            if (!hiding) hiding = place;
        }
    return hiding.value_or(wanted.position);
}

StartPlace StartPlaceOf(const EventModeBase& mode, const IFreeroamEventContext& ctx, int joinIndex, int joinCount) {
    std::vector<StartPlace> taken;
    for (int i = 0;; i++) {
        StartPlace place{mode.GetStartPosition(ctx, i, joinCount), mode.GetStartRotation(ctx, i, joinCount)};
        if (!IsFree(place.position, taken)) place.position = Beside(place, taken);
        if (i == joinIndex) return place;
        taken.push_back(place);
    }
}

}  // namespace game
