#include "game/modes/roam/start_places.h"

#include <algorithm>
#include <vector>

using namespace engine;

namespace game {

static constexpr float kApart = 4.5f;  // metres, from truck to truck

static bool IsFree(Vec3 place, const std::vector<Vec3>& taken) {
    return std::ranges::none_of(taken, [&](Vec3 other) { return EventModeBase::DistXZ(other, place) < kApart; });
}

// Finds a free place near the wanted one. Walls and banks push the places of a ring or a row together, at worst all to one
// spot.
static Vec3 Beside(Vec3 wanted, const std::vector<Vec3>& taken) {
    constexpr int kTurns = 12;
    constexpr float kReach = 40, kSlope = 0.4f;
    for (float away = kApart; away <= kReach; away += kApart)
        for (int i = 0; i < kTurns; i++) {
            const Vec3 way = Quat::AngleAxis(float(i) * 360 / kTurns, Vec3::Up()) * Vec3::Forward();
            const Vec3 place = Ground::SnapToOpenGround(wanted + way * away, wanted);
            if (IsFree(place, taken) && std::abs(place.y - wanted.y) < 1 + away * kSlope) return place;
        }
    return wanted;
}

StartPlace StartPlaceOf(const EventModeBase& mode, const IFreeroamEventContext& ctx, int joinIndex, int joinCount) {
    std::vector<Vec3> taken;
    for (int i = 0;; i++) {
        const Vec3 wanted = mode.GetStartPosition(ctx, i, joinCount);
        const Vec3 place = IsFree(wanted, taken) ? wanted : Beside(wanted, taken);
        if (i == joinIndex) return {place, mode.GetStartRotation(ctx, i, joinCount)};
        taken.push_back(place);
    }
}

}  // namespace game
