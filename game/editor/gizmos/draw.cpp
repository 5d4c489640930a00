#include "game/editor/gizmos/draw.h"

#include <numbers>

#include "engine/assets/assets.h"
#include "engine/render/immediate.h"
#include "engine/render/material.h"

using namespace engine;

namespace game {
namespace {

constexpr float kFullTurn = 2 * std::numbers::pi_v<float>;
constexpr float kCircleStep = 0.01f;  // radians

const Material& DrawMaterial() {
    static Ref<Material> material;
    if (!material) material = &Material::Create(*Assets::Load<Shader>("LevelEditor/Draw"));
    return *material;
}

struct Batch3D : Immediate {
    explicit Batch3D(Shape shape) : Immediate(shape, DrawMaterial(), Draw::color.a < 1 ? 1 : 0) { Paint(Draw::color); }
    void Line(Vec3 from, Vec3 to) { Point(from), Point(to); }
};

Vec3 SquareTo(Vec3 unit, Vec3 other) { return Normalise(other - unit * Dot(other, unit)); }

class Circle {
public:
    Circle(Vec3 centre, float radius, Vec3 normal) : centre_(centre) {
        const Vec3 n = Normalise(normal);
        first_ = SquareTo(n, n.x != 0 || n.z != 0 ? Vec3::Up() : Vec3::Forward()) * radius;
        second_ = Cross(n, first_);
    }

    Vec3 At(float radians) const { return centre_ + first_ * std::cos(radians) + second_ * std::sin(radians); }

    void Trace(float step, auto add) const {
        add(At(0));
        for (float angle = step; angle < kFullTurn; angle += step) {
            const Vec3 point = At(angle);
            add(point), add(point);
        }
    }

private:
    Vec3 centre_, first_, second_;
};

}  // namespace

void Draw::Line(Vec2 p1, Vec2 p2) {
    Immediate lines(Immediate::Lines, DrawMaterial(), 0, Immediate::Unit);
    lines.Paint(color);
    lines.Point({p1.x, p1.y, 0});
    lines.Point({p2.x, p2.y, 0});
}

void Draw::Line3D(Vec3 p1, Vec3 p2) { Batch3D(Immediate::Lines).Line(p1, p2); }

void Draw::Circle3D(Vec3 center, float radius, Vec3 normal) {
    Batch3D lines(Immediate::Lines);
    Circle(center, radius, normal).Trace(kCircleStep, [&](Vec3 point) { lines.Point(point); });
}

void Draw::CalculateCircle3D(Vec3 center, float radius, Vec3 normal, std::vector<Vec3>& points, float delta) {
    points.clear();
    if (delta > 0) Circle(center, radius, normal).Trace(delta, [&](Vec3 point) { points.push_back(point); });
}

void Draw::FilledDisc3D(Vec3 center, float radius, Vec3 normal, int segments) {
    Batch3D triangles(Immediate::Triangles);
    const Circle rim(center, radius, normal);
    for (int i = 0; i < segments; i++) {
        triangles.Point(center);
        triangles.Point(rim.At(kFullTurn * float(i) / float(segments)));
        triangles.Point(rim.At(kFullTurn * float(i + 1) / float(segments)));
    }
}

void Draw::Cone3D(Vec3 position, Quat rotation, float length, float angle) {
    const float radius = std::tan(angle / 2 * kRadians) * length;
    const Vec3 axis = Normalise(rotation * Vec3::Forward()), end = position + axis * length;
    for (const Vec3 side : {Vec3::Right(), Vec3::Up(), -Vec3::Right(), -Vec3::Up()})
        Line3D(position, end + rotation * side * radius);
    Circle3D(end, radius, axis);
}

void Draw::Sphere(Vec3 center, float radius, int verticalSegments, int radialSegments) {
    const int meridians = std::max(radialSegments, 2), bands = std::max(verticalSegments, 2);
    for (int i = 0; i < meridians; i++) {
        const float angle = kFullTurn / 2 * float(i) / float(meridians);
        Circle3D(center, radius, {std::sin(angle), 0, std::cos(angle)});
    }
    for (int i = 1; i < bands; i++) {
        const float height = 2 * float(i) * radius / float(bands);
        Circle3D(center + Vec3::Up() * (height - radius), std::sqrt(height * (2 * radius - height)), Vec3::Up());
    }
}

void Draw::Cube(Vec3 center, Vec3 size, Vec3 forward, Vec3 up) {
    const Vec3 f = Normalise(forward), u = SquareTo(f, up);
    const Vec3 halves[] = {u * (size.y / 2), Cross(f, u) * (size.x / 2), f * (size.z / 2)};
    Batch3D lines(Immediate::Lines);
    for (int along = 0; along < 3; along++)
        for (const float a : {-1.f, 1.f})
            for (const float b : {-1.f, 1.f}) {
                const Vec3 middle = center + halves[(along + 1) % 3] * a + halves[(along + 2) % 3] * b;
                lines.Line(middle - halves[along], middle + halves[along]);
            }
}

}  // namespace game
