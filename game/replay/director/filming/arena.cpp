#include "game/replay/director/filming/arena.h"

#include <algorithm>

#include "engine/core/random.h"
#include "game/framework/util/vectors.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kArenaSampleStep = 0.25f, kArenaPadding = 4, kMinArenaWidth = 30;
constexpr float kCableMaxSpan = 120, kCableHeight = 8, kShortestWire = 6;
constexpr int kCableWires = 3;
constexpr float kStandSetback = 10, kMasterSetback = 12, kMasterHeight = 11, kLongLensSpread = 0.6f;
constexpr float kStationClearStep = 3;
constexpr int kStationClearTries = 6;
constexpr float kRampCluster = 12, kRampAhead = 4, kRampBeyond = 12, kRampOffset = 6;

constexpr float StationReach(StationKind kind) {
    return kind == StationKind::Ramp ? 30 : kind == StationKind::LongLens ? 90 : 180;
}

Bounds MeasureArena(const Footage& footage, Vec3 otherwiseAround) {
    std::vector<Vec3> places;
    double heights = 0;
    for (int truck = 0; truck < footage.TruckCount(); truck++)
        for (float t = 0; t <= footage.Recording().Duration(); t += kArenaSampleStep)
            if (const auto pose = footage.TruckPose(t, truck)) places.push_back(pose->position), heights += pose->position.y;
    if (places.empty()) return {otherwiseAround, Vec3::One() * (kMinArenaWidth / 2)};
    Bounds bounds = Bounds::Around(places);
    bounds.centre.y = float(heights / double(places.size()));
    for (float* half : {&bounds.half.x, &bounds.half.z}) *half = std::max(*half + kArenaPadding, kMinArenaWidth / 2);
    return bounds;
}

// The piece of a horizontal line that lies over the arena.
std::optional<CableWire> ClipToArena(const Bounds& arena, Vec3 through, Vec3 way) {
    float from = -kInfinity, to = kInfinity;
    for (const auto axis : {&Vec3::x, &Vec3::z}) {
        const float low = arena.Min().*axis - through.*axis, high = arena.Max().*axis - through.*axis;
        if (std::abs(way.*axis) < 1e-4f) {
            if (low > 0 || high < 0) return {};
            continue;
        }
        from = std::max(from, std::min(low / (way.*axis), high / (way.*axis)));
        to = std::min(to, std::max(low / (way.*axis), high / (way.*axis)));
    }
    if (to - from <= kShortestWire) return {};
    return CableWire{through + way * from, through + way * to};
}

}  // namespace

float Station::StationScore(Vec3 truck, Vec3 heading) const {
    const Vec3 way = RemoveY(truck - position);
    const float distance = Length(way), reach = StationReach(kind);
    if (distance > reach) return -kInfinity;
    const float coming = distance > 0.01f ? -Dot(heading, way / distance) : 0;
    return 1 - std::abs(coming) + std::max(coming, 0.f) * 0.5f - std::max(-coming, 0.f) - distance / reach;
}

float CableWire::FlatDistanceToWire(Vec3 point) const {
    const Vec3 along = RemoveY(b - a), way = RemoveY(point - a);
    return Length(way - along * Clamp01(Dot(way, along) / std::max(Dot(along, along), 1e-4f)));
}

Vec3 FlightDirection(const Footage& footage, int truck, const Moment& jump) {
    const Vec3 way = RemoveY(footage.Position(truck, jump.End()) - footage.Position(truck, jump.time));
    return Dot(way, way) > 1 ? Normalise(way) : footage.Heading(truck, jump.time);
}

Arena::Arena(const Footage& footage, Vec3 otherwiseAround) : bounds(MeasureArena(footage, otherwiseAround)) {
    HangCableWires(footage.Meta());
    PlaceStations(footage.Meta());
}

