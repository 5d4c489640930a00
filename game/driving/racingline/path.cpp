#include "game/driving/racingline/path.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "game/driving/racingline/flat.h"

using namespace engine;

namespace game::Paths {

static Vec3 CalculateHermiteStep(float s, const Point& from, const Point& to) {
    const float s2 = s * s, s3 = s2 * s;
    return (2 * s3 - 3 * s2 + 1) * from.position + (3 * s2 - 2 * s3) * to.position + (s3 - 2 * s2 + s) * from.outTangent -
           (s3 - s2) * to.inTangent;
}

Path::Path(std::span<const Point> points, bool looped, float interpDistance)
    : looped_(looped), interpolatedPoints_{{points.empty() ? Vec3() : points[0].position}}, interpolatedDistances_{0} {
    for (std::size_t i = 0; i < points.size(); i++) {
        interpPointIndexes_.push_back(Last());
        if (looped || i + 1 < points.size()) AddSegment(points[i], points[(i + 1) % points.size()], interpDistance);
    }
}

void Path::AddSegment(const Point& from, const Point& to, float interpDistance) {
    const float chord = Distance(from.position, to.position);
    if (chord == 0) return;
    const int steps = interpDistance > 0 ? TruncateToInt(1 / (std::min(interpDistance, chord) / chord)) : 0;
    if (steps <= 0)
        return Log::Error(
            fmt::format("stepCount couldn't be calculated for distance {0} and distanceToNext {1}", interpDistance, chord));
    for (int step = 1; step <= steps; step++) {
        const float s = float(step) / float(steps);
        const Vec3 point = CalculateHermiteStep(s, from, to);
        interpolatedDistances_.push_back(Length() + Distance(At(Last()), point));
        interpolatedPoints_.push_back({point, s});
    }
}

Vec3 Path::GetInterpolatedPointDirection(int node) const {
    const int before = std::max(node - 1, 0), after = std::min(node + 1, Last());
    return (At(after) - At(before)) / float(std::max(after - before, 1));
}

Path::PathResult Path::GetPointOnSpline(float distance) const {
    const auto& along = interpolatedDistances_;
    const auto reaches = std::lower_bound(along.begin() + 1, along.end(), distance);
    if (reaches == along.end()) return {At(Last()), GetInterpolatedPointDirection(Last()), Length(), Last()};
    const int next = int(reaches - along.begin());
    const float into = distance - reaches[-1], piece = reaches[0] - reaches[-1];
    return {Lerp(At(next - 1), At(next), piece > 0 ? into / piece : 0), Normalise(At(next) - At(next - 1)),
            std::max(distance, 0.f), into < piece / 2 ? next - 1 : next};
}

Path::PathResult Path::AddDistanceLooped(const PathResult& from, float distance) const {
    const float to = from.distanceAlong + distance;
    return GetPointOnSpline(looped_ && Length() > 0 ? to - Length() * std::floor(to / Length()) : to);
}

Path::PathResult Path::GetPointOnSpline(Vec3 position, float previousDistance, float before, float after) const {
    const auto& along = interpolatedDistances_;
    const float least = previousDistance - before, most = previousDistance + after;
    const int first = int(std::ranges::lower_bound(along, least) - along.begin());
    const int end = int(std::ranges::upper_bound(along, most) - along.begin());
    if (first >= end)
        Log::Error(fmt::format(
            "No path node within tolerance found position=({}, {}, {}) previousDistance={} minDistance={} maxDistance={}",
            position.x, position.y, position.z, previousDistance, least, most));
    const auto away = [&](std::size_t node) { return Distance(position, At(int(node))); };
    const int nearest = first < end ? int(NearestOnWay(along, std::size_t(first), std::size_t(end), away)) : 0;
    return GetPointOnSpline(GetDistanceToInterpolatedNode(nearest) + DistanceBeside(nearest, position));
}

// How far along the path a position lies from this node, on the nearer of the two pieces that meet there. Below 0: behind
// it.
float Path::DistanceBeside(int node, Vec3 position) const {
    const Vec3 way = position - At(node);
    float beside = 0, shortest = kInfinity;
    for (const int step : {1, -1}) {
        if (node + step < 0 || node + step > Last()) continue;
        const Vec3 direction = Normalise(At(node + step) - At(node));
        const float along = Dot(way, direction), off = Distance(way, direction * along);
        if (along >= 0 && off < shortest) shortest = off, beside = along * float(step);
    }
    return beside;
}

Path::PathResult Path::GetPointOnSplineFast(Vec3 position) const {
    const int count = int(interpPointIndexes_.size());
    if (count == 0) return GetPointOnSpline(0.f);
    const auto nodeOf = [&](int control) { return GetInterpolatedPointIndex(std::clamp(control, 0, count - 1)); };
    int nearest = 0;
    float shortest = kInfinity;
    for (int control = 0; control < count; control++)
        if (const float away = Distance(At(nodeOf(control)), position); away <= shortest) shortest = away, nearest = control;
    const auto along = [&](int step) { return GetDistanceToInterpolatedNode(nodeOf(nearest + step)); };
    return GetPointOnSpline(position, along(0), (along(0) - along(-1)) / 2, (along(1) - along(0)) / 2);
}

}  // namespace game::Paths
