#pragma once

#include <climits>
#include <optional>

#include "game/scripting/host/vector/geometry.h"

namespace game {

struct VectorMesh {
    std::vector<Vec2d> vertices;
    std::vector<int> indices;  // three indices for each triangle
};

// Coordinates must be finite.
namespace VectorTessellation {

constexpr int MaxSegments = 256;  // the most lines that one curve is cut into

std::vector<Polyline> Flatten(std::span<const PathCommand>, double tolerance);
// Makes the tolerance wider if necessary, to stay within about this many points.
std::vector<Polyline> FlattenWithin(std::span<const PathCommand>, double tolerance, int points);
int Count(std::span<const Polyline>);

// Subpaths whose boxes overlap stay together. To fill each group alone gives the same picture, for less.
std::vector<Outline> FillGroups(std::span<const PathCommand>);

double SignedArea(std::span<const Vec2d>);  // positive: clockwise on the screen
bool ContainsPoint(std::span<const Vec2d>, Vec2d);

// A contour with an area. One that lies in an uneven number of others is a hole.
struct Ring {
    std::span<const Vec2d> points;
    double area = 0;
    int depth = 0;

    bool IsHole() const { return depth % 2 == 1; }
    bool RunsBackwards() const { return (area > 0) == IsHole(); }
};
std::vector<Ring> Rings(std::span<const Polyline>);

// Triangles that share their corners, which those of a painter do not. None: a ring with its holes has too many points.
std::optional<VectorMesh> Triangulate(std::span<const Polyline> contours, int maxPoints, Effort&);

}  // namespace VectorTessellation
}  // namespace game
