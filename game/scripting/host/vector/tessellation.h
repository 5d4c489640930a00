#pragma once

#include <climits>
#include <optional>

#include "game/scripting/host/vector/geometry.h"

namespace VYRGames::Scripting::Ui {

struct VectorMesh {
    std::vector<Vec2> Vertices;
    std::vector<int> Indices;  // three for a triangle
};

// Coordinates must be finite.
namespace VectorTessellation {

constexpr int MaxSegments = 256;  // of one curve

std::vector<Polyline> Flatten(std::span<const PathCommand>, double tolerance);
// With a wider tolerance, if it takes that to stay within about so many points.
std::vector<Polyline> FlattenWithin(std::span<const PathCommand>, double tolerance, int points);
int Count(std::span<const Polyline>);

// Subpaths whose boxes overlap stay together. To fill each group alone gives the same picture, for less.
std::vector<Outline> FillGroups(std::span<const PathCommand>);

double SignedArea(std::span<const Vec2>);  // positive: clockwise on the screen
bool ContainsPoint(std::span<const Vec2>, Vec2);

// A contour with an area. One that lies in an uneven number of others is a hole.
struct Ring {
    std::span<const Vec2> Points;
    double Area = 0;
    int Depth = 0;

    bool IsHole() const { return Depth % 2 == 1; }
    bool RunsBackwards() const { return (Area > 0) == IsHole(); }
};
std::vector<Ring> Rings(std::span<const Polyline>);

// Triangles that share their corners, which those of a painter do not. None: a ring with its holes has too many points.
std::optional<VectorMesh> Triangulate(std::span<const Polyline> contours, int maxPoints, Effort&);

}  // namespace VectorTessellation
}  // namespace VYRGames::Scripting::Ui
