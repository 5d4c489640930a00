#include "content/make/body/shape.h"

#include <algorithm>

#include "content/make/noise.h"

namespace game::make {
namespace {

using engine::kInfinity;

// Combines two shapes where both are solid, and rounds the edge between them.
float RoundedAnd(float a, float b, float radius) {
    const Vec2 over{std::max(radius + a, 0.f), std::max(radius + b, 0.f)};
    return std::min(-radius, std::max(a, b)) + Length(over);
}

// The union of two solids, given by the distances to them. Where both are near, they blend.
float SoftOr(float a, float b, float reach) {
    if (reach <= 0) return std::min(a, b);
    const float h = std::max(reach - std::fabs(a - b), 0.f) / reach;
    return std::min(a, b) - h * h * reach * 0.25f;
}

Outline ReadPoints(const Node& line) {
    Outline points;
    for (std::size_t i = 0; i < line.plain.size(); i++) points.push_back(line.At<Vec2>(i));
    if (points.size() < 2) line.Fail("An outline needs at least two points");
    return points;
}

// From one half to a closed outline. Points are given as "along, half width".
Outline Mirrored(Outline half, bool upright) {
    for (std::size_t i = half.size(); i-- > 0;) half.push_back({half[i].x, -half[i].y});
    if (upright)
        for (Vec2& p : half) p = {p.y, p.x};
    return half;
}

Solid ReadBlock(const Node& line) {
    Solid block;
    block.round = line.Get("round", 0.06f);
    for (const Node& outline : line.children) {
        if (outline.word == "side") block.side = ReadPoints(outline);
        else if (outline.word == "top") block.top = Mirrored(ReadPoints(outline), false);
        else if (outline.word == "front") block.front = Mirrored(ReadPoints(outline), true);
        else outline.Fail("A block has only a side, a top and a front");
    }
    if (line.children.empty()) line.Fail("A block needs an outline");
    return block;
}

Solid::Use ReadUse(const Node& line) {
    const std::string use = line.plain.empty() ? "" : line.plain.back();
    if (use == "cut") return Solid::Use::Cut;
    if (use == "hollow") return Solid::Use::Hollow;
    if (use == "window") return Solid::Use::Window;
    return Solid::Use::Add;
}

}  // namespace

float DistanceTo(const Outline& line, Vec2 p) {
    float nearest = kInfinity;
    bool inside = false;
    for (std::size_t i = 0, j = line.size() - 1; i < line.size(); j = i++) {
        const Vec2 a = line[i], edge = line[j] - a, to = p - a;
        const Vec2 off = to - edge * Clamp01(Dot(to, edge) / (Dot(edge, edge) + 1e-12f));
        nearest = std::min(nearest, Dot(off, off));
        if ((a.y > p.y) != (line[j].y > p.y) && p.x < a.x + edge.x * (p.y - a.y) / edge.y) inside = !inside;
    }
    return inside ? -std::sqrt(nearest) : std::sqrt(nearest);
}

float Solid::Distance(Vec3 p) const {
    p.x = std::fabs(p.x);
    switch (kind) {
        case Kind::Block: {
            float d = -kInfinity;
            const auto with = [&](const Outline& outline, Vec2 at) {
                if (outline.empty()) return;
                const float e = DistanceTo(outline, at);
                d = d == -kInfinity ? e : RoundedAnd(d, e, round);
            };
            with(side, {p.z, p.y});
            with(top, {p.z, p.x});
            with(front, {p.x, p.y});
            return d;
        }
        case Kind::Ball: {
            const Vec3 q = p - from;
            const float stretched = Length(Vec3{q.x / to.x, q.y / to.y, q.z / to.z});
            return (stretched - 1) * std::min({to.x, to.y, to.z});
        }
        case Kind::Box: {
            const Vec3 q = p - from,
                       over{std::fabs(q.x) - to.x + round, std::fabs(q.y) - to.y + round, std::fabs(q.z) - to.z + round};
            const Vec3 outside{std::max(over.x, 0.f), std::max(over.y, 0.f), std::max(over.z, 0.f)};
            return Length(outside) + std::min(0.f, std::max({over.x, over.y, over.z})) - round;
        }
        case Kind::Horn: {
            const Vec3 axis = to - from;
            const float t = Clamp01(Dot(p - from, axis) / Dot(axis, axis));
            return Length(p - from - axis * t) - (fromRadius + (toRadius - fromRadius) * t);
        }
    }
    return kInfinity;
}

void Shape::Read(const Node& line, std::vector<Solid>& into) {
    Solid solid;
    if (line.word == "block") {
        solid = ReadBlock(line);
    } else if (line.word == "ball" || line.word == "box") {
        solid.kind = line.word == "ball" ? Solid::Kind::Ball : Solid::Kind::Box;
        solid.from = line.At<Vec3>(0);
        solid.to = line.At<Vec3>(1);
        solid.round = line.Get("round", 0.f);
    } else if (line.word == "horn") {
        solid.kind = Solid::Kind::Horn;
        solid.from = line.At<Vec3>(0);
        solid.to = line.At<Vec3>(1);
        solid.fromRadius = line.At<float>(2);
        solid.toRadius = line.At<float>(3);
    } else {
        return;
    }
    solid.blend = line.Get("blend", 0.03f);
    solid.use = ReadUse(line);
    into.push_back(std::move(solid));
}

Shape::Shape(std::vector<Solid> solids) {
    for (Solid& solid : solids) (solid.use == Solid::Use::Add ? added_ : taken_).push_back(std::move(solid));
}

float Shape::Skin(Vec3 p) const {
    float d = kInfinity;
    for (const Solid& solid : added_) d = d == kInfinity ? solid.Distance(p) : SoftOr(d, solid.Distance(p), solid.blend);
    return d;
}

// Windows only make a hole in the surface that they look through, and are no deeper than that takes: a roof that is hollow
// below would be too thin to be traced.
constexpr float kWindowDepth = 0.14f;

bool Shape::IsOpened(const Solid& window, Vec3 p, float skin) const {
    if (skin < -kWindowDepth) return false;
    const Vec3 normal = Normal(p);
    return window.side.empty() ? std::fabs(normal.z) > 0.25f : std::fabs(normal.x) > 0.45f;
}

float Shape::Cuts(Vec3 p, float skin, Solid::Use& nearest) const {
    float d = kInfinity;
    for (const Solid& solid : taken_) {
        const float e = solid.Distance(p);
        if (e >= d || (solid.use == Solid::Use::Window && e < 0 && !IsOpened(solid, p, skin))) continue;
        d = solid.use == Solid::Use::Window ? std::max(e, -skin - kWindowDepth) : e;
        nearest = solid.use;
    }
    return d;
}

float Shape::Windows(Vec3 p) const {
    float d = kInfinity;
    for (const Solid& solid : taken_)
        if (solid.use == Solid::Use::Window) d = std::min(d, solid.Distance(p));
    return d;
}

float Shape::Body(Vec3 p) const {
    Solid::Use use;
    const float skin = Skin(p);
    return std::max(skin, -Cuts(p, skin, use));
}

// A little smaller than the skin and larger than the openings, so that the panes lie behind the frames.
constexpr float kPaneDepth = 0.015f, kPaneRim = 0.03f;

float Shape::Glass(Vec3 p) const { return std::max(Skin(p) + kPaneDepth, Windows(p) - kPaneRim); }
bool Shape::OnPane(Vec3 p) const { return Skin(p) + kPaneDepth > Windows(p) - kPaneRim; }

Solid::Use Shape::MadeBy(Vec3 p) const {
    Solid::Use use = Solid::Use::Add;
    const float skin = Skin(p);
    return -Cuts(p, skin, use) > skin ? use : Solid::Use::Add;
}

Vec3 Shape::Normal(Vec3 p) const {
    constexpr float e = 0.004f;
    // Four directions that point to the corners of a tetrahedron: the fewest from which a slope can be told
    static constexpr Vec3 kCorners[] = {{1, -1, -1}, {-1, -1, 1}, {-1, 1, -1}, {1, 1, 1}};
    Vec3 slope;
    for (const Vec3 corner : kCorners) slope += corner * Skin(p + corner * e);
    return Normalise(slope);
}

float Shape::Openness(Vec3 point, Vec3 normal) const {
    float missing = 0, weight = 1;
    for (int i = 1; i <= 4; i++) {
        const float away = 0.09f * float(i);
        missing += weight * std::max(0.f, away - Skin(point + normal * away)) / away;
        weight *= 0.6f;
    }
    return Clamp01(1 - 0.75f * missing);
}

engine::Bounds Shape::Box() const {
    engine::Bounds box;
    bool first = true;
    const auto include = [&](Vec3 p) {
        if (first) box = {p, {}};
        first = false;
        box.Include(p);
    };
    for (const Solid& solid : added_) {
        float width = 1.6f;
        if (!solid.top.empty() || !solid.front.empty()) {
            width = 0;
            for (const Vec2 p : solid.top) width = std::max(width, p.y);
            for (const Vec2 p : solid.front) width = std::max(width, p.x);
        }
        for (const Vec2 p : solid.side)
            for (const float x : {-width, width}) include({x, p.y, p.x});
        if (solid.kind == Solid::Kind::Horn) {
            for (const float s : {-1.f, 1.f}) {
                include({s * solid.from.x, solid.from.y, solid.from.z});
                include({s * (std::fabs(solid.to.x) + solid.toRadius), solid.to.y, solid.to.z});
                include({s * solid.to.x, solid.to.y + solid.toRadius, solid.to.z - solid.toRadius});
            }
        } else if (solid.kind != Solid::Kind::Block) {
            const Vec3 from{std::fabs(solid.from.x), solid.from.y, solid.from.z};
            for (const Vec3 p : {from + solid.to, from - solid.to}) include(p), include({-p.x, p.y, p.z});
        }
    }
    box.half += Vec3::One() * 0.2f;
    return box;
}

}  // namespace game::make
