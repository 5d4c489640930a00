// How far a truck may leave its line: measured against the level, a sample for each metre, and kept for each node.
#include <algorithm>
#include <array>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "game/driving/racingline/racing_line.h"

using namespace engine;

namespace game {
namespace {

// All in metres, except for MAX_EDGE_BEND.
constexpr float WIDTH_SAMPLE = 1, WIDTH_PROBE = 0.5f, MAX_ROOM = 15;
constexpr float TRUCK_HALF_WIDTH = 2.2f, EDGE_MARGIN = 1.5f, SHARED_MARGIN = 1.5f, GATE_CLEARANCE = 0.5f;
constexpr float MAX_EDGE_STEP = 0.3f, MAX_EDGE_BEND = 15, MAX_PLANE_GAP = 0.5f;
constexpr float RAMP_RISE = 0.6f, RAMP_WINDOW = 15, RAMP_APPROACH = 10;

using Room = RacingLine::Room;

struct Sample {
    const InterpolatedPoint* point;
    float along, height = 0;
    Room room = {};
};

void Narrow(Room& room, Room to) { room = {std::min(room.left, to.left), std::min(room.right, to.right)}; }

// Looks for the level's ground and walls. Things with a physics body don't count, since they may have moved by the time a
// truck arrives.
class Surveyor {
public:
    Surveyor(float margin, std::span<const InterpolatedPoint> neighbour) : margin_(margin), neighbour_(neighbour) {}

    void Measure(Sample& sample) {
        const Vec3 position = sample.point->position, right = Cross(Vec3::Up(), FlattenAndNormalize(sample.point->forward));
        const std::optional<Hit> ground = NearestGround(position, position.y - 1);
        sample.height = ground ? ground->point.y : position.y - 1;
        if (!ground) return;
        const auto towards = [&](Vec3 side) {
            return std::clamp(std::min(FlatRoom(*ground, side), RayToPolyline(position, side) / 2) - margin_, 0.f, MAX_ROOM);
        };
        sample.room = {towards(-right), towards(right)};
    }

private:
    static bool IsStatic(const Hit& hit) { return !hit.HitBody(); }

    std::optional<Hit> NearestGround(Vec3 position, float nearY) {
        std::optional<Hit> nearest;
        for (const Hit& hit :
             Physics::RaycastAll({{position.x, nearY + 4, position.z}, -Vec3::Up()}, 12, hits_, {drivable_}))
            if (IsStatic(hit) && (!nearest || std::abs(hit.point.y - nearY) < std::abs(nearest->point.y - nearY)))
                nearest = hit;
        return nearest;
    }

    float WallDistance(Vec3 origin, Vec3 direction, float length) {
        const std::span<Hit> all = Physics::RaycastAll({origin, direction}, length, hits_, {~0u});
        const auto wall = std::ranges::find_if(all, IsStatic);
        return wall == all.end() ? length : wall->distance;
    }

    float FlatRoom(const Hit& centre, Vec3 direction) {
        const auto wallAt = [&](float height) {
            return WallDistance(centre.point + Vec3::Up() * height, direction, margin_ + MAX_ROOM);
        };
        const float limit = std::min(wallAt(1), wallAt(2.5f));
        const float rise =
            // How much the ground's plane rises in a metre
            -Dot(RemoveY(centre.normal), direction) / std::max(centre.normal.y, 0.1f);
        float room = 0;
        for (Hit last = centre; room + WIDTH_PROBE <= limit; room += WIDTH_PROBE) {
            const float out = room + WIDTH_PROBE;
            const std::optional<Hit> ground = NearestGround(centre.point + direction * out, last.point.y);
            if (!ground || std::abs(ground->point.y - last.point.y) > MAX_EDGE_STEP ||
                Angle(last.normal, ground->normal) > MAX_EDGE_BEND ||
                std::abs(ground->point.y - (centre.point.y + rise * out)) > MAX_PLANE_GAP)
                break;
            last = *ground;
        }
        return room;
    }

    float RayToPolyline(Vec3 origin, Vec3 direction) const {
        const auto cross = [](Vec3 a, Vec3 b) { return a.x * b.z - a.z * b.x; };
        float nearest = kInfinity;
        for (std::size_t i = 1; i < neighbour_.size(); i++) {
            const Vec3 start = neighbour_[i - 1].position - origin,
                       edge = neighbour_[i].position - neighbour_[i - 1].position;
            const float across = cross(direction, edge);
            if (std::abs(across) < 1e-6f) continue;
            const float far = cross(start, edge) / across, share = cross(start, direction) / across;
            if (far > 0.5f && share >= 0 && share <= 1) nearest = std::min(nearest, far);
        }
        return nearest;
    }

