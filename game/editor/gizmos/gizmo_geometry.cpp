#include "game/editor/gizmos/gizmo_geometry.h"

#include "engine/assets/assets.h"
#include "engine/render/immediate.h"
#include "engine/render/material.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {
namespace {

std::array<Vec3, 4> SquareAbout(Vec3 centre, Vec3 d1, Vec3 d2, float halfWidth) {
    const Vec3 across = (d1 - d2) * halfWidth, along = (d1 + d2) * halfWidth;
    return {centre + across, centre + along, centre - across, centre - along};
}

void DrawShapes(Immediate::Shape shape, std::span<const Vec3> points, Colour colour) {
    if (points.empty()) return;
    Immediate shapes(shape, LineMaterial());
    shapes.Paint(colour);
    for (const Vec3 point : points) shapes.Point(point);
}

}  // namespace

Axes Axes::Local(const Transform& target) { return {{target.Right(), target.Up(), target.Forward()}}; }

void AddQuad(Vec3 centre, Vec3 d1, Vec3 d2, float halfWidth, Points& points) {
    for (const Vec3 corner : SquareAbout(centre, d1, d2, halfWidth)) points.push_back(corner);
}

void AddQuads(Vec3 start, Vec3 end, Vec3 d1, Vec3 d2, float halfWidth, Points& points) {
    AddQuad(start, d1, d2, halfWidth, points);
    AddQuad(end, d1, d2, halfWidth, points);
    const auto near = SquareAbout(start, d1, d2, halfWidth), far = SquareAbout(end, d1, d2, halfWidth);
    for (std::size_t i = 0; i < 4; i++) points.insert(points.end(), {near[i], far[i], far[(i + 1) % 4], near[(i + 1) % 4]});
}

void AddTriangles(Vec3 end, Vec3 direction, Vec3 d1, Vec3 d2, float size, Points& points) {
    const auto base = SquareAbout(end, d1, d2, size / 2);
    points.insert(points.end(), {base[0], base[1], base[2], base[0], base[2], base[3]});
    for (std::size_t i = 0; i < 4; i++)
        points.insert(points.end(), {base[i], base[(i + 1) % 4], end + direction * (2 * size)});
}

float DistanceToLine(std::span<const Vec3> points, const Ray& ray) {
    float least = kInfinity;
    for (std::size_t i = 1; i < points.size(); i++) {
        const auto [onSegment, onRay] = Geometry::ClosestPointsOnSegmentToLine(points[i - 1], points[i], ray);
        least = std::min(least, Distance(onSegment, onRay));
    }
    return least;
}

float DistanceToPlanes(std::span<const Vec3> points, const Ray& ray) {
    float least = kInfinity;
    for (std::size_t i = 0; i + 3 < points.size(); i += 4) {
        const Vec3* quad = &points[i];
        const auto hit = Geometry::LinePlaneIntersect(ray, quad[0], Cross(quad[1] - quad[0], quad[2] - quad[0]));
        if (hit && Dot(*hit - ray.origin, ray.direction) > 0)
            least = std::min(least, Distance(*hit, (quad[0] + quad[1] + quad[2] + quad[3]) / 4));
    }
    return least;
}

const Material& LineMaterial() {
    static Ref<Material> _lineMaterial;
    if (!_lineMaterial) _lineMaterial = &Material::Create(*Assets::Load<Shader>("Custom/Lines"));
    return *_lineMaterial;
}

void DrawQuads(std::span<const Vec3> points, Colour colour) { DrawShapes(Immediate::Quads, points, colour); }
void DrawTriangles(std::span<const Vec3> points, Colour colour) { DrawShapes(Immediate::Triangles, points, colour); }

float StepTo(float value, float increment) { return increment > 0 ? increment * std::nearbyint(value / increment) : value; }

namespace Geometry {

std::optional<Vec3> LinePlaneIntersect(const Ray& line, Vec3 planePoint, Vec3 planeNormal) {
    const float approach = Dot(line.direction, planeNormal), height = Dot(planePoint - line.origin, planeNormal);
    if (approach == 0 || height == 0) return {};
    return line.At(height / approach);
}

IntersectPoints ClosestPointsOnTwoLines(const Ray& one, const Ray& other) {
    const Vec3 apart = one.origin - other.origin;
    const float a = Dot(one.direction, one.direction), b = Dot(one.direction, other.direction),
                c = Dot(one.direction, apart);
    const float e = Dot(other.direction, other.direction), f = Dot(other.direction, apart);
    const float skew = a * e - b * b;
    if (skew == 0) return {one.origin, e > 0 ? other.At(f / e) : other.origin};
    return {one.At((b * f - c * e) / skew), other.At((a * f - c * b) / skew)};
}

IntersectPoints ClosestPointsOnSegmentToLine(Vec3 segment0, Vec3 segment1, const Ray& line) {
    const IntersectPoints closest = ClosestPointsOnTwoLines({segment0, segment1 - segment0}, line);
    return {ClampToSegment(closest.first, segment0, segment1), closest.second};
}

Vec3 ClampToSegment(Vec3 point, Vec3 a, Vec3 b) {
    return Dot(point - a, b - a) <= 0 ? a : Dot(point - b, b - a) > 0 ? b : point;
}

}  // namespace Geometry
}  // namespace game
