#pragma once

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

// Doubles, compared exactly. y grows downwards.
namespace VYRGames::Scripting::Ui {

constexpr double kRadiansPerDegree = std::numbers::pi / 180;

struct Vec2 {
    double X = 0, Y = 0;

    auto operator<=>(const Vec2&) const = default;
    Vec2 operator+(Vec2 other) const { return {X + other.X, Y + other.Y}; }
    Vec2 operator-(Vec2 other) const { return {X - other.X, Y - other.Y}; }
    Vec2 operator*(double factor) const { return {X * factor, Y * factor}; }
    Vec2 operator/(double divisor) const { return {X / divisor, Y / divisor}; }

    double Dot(Vec2 other) const { return X * other.X + Y * other.Y; }
    double Cross(Vec2 other) const { return X * other.Y - Y * other.X; }
    double Length() const { return std::sqrt(Dot(*this)); }
    Vec2 Normal() const { return {-Y, X}; }
};

struct Affine {
    double A = 1, B = 0, C = 0, D = 1, E = 0, F = 0;

    static const Affine Identity;
    bool operator==(const Affine&) const = default;

    double X(double x, double y) const { return A * x + C * y + E; }
    double Y(double x, double y) const { return B * x + D * y + F; }
    Vec2 Point(Vec2 point) const { return {X(point.X, point.Y), Y(point.X, point.Y)}; }
    double Determinant() const { return A * D - B * C; }
    Affine Times(const Affine& first) const {
        return {A * first.A + C * first.B, B * first.A + D * first.B, A * first.C + C * first.D,
                B * first.C + D * first.D, X(first.E, first.F),       Y(first.E, first.F)};
    }
    Affine Inverse() const {  // not finite if the determinant is 0
        const double r = Determinant();
        return {D / r, -B / r, -C / r, A / r, (C * F - D * E) / r, (B * E - A * F) / r};
    }
};
inline constexpr Affine Affine::Identity{};

enum class PathVerb { Move, Line, Cubic, Close };

struct PathCommand {
    PathVerb Verb = PathVerb::Close;
    double X1 = 0, Y1 = 0, X2 = 0, Y2 = 0, X = 0, Y = 0;

    static PathCommand MoveTo(Vec2 to) { return {PathVerb::Move, 0, 0, 0, 0, to.X, to.Y}; }
    static PathCommand LineTo(Vec2 to) { return {PathVerb::Line, 0, 0, 0, 0, to.X, to.Y}; }
    static PathCommand CubicTo(Vec2 first, Vec2 second, Vec2 to) {
        return {PathVerb::Cubic, first.X, first.Y, second.X, second.Y, to.X, to.Y};
    }
    static PathCommand Close() { return {}; }
    bool operator==(const PathCommand&) const = default;

    Vec2 End() const { return {X, Y}; }
    PathCommand Transformed(const Affine&) const;
};
using Outline = std::vector<PathCommand>;

Outline Transformed(std::span<const PathCommand>, const Affine&);
bool IsWithin(std::span<const PathCommand>, double magnitude);  // all coordinates; false for one that is no number

// The box round the points of an outline, control points too.
struct OutlineBox {
    Vec2 Low{HUGE_VAL, HUGE_VAL}, High{-HUGE_VAL, -HUGE_VAL};

    explicit OutlineBox(std::span<const PathCommand>);
    bool Overlaps(const OutlineBox& other) const {  // to touch is not enough
        return Low.X < other.High.X && other.Low.X < High.X && Low.Y < other.High.Y && other.Low.Y < High.Y;
    }
};

struct Polyline {
    std::vector<Vec2> Points{};
    bool Closed = false;  // the first point is not repeated
};

// What a drawing may still cost, in vertices. A few hundred bytes of path can ask for millions, so whatever makes meshes
// counts, and gives a coarser or smaller one once this is used up.
struct Effort {
    double Left = 300'000;

    bool Spend(double vertices) { return (Left -= vertices) > 0; }
    bool SpendTests(std::size_t count) { return Spend(double(count) / 64); }  // of a point against an edge
    bool Remains() const { return Left > 0; }
};

}  // namespace VYRGames::Scripting::Ui
