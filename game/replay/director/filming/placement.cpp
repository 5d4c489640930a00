#include "game/replay/director/filming/placement.h"

#include "game/framework/util/vectors.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/shots.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

using Region = ReplayCameraRegion;

constexpr float kPlacementScales[] = {1, 1.3f, 0.75f};
constexpr float kWideFrame = 11, kLongLensFrame = 7.5f, kMasterMaxFrame = 16;

bool Covers(StationKind kind, ReplayShot shot) {
    if (shot == ReplayShot::Wide || shot == ReplayShot::Air) return kind != StationKind::Ramp;
    return shot == ReplayShot::LowLead ? kind == StationKind::Ramp : kind != StationKind::Master;
}

float AirFrame(const Moment& jump) { return std::clamp(jump.height + 4, 7.f, 13.f); }

float StationFrame(const Arena& arena, const ShotWish& wish, StationKind kind) {
    if (wish.shot == ReplayShot::Air) return AirFrame(wish.moment);
    if (kind == StationKind::Master) return std::clamp(0.2f * arena.LongSide(), kWideFrame, kMasterMaxFrame);
    return kind == StationKind::Ramp ? kTightFrame : kLongLensFrame;
}

Vec3 AboveGround(Vec3 place, float height) { return {place.x, GroundBelow(place) + height, place.z}; }

struct Spot {
    Vec3 anchor;
    float frame;
};

// A place beside the flight, as high as most of it.
Spot AirSpot(const Footage& footage, const ShotWish& wish, float side, float scale) {
    const Moment& jump = wish.moment;
    const Vec3 takeOff = footage.Position(wish.truck, jump.time), landing = footage.Position(wish.truck, jump.End());
    const float distance = std::clamp(0.9f * Length(RemoveY(landing - takeOff)) + 12, 16.f, 32.f) * scale;
    Vec3 place = Lerp(takeOff, landing, 0.6f) + RightOf(FlightDirection(footage, wish.truck, jump)) * (side * distance);
    place.y = std::max(GroundBelow(place) + kRampHeight, Lerp(takeOff.y, jump.apexY, 0.6f));
    return {place, AirFrame(jump)};
}

Spot SpotFor(const Footage& footage, const ShotWish& wish, float side, float scale) {
    // The place so many metres ahead of and beside the truck. `at` says when the truck is looked for, `heading` which way is
    // ahead.
    const auto off = [&](float at, Vec3 heading, float ahead, float aside) {
        return footage.Position(wish.truck, at) + (heading * ahead + RightOf(heading) * (side * aside)) * scale;
    };
    const Moment& m = wish.moment;
    const Vec3 first = footage.Heading(wish.truck, wish.start), then = footage.Heading(wish.truck, m.time);
    switch (wish.shot) {
        case ReplayShot::Wide: return {off(wish.start, first, -0.8f * 32, 0.6f * 32) + kUp * (8 * scale), kWideFrame};
        case ReplayShot::LowLead: return {AboveGround(off(wish.end, first, 4, 5), kRampHeight), kTightFrame};
        case ReplayShot::Air: return AirSpot(footage, wish, side, scale);
        case ReplayShot::Landing:
            return {AboveGround(off(m.End(), FlightDirection(footage, wish.truck, m), -5, 6), kRampHeight), kTightFrame};
        case ReplayShot::Impact: return {off(m.time, then, 0.6f * 6, 0.8f * 6) + kUp * 1.2f, kTightFrame};
        case ReplayShot::Aftermath: return {off(wish.end, first, 8, 8) + kUp * 4, 8};
        case ReplayShot::Reveal: return {AboveGround(off(wish.start, first, -10, 4), kRampHeight), 0};
        case ReplayShot::Tracking: return {AboveGround(off(wish.start, first, 0, 9), 1.6f), 7};
        default: return {AboveGround(off(m.time, then, 0, 3.5f), 0.7f), 4};
    }
}

void KeepBetter(std::optional<Placement>& best, const Region& region, float score) {
    if (score > (best ? best->score : -kInfinity)) best = {region, score};
}

}  // namespace

Region ShotWish::AsChase() const { return NewShot(ReplayShot::Chase, start, end, truck); }

std::optional<Placement> StationPlacement(const FilmSet& set, const Region* previous, const ShotWish& wish,
                                          std::optional<StationKind> only) {
    const float middle = (wish.start + wish.end) / 2;
    const Vec3 place = set.footage.Position(wish.truck, middle), heading = set.footage.Heading(wish.truck, middle);
    const Vec3 right = RightOf(set.footage.Heading(wish.truck, wish.start));
    std::optional<Placement> best;
    for (const auto* stations : {&set.arena.stations, &set.arena.ramps})
        for (const Station& station : *stations) {
            if (!Covers(station.kind, wish.shot) || only.value_or(station.kind) != station.kind) continue;
            if (previous && Anchored(previous->shot) && Distance(previous->anchor, station.position) < 1) continue;
            const float standing = station.StationScore(place, heading);
            if (standing == -kInfinity) continue;
            Region region = NewShot(wish.shot, wish.start, wish.end, wish.truck);
            region.anchor = station.position;
            region.side = Dot(right, station.position - place) < 0 ? -1 : 1;
            region.frame = StationFrame(set.arena, wish, station.kind);
            KeepBetter(best, region, standing + ShotScore(set, region, previous));
        }
    return best;
}

std::optional<Placement> BestPlacement(const FilmSet& set, const Region* previous, const ShotWish& wish) {
    std::optional<Placement> best = StationShot(wish.shot) ? StationPlacement(set, previous, wish) : std::nullopt;
    if (best) return best;
    const float sameSide = previous && Sided(previous->shot) ? previous->side : 1;
    for (const float side : {sameSide, -sameSide}) {
        Region region = NewShot(wish.shot, wish.start, wish.end, wish.truck);
        region.side = side;
        if (!Anchored(wish.shot)) {
            KeepBetter(best, region, ShotScore(set, region, previous));
            continue;
        }
        for (const float scale : kPlacementScales) {
            const Spot spot = SpotFor(set.footage, wish, side, scale);
            region.anchor = spot.anchor, region.frame = spot.frame;
            if (!Blocked(spot.anchor)) KeepBetter(best, region, ShotScore(set, region, previous));
        }
    }
    return best;
}

const Region& RepeatAngles::RepeatAngle(const FilmSet& set, const ReplayEdit& edit, int number, const Region& wanted) {
    const auto sameStretch = [&](const Region& other) {
        return Near(other.start, wanted.start) && Near(other.end, wanted.end);
    };
    for (const auto& [whose, angle] : chosen_)
        if (whose == number && sameStretch(angle) && angle.truck == wanted.truck &&
            (angle.shot == wanted.shot || angle.shot == ReplayShot::Chase))
            return angle;
    std::erase_if(chosen_, [&](const auto& entry) { return entry.first == number; });

    const float middle = (wanted.start + wanted.end) / 2;
    const Region* seenBefore = edit.RegionAt(middle);
    for (const auto& [whose, angle] : chosen_)
        if (sameStretch(angle)) seenBefore = &angle;
    const ShotWish wish{wanted.shot, wanted.start, wanted.end, wanted.truck, {.time = middle, .truck = wanted.truck}};
    const auto best = BestPlacement(set, seenBefore, wish);
    return chosen_.emplace_back(number, best ? best->region : wish.AsChase()).second;
}

}  // namespace game::directing
