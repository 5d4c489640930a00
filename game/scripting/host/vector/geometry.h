#pragma once

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

// All coordinates are doubles, and compared exactly. y grows downwards.
namespace game {

constexpr double kRadiansPerDegree = std::numbers::pi / 180;

struct Vec2d {
    double x = 0, y = 0;

    auto operator<=>(const Vec2d&) const = default;
    Vec2d operator+(Vec2d other) const { return {x + other.x, y + other.y}; }
    Vec2d operator-(Vec2d other) const { return {x - other.x, y - other.y}; }
    Vec2d operator*(double factor) const { return {x * factor, y * factor}; }
    Vec2d operator/(double divisor) const { return {x / divisor, y / divisor}; }

    double Dot(Vec2d other) const { return x * other.x + y * other.y; }
    double Cross(Vec2d other) const { return x * other.y - y * other.x; }
    double Length() const { return std::sqrt(Dot(*this)); }
    Vec2d Normal() const { return {-y, x}; }
};

struct Affine {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    static const Affine Identity;
    bool operator==(const Affine&) const = default;

    double X(double x, double y) const { return a * x + c * y + e; }
    double Y(double x, double y) const { return b * x + d * y + f; }
    Vec2d Point(Vec2d point) const { return {X(point.x, point.y), Y(point.x, point.y)}; }
    double Determinant() const { return a * d - b * c; }
    Affine Times(const Affine& first) const {
        return {a * first.a + c * first.b, b * first.a + d * first.b, a * first.c + c * first.d,
                b * first.c + d * first.d, X(first.e, first.f),       Y(first.e, first.f)};
    }
    Affine Inverse() const {  // not finite if the determinant is 0
        const double r = Determinant();
        return {d / r, -b / r, -c / r, a / r, (c * f - d * e) / r, (b * e - a * f) / r};
    }
};
inline constexpr Affine Affine::Identity{};

enum class PathVerb { Move, Line, Cubic, Close };

struct PathCommand {
    PathVerb verb = PathVerb::Close;
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0, x = 0, y = 0;

    static PathCommand MoveTo(Vec2d to) { return {PathVerb::Move, 0, 0, 0, 0, to.x, to.y}; }
    static PathCommand LineTo(Vec2d to) { return {PathVerb::Line, 0, 0, 0, 0, to.x, to.y}; }
    static PathCommand CubicTo(Vec2d first, Vec2d second, Vec2d to) {
        return {PathVerb::Cubic, first.x, first.y, second.x, second.y, to.x, to.y};
    }
    static PathCommand Close() { return {}; }
    bool operator==(const PathCommand&) const = default;

    Vec2d End() const { return {x, y}; }
    PathCommand Transformed(const Affine&) const;
};
using Outline = std::vector<PathCommand>;

Outline Transformed(std::span<const PathCommand>, const Affine&);
// Whether all coordinates are below this magnitude; false if one isn't a number
bool IsWithin(std::span<const PathCommand>, double magnitude);

// The box round the points of an outline, control points too.
struct OutlineBox {
    Vec2d low{HUGE_VAL, HUGE_VAL}, high{-HUGE_VAL, -HUGE_VAL};

    explicit OutlineBox(std::span<const PathCommand>);
    bool Overlaps(const OutlineBox& other) const {  // boxes that only touch don't overlap
        return low.x < other.high.x && other.low.x < high.x && low.y < other.high.y && other.low.y < high.y;
    }
};

struct Polyline {
    std::vector<Vec2d> points{};
    bool closed = false;  // the first point is not repeated
};

// A budget for a drawing, in vertices. A path of a few hundred bytes can ask for millions, so all code that makes meshes
// counts here. When the budget is used up, the mesh becomes coarser or smaller.
struct Effort {
    double left = 300'000;

    bool Spend(double vertices) { return (left -= vertices) > 0; }
    bool SpendTests(std::size_t count) { return Spend(double(count) / 64); }  // charges for tests of a point against an edge
    bool Remains() const { return left > 0; }
};

}  // namespace game
