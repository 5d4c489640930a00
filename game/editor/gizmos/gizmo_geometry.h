#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/shapes.h"

namespace engine {
class Material;
class Transform;
}  // namespace engine

// What transform gizmos are made of, and how a pointer's ray finds these parts. All positions are in the world.
namespace game {

using engine::Ray;
using engine::Vec3;
using Points = std::vector<Vec3>;

// The three directions of a gizmo: x, y and z are 0, 1 and 2.
struct Axes {
    std::array<Vec3, 3> directions{Vec3::Right(), Vec3::Up(), Vec3::Forward()};

    static Axes World() { return {}; }
    static Axes Local(const engine::Transform&);

    Vec3 operator[](int axis) const { return directions[std::size_t(axis % 3)]; }  // 3 and 4 are x and y again
};

// A bar of 6 quads, and a pyramid of 6 triangles whose tip is twice its size beyond the end. d1 and d2 lie across them.
void AddQuads(Vec3 start, Vec3 end, Vec3 d1, Vec3 d2, float halfWidth, Points&);
void AddTriangles(Vec3 end, Vec3 direction, Vec3 d1, Vec3 d2, float size, Points&);
void AddQuad(Vec3 centre, Vec3 d1, Vec3 d2, float halfWidth, Points&);

// The distance from the ray to the nearest line between two following points, or to the middle of the nearest quad, in that
// quad's plane.
float DistanceToLine(std::span<const Vec3>, const Ray&);
float DistanceToPlanes(std::span<const Vec3>, const Ray&);

// Draws lines in front of everything. Only for use while a camera draws.
const engine::Material& LineMaterial();
void DrawQuads(std::span<const Vec3>, engine::Colour);
void DrawTriangles(std::span<const Vec3>, engine::Colour);

float StepTo(float value, float increment);  // the nearest multiple; halves go to the even one

// Lines have no ends here, and their directions any length.
namespace Geometry {

struct IntersectPoints {
    Vec3 first, second;
};

std::optional<Vec3> LinePlaneIntersect(const Ray& line, Vec3 planePoint,
                                       Vec3 planeNormal);  // none: the line is parallel to the plane, or begins on it
IntersectPoints ClosestPointsOnTwoLines(const Ray&, const Ray&);
IntersectPoints ClosestPointsOnSegmentToLine(Vec3 segment0, Vec3 segment1, const Ray& line);
Vec3 ClampToSegment(Vec3 pointOnItsLine, Vec3 a, Vec3 b);

inline Vec3 DirectionInPlane(Vec3 direction, Vec3 unitNormal) {
    return Normalise(direction - unitNormal * Dot(direction, unitNormal));
}

}  // namespace Geometry
}  // namespace game
