#pragma once

#include <span>
#include <vector>

#include "engine/core/maths.h"

namespace game::Paths {

using engine::Vec3;

struct Point {
    Vec3 position;
    Vec3 inTangent = {}, outTangent = {};  // inTangent points backwards
};

struct InterpolatedPoint {
    Vec3 position;
    float interpolation = 0;  // 0 to 1 along its segment; 1: on the control point at its end
};

// A curve through control points, cut into straight pieces. Distances are metres from its beginning. A path of fewer than two
// control points answers every question with the one that it has, or with the origin.
class Path {
public:
    Path(std::span<const Point> points, bool looped, float interpDistance);

    struct PathResult {
        Vec3 closestPoint, direction;
        float distanceAlong = 0;
        int closestInterpolatedNode = 0;
    };

    float Length() const { return interpolatedDistances_.back(); }
    std::span<const InterpolatedPoint> InterpPoints() const { return interpolatedPoints_; }
    int GetInterpolatedPointIndex(int controlPoint) const { return interpPointIndexes_.at(std::size_t(controlPoint)); }
    float GetDistanceToInterpolatedNode(int node) const { return interpolatedDistances_.at(std::size_t(node)); }
    Vec3 GetInterpolatedPointDirection(int node) const;  // its length is about that of a piece of the path

    PathResult GetPointOnSpline(float distanceAlong) const;  // for a distance beyond the path, this is the nearer end
    PathResult AddDistanceLooped(const PathResult&, float distance) const;

    // Three ways to find the nearest place: anywhere; not far from where one was, since tracks cross themselves; near the
    // nearest control point.
    PathResult GetPointOnSpline(Vec3 position) const {
        return GetPointOnSpline(position, 0, engine::kInfinity, engine::kInfinity);
    }
    PathResult GetPointOnSpline(Vec3 position, float previousDistance, float before, float after) const;
    PathResult GetPointOnSplineFast(Vec3 position) const;

private:
    void AddSegment(const Point& from, const Point& to, float interpDistance);
    float DistanceBeside(int node, Vec3 position) const;
    Vec3 At(int node) const { return interpolatedPoints_[std::size_t(node)].position; }
    int Last() const { return int(interpolatedPoints_.size()) - 1; }

    bool looped_;
    std::vector<InterpolatedPoint> interpolatedPoints_;  // never empty
    std::vector<float> interpolatedDistances_;           // distance along the path of each interpolated point
    std::vector<int> interpPointIndexes_;  // for each control point, the index of the interpolated point that lies on it
};

}  // namespace game::Paths