    const float margin_;
    const std::span<const InterpolatedPoint> neighbour_;
    const uint32_t drivable_ = DrivableLayers();
    std::array<Hit, 16> hits_;
};

std::vector<Sample> ChooseSamples(std::span<const InterpolatedPoint> points) {
    std::vector<Sample> samples{{&points[0], 0}};
    float walked = 0;
    for (std::size_t i = 1; i < points.size(); i++) {
        walked += FlatDistance(points[i - 1].position, points[i].position);
        if (walked < WIDTH_SAMPLE && i + 1 < points.size()) continue;
        samples.push_back(
            {&points[i], samples.back().along + FlatDistance(samples.back().point->position, points[i].position)});
        walked = 0;
    }
    return samples;
}

// A truck must be on a ramp's width before it gets there, and lands on it afterwards.
void NarrowAtRamps(std::vector<Sample>& samples) {
    const auto within = [&](float reach, const Sample& of) {
        return std::span(std::ranges::lower_bound(samples, of.along - reach, {}, &Sample::along),
                         std::ranges::upper_bound(samples, of.along + reach, {}, &Sample::along));
    };
    for (const Sample& top : std::vector(samples))
        if (top.height - std::ranges::min(within(RAMP_WINDOW, top), {}, &Sample::height).height > RAMP_RISE)
            for (Sample& sample : within(RAMP_APPROACH, top)) Narrow(sample.room, top.room);
}

void CloseOverJumps(std::span<Sample> samples, std::span<const TrackNode> nodes) {
    for (int start = 0; start < int(nodes.size()); start++) {
        if (!nodes[std::size_t(start)].isJumpStart) continue;
        const auto end =
            std::find_if(nodes.begin() + start + 1, nodes.end(), [](const TrackNode& node) { return node.isJumpEnd; });
        for (Sample& sample : samples)
            if (end != nodes.end() && sample.point->prevNodeID >= start && sample.point->nextNodeID <= end - nodes.begin())
                sample.room = {};
    }
}

// How far a truck may leave its line in a gate. Tight ones end half a truck beyond their posts, which stand only where times are
// taken: the others are wider than the lane.
Room RoomInGate(const TrackNode& node) {
    if (node.isTightGate && !node.IsTimed()) return {MAX_ROOM, MAX_ROOM};
    const float posts = node.isTightGate ? TRUCK_HALF_WIDTH : 0, aside = node.leftDist - node.rightDist;
    const float room = node.checkpointWidth / 2 - posts - TRUCK_HALF_WIDTH - GATE_CLEARANCE;
    return {std::max(0.f, room + aside), std::max(0.f, room - aside)};
}

std::vector<Room> RoomAtNodes(std::span<const Sample> samples, std::span<const TrackNode> nodes) {
    std::vector<Room> rooms(nodes.size(), {MAX_ROOM, MAX_ROOM});
    for (const Sample& sample : samples)
        for (const int node : {sample.point->prevNodeID, sample.point->nextNodeID})
            Narrow(rooms[std::size_t(node)], sample.room);
    for (std::size_t i = 0; i < nodes.size(); i++) {
        if (i == 0 || nodes[i].isStartLine) rooms[i] = {};
        else if (nodes[i].IsGate()) Narrow(rooms[i], RoomInGate(nodes[i]));
    }
    return rooms;
}

}  // namespace

void RacingLine::MeasureTrackWidth(RacingLine* otherLane) {
    if (nodes.size() < 2) return;
    std::vector<Sample> samples = ChooseSamples(InterpolatedPoints());
    if (HasTrackWidth()) return;
    const auto together = [](const TrackNode& a, const TrackNode& b) { return Distance(a.position, b.position) < 0.1f; };
    const bool shared = otherLane && std::ranges::equal(nodes, otherLane->nodes, together);
    const auto others = otherLane ? otherLane->InterpolatedPoints() : std::span<const InterpolatedPoint>();

    Surveyor surveyor(TRUCK_HALF_WIDTH + EDGE_MARGIN + (shared ? SHARED_MARGIN : 0), shared ? others.first(0) : others);
    for (Sample& sample : samples) surveyor.Measure(sample);
    NarrowAtRamps(samples);
    CloseOverJumps(samples, nodes);
    measured_ = RoomAtNodes(samples, nodes);
    if (shared) otherLane->measured_ = measured_;
}

bool RacingLine::HasAuthoredWidth() const {
    return std::ranges::any_of(nodes, [](const TrackNode& node) { return node.trackLeft > 0 || node.trackRight > 0; });
}

Room RacingLine::CorridorAt(int index) {
    const InterpolatedPoint& point = At(index);
    if (nodes.empty()) return {};
    const auto of = [&](std::size_t i) {
        return measured_.empty() ? Room{nodes[i].trackLeft, nodes[i].trackRight} : measured_[i];
    };
    const Room from = of(std::size_t(point.prevNodeID)), to = of(std::size_t(point.nextNodeID));
    return {Lerp(from.left, to.left, point.interpolation), Lerp(from.right, to.right, point.interpolation)};
}

Vec3 RacingLine::OffsetPoint(int index, Vec3 linePoint, float offset) {
    const Room room = CorridorAt(index);
    return linePoint + Lateral(index) * std::max(std::min(offset, room.right), -room.left);
}

}  // namespace game