float Arena::ArenaMargin(Vec3 point) const {
    const Vec3 off = point - bounds.centre;
    return std::min(bounds.half.x - std::abs(off.x), bounds.half.z - std::abs(off.z));
}

void Arena::HangCableWires(const ReplayMeta& meta) {
    if (2 * Length(RemoveY(bounds.half)) > kCableMaxSpan) return;
    Random random(StableHash(meta.levelKind + "/" + meta.levelKey));
    const auto draw = [&] { return float(random.Share()); };
    const float first = draw() * 180, span = 2 * std::min(bounds.half.x, bounds.half.z);
    for (int i = 0; i < kCableWires; i++) {
        const Vec3 way = Quat::AngleAxis(first + 180.f / kCableWires * i + (draw() - 0.5f) * 30, kUp) * Vec3::Forward();
        Vec3 through = bounds.centre + RightOf(way) * (span * (draw() - 0.5f) * 0.5f);
        through.y += kCableHeight + draw() * 4;
        if (const auto wire = ClipToArena(bounds, through, way)) wires.push_back(*wire);
    }
}

void Arena::PlaceStations(const ReplayMeta& meta) {
    const bool wide = bounds.half.x >= bounds.half.z;
    const Vec3 along = wide ? Vec3::Right() : Vec3::Forward(), across = wide ? Vec3::Forward() : Vec3::Right();
    const float halfLong = Dot(bounds.half, along), halfShort = Dot(bounds.half, across);
    const int32_t hash = StableHash(meta.levelKind + "/stations/" + meta.levelKey);
    standSide = hash & 1 ? -across : across;
    const Vec3 stand = bounds.centre + standSide * (halfShort + kStandSetback), end = hash & 2 ? -along : along;
    AddStation(StationKind::Master, stand + standSide * kMasterSetback, kMasterHeight, -standSide);
    for (const float side : {-1.f, 1.f})
        AddStation(StationKind::LongLens, stand + along * (side * halfLong * kLongLensSpread), kStandHeight, -standSide);
    AddStation(StationKind::LongLens, bounds.centre + end * (halfLong + kStandSetback), kStandHeight, -end);
}

void Arena::AddStation(StationKind kind, Vec3 place, float height, Vec3 inward) {
    for (int tries = 0; tries < kStationClearTries; tries++, place += inward * kStationClearStep) {
        place.y = std::max(bounds.centre.y + height, GroundBelow(place) + kRampHeight);
        if (!Blocked(place)) break;
    }
    // Not behind the arena's bounds, where it would stand among spectators, who have no colliders; nor among the barrier's flags.
    constexpr float kFlags = 2.5f;  // metres
    const Vec3 middle{bounds.centre.x, place.y, bounds.centre.z};
    const Vec3 way = place - middle;
    if (const auto room = RoomFor(middle, way + Normalise(way) * kFlags); room && *room > Length(way) / 2)
        place = MoveTowards(middle, place, *room - kFlags);
    stations.push_back({kind, place});
}

void Arena::PlaceRamps(const Footage& footage, std::span<const Moment> moments) {
    ramps.clear();
    for (const Moment& m : moments) {
        if (!m.IsJump()) continue;
        const Vec3 way = FlightDirection(footage, m.truck, m);
        const Vec3 aside = RightOf(way) * (Dot(RightOf(way), standSide) < 0 ? -kRampOffset : kRampOffset);
        AddRamp(footage.Position(m.truck, m.time) + way * kRampAhead + aside);
        AddRamp(footage.Position(m.truck, m.End()) + way * kRampBeyond + aside);
    }
}

void Arena::AddRamp(Vec3 place) {
    if (std::ranges::any_of(ramps, [&](const Station& ramp) { return Distance(ramp.position, place) < kRampCluster; }))
        return;
    place.y = GroundBelow(place) + kRampHeight;
    if (!Blocked(place)) ramps.push_back({StationKind::Ramp, place});
}

}  // namespace game::directing
