#include "content/make/parts/builder.h"

#include <algorithm>
#include <utility>

#include "content/make/noise.h"

namespace game::make {
namespace {

constexpr float kTurn = 6.2831853f;

int SidesFor(float radius) { return std::clamp(int(7 + radius * 60), 8, 40); }

// Two directions at right angles to this one and to each other.
std::pair<Vec3, Vec3> Across(Vec3 along) {
    const Vec3 u = Normalise(Cross(along, std::fabs(along.y) < 0.9f ? Vec3::Up() : Vec3::Right()));
    return {u, Cross(along, u)};
}

}  // namespace

uint32_t Builder::Corner(Vec3 point, Vec3 normal, Vec2 uv) {
    constexpr float kDarkest = 0.68f, kClear = 4;  // kClear: metres above `foot` at which nothing is darker any more
    const Vec3 at = place.Point(point);
    const float light = engine::Lerp(kDarkest, 1, engine::Clamp01((at.y - foot) / kClear));
    mesh_.points.push_back(at);
    mesh_.normals.push_back(Normalise(place.Vector(normal)));
    mesh_.colours.push_back(engine::Colour32((colour * light).WithAlpha(colour.a)));
    mesh_.uv.push_back(uv);
    zones_.push_back(zone);
    textured_ = textured_ || uv != Vec2{};
    return uint32_t(mesh_.points.size() - 1);
}

void Builder::Triangle(uint32_t a, uint32_t b, uint32_t c) {
    const Vec3 x = place.Vector({1, 0, 0}), y = place.Vector({0, 1, 0}), z = place.Vector({0, 0, 1});
    if (Dot(Cross(x, y), z) < 0) std::swap(b, c);  // a mirrored place turns triangles round, so this turns them back
    mesh_.indices.insert(mesh_.indices.end(), {a, b, c});
}

void Builder::Face(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    const Vec3 normal = Normalise(Cross(b - a, c - a));
    const uint32_t first = Corner(a, normal);
    for (const Vec3 p : {b, c, d}) Corner(p, normal);
    Quad(first, first + 1, first + 2, first + 3);
}

// Every side keeps its own corners. What joins them across an edge or a corner looks round, as their normals differ.
void Builder::Box(Vec3 centre, Vec3 half, float bevel) {
    bevel = std::min({bevel, half.x * 0.5f, half.y * 0.5f, half.z * 0.5f});
    uint32_t at[3][8];  // index of each corner: first by the axis of the side, then by the corner of the box
    for (int axis = 0; axis < 3; axis++)
        for (int corner = 0; corner < 8; corner++) {
            Vec3 p, normal;
            for (int i = 0; i < 3; i++) {
                const float sign = corner >> i & 1 ? 1.f : -1.f;
                (&p.x)[i] = sign * ((&half.x)[i] - (i == axis ? 0 : bevel));
                if (i == axis) (&normal.x)[i] = sign;
            }
            at[axis][corner] = Corner(centre + p, normal);
        }
    for (int axis = 0; axis < 3; axis++) {
        const int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3, w = 1 << axis;
        Quad(at[axis][w], at[axis][w | u], at[axis][w | u | v], at[axis][w | v]);
        Quad(at[axis][0], at[axis][v], at[axis][u | v], at[axis][u]);
        if (bevel <= 0) continue;
        // The four edges along this axis connect the sides of the other two.
        const int a = (axis + 1) % 3, b = (axis + 2) % 3;
        for (int k = 0; k < 4; k++) {
            const int low = (k & 1 ? u : 0) | (k & 2 ? v : 0), high = low | w;
            if (k == 1 || k == 2) Quad(at[a][low], at[a][high], at[b][high], at[b][low]);
            else Quad(at[b][low], at[b][high], at[a][high], at[a][low]);
        }
    }
    if (bevel <= 0) return;
    for (int corner = 0; corner < 8; corner++) {
        const bool odd = (corner & 1) ^ (corner >> 1 & 1) ^ (corner >> 2 & 1);
        Triangle(at[0][corner], at[odd ? 1 : 2][corner], at[odd ? 2 : 1][corner]);
    }
}

void Builder::Ball(Vec3 centre, Vec3 radii, int sides) {
    const int rings = sides / 2;
    const uint32_t first = uint32_t(mesh_.points.size());
    for (int j = 0; j <= rings; j++)
        for (int i = 0; i <= sides; i++) {
            const float a = kTurn * float(i) / float(sides), b = kTurn / 2 * float(j) / float(rings);
            const Vec3 n{std::sin(b) * std::cos(a), std::cos(b), std::sin(b) * std::sin(a)};
            Corner(centre + Vec3{n.x * radii.x, n.y * radii.y, n.z * radii.z},
                   {n.x / radii.x, n.y / radii.y, n.z / radii.z});
        }
    for (int j = 0; j < rings; j++)
        for (int i = 0; i < sides; i++) {
            const uint32_t a = first + j * (sides + 1) + i, below = a + sides + 1;
            if (j > 0) Triangle(a, a + 1, below + 1);
            if (j + 1 < rings) Triangle(a, below + 1, below);
        }
}

void Builder::Tube(std::span<const Vec3> path, float radius, int sides, float taper, bool open) {
    if (path.size() < 2) return;
    float length = 0, done = 0;
    for (std::size_t k = 1; k < path.size(); k++) length += Distance(path[k], path[k - 1]);
    if (sides == 0) sides = SidesFor(radius);
    auto [u, v] = Across(Normalise(path[1] - path[0]));
    const uint32_t first = uint32_t(mesh_.points.size());
    for (std::size_t k = 0; k < path.size(); k++) {
        const Vec3 before = Normalise(path[std::max<std::size_t>(k, 1)] - path[std::max<std::size_t>(k, 1) - 1]);
        const Vec3 after = k + 1 < path.size() ? Normalise(path[k + 1] - path[k]) : before;
        const Vec3 along = Normalise(before + after);
        // Carried on from the last ring without a twist; wider in bends, so that the tube stays round.
        u = Normalise(u - along * Dot(u, along));
        v = Cross(along, u);
        const float wider = 1 / std::max(0.5f, Dot(along, after));
        const Vec3 bend = Normalise(after - before);
        if (k > 0) done += Distance(path[k], path[k - 1]);
        const float thick = radius * std::max(0.02f, 1 + (taper - 1) * done / length), lean = (1 - taper) * radius / length;
        for (int i = 0; i <= sides; i++) {
            const float a = kTurn * float(i) / float(sides);
            const Vec3 n = u * std::cos(a) + v * std::sin(a);
            Corner(path[k] + (n + bend * (Dot(n, bend) * (wider - 1))) * thick, n + along * lean);
        }
    }
    for (std::size_t k = 0; k + 1 < path.size(); k++)
        for (int i = 0; i < sides; i++) {
            const uint32_t a = first + uint32_t(k) * (sides + 1) + i, next = a + sides + 1;
            Quad(a, a + 1, next + 1, next);
        }
    for (const bool end : {false, true}) {
        const std::size_t k = end ? path.size() - 1 : 0;
        const Vec3 out = Normalise(path[k] - path[end ? k - 1 : 1]);
        const uint32_t middle = Corner(path[k], out), ring = uint32_t(mesh_.points.size());
        for (int i = 0; i <= sides; i++) {
            const Vec3 p = mesh_.points[first + k * (sides + 1) + i];
            Corner(path[k], out);
            mesh_.points.back() = p;  // the point is in its final place already
        }
        if (end && open) {
            Mouth(path[k], out, ring, sides);
            continue;
        }
        for (int i = 0; i < sides; i++)
            if (end) Triangle(middle, ring + i, ring + i + 1);
            else Triangle(middle, ring + i + 1, ring + i);
    }
}

// The rim of an open tube, and a dark funnel within.
void Builder::Mouth(Vec3 middle, Vec3 out, uint32_t ring, int sides) {
    constexpr float kWithin = 0.8f, kDepth = 0.1f;  // of its radius; metres
    const auto inner = [&] {
        const uint32_t first = uint32_t(mesh_.points.size());
        for (int i = 0; i <= sides; i++) {
            const Vec3 p = mesh_.points[ring + i];
            Corner(middle, out);
            mesh_.points.back() = p + (mesh_.points.back() - p) * (1 - kWithin);
        }
        return first;
    };
    const uint32_t rim = inner();
    for (int i = 0; i < sides; i++) Quad(rim + i, ring + i, ring + i + 1, rim + i + 1);

    const Colour outside = std::exchange(colour, {0.03f, 0.03f, 0.03f, 0.1f});
    const int painted = std::exchange(zone, 0);
    const uint32_t dark = inner(), end = Corner(middle - out * kDepth, out);
    for (int i = 0; i < sides; i++) Triangle(end, dark + i, dark + i + 1);
    colour = outside, zone = painted;
}

void Builder::Turn(std::span<const Vec2> profile, int sides) {
    float widest = 0;
    for (const Vec2 p : profile) widest = std::max(widest, p.y);
    if (sides == 0) sides = SidesFor(widest);
    const auto slope = [&](std::size_t i) {  // outwards from the piece that begins at i
        const Vec2 d = Normalise(profile[i + 1] - profile[i]);
        return Vec2{-d.y, d.x};
    };
    for (std::size_t i = 0; i + 1 < profile.size(); i++) {
        const Vec2 own = slope(i);
        const auto shared = [&](std::size_t other) {
            const Vec2 n = slope(other);
            return Dot(n, own) > 0.82f ? Normalise(own + n) : own;
        };
        const Vec2 normals[2] = {i > 0 ? shared(i - 1) : own, i + 2 < profile.size() ? shared(i + 1) : own};
        const uint32_t first = uint32_t(mesh_.points.size());
        for (int end = 0; end < 2; end++)
            for (int k = 0; k <= sides; k++) {
                const float a = kTurn * float(k) / float(sides), c = std::cos(a), s = std::sin(a);
                const Vec2 p = profile[i + end], n = normals[end];
                Corner({c * p.y, s * p.y, p.x}, {c * n.y, s * n.y, n.x});
            }
        for (int k = 0; k < sides; k++) {
            const uint32_t a = first + k, b = a + sides + 1;
            if (profile[i].y > 0) Triangle(a, a + 1, b + (profile[i + 1].y > 0));
            if (profile[i + 1].y > 0) Triangle(a, b + 1, b);
        }
    }
}

void Builder::Coil(float length, float radius, float wire, float turns) {
    std::vector<Vec3> path;
    const int steps = int(turns * 12);
    for (int i = 0; i <= steps; i++) {
        const float t = float(i) / float(steps), a = kTurn * turns * t;
        path.push_back({radius * std::cos(a), radius * std::sin(a), length * t});
    }
    Tube(path, wire, 5);
}

void Builder::Plate(const Outline& outline, float thickness) {
    float area = 0;
    for (std::size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++)
        area += outline[j].x * outline[i].y - outline[i].x * outline[j].y;
    Outline line = outline;
    if (area > 0) std::ranges::reverse(line);  // clockwise, as seen against z

    const float h = thickness / 2;
    const int n = int(line.size());
    for (int i = 0; i < n; i++) {
        const Vec2 a = line[i], b = line[(i + 1) % n];
        Face({a.x, a.y, -h}, {a.x, a.y, h}, {b.x, b.y, h}, {b.x, b.y, -h});
    }
    const uint32_t front = uint32_t(mesh_.points.size());
    for (const float z : {-h, h})
        for (const Vec2 p : line) Corner({p.x, p.y, z}, {0, 0, z < 0 ? -1.f : 1.f});
    // Triangulates the polygon by cutting off one corner after another.
    std::vector<int> rest(n);
    for (int i = 0; i < n; i++) rest[i] = i;
    const auto side = [](Vec2 a, Vec2 b, Vec2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); };
    for (std::size_t tries = 0; rest.size() > 2 && tries < 4 * line.size(); tries++) {
        const std::size_t m = rest.size(), i = tries % m;
        const int a = rest[(i + m - 1) % m], b = rest[i], c = rest[(i + 1) % m];
        bool ear = side(line[a], line[b], line[c]) <= 0;
        for (const int k : rest)
            if (k != a && k != b && k != c && side(line[a], line[b], line[k]) <= 0 && side(line[b], line[c], line[k]) <= 0 &&
                side(line[c], line[a], line[k]) <= 0)
                ear = false;
        if (!ear) continue;
        Triangle(front + a, front + b, front + c);
        Triangle(front + n + a, front + n + c, front + n + b);
        rest.erase(rest.begin() + int(i));
    }
}

void Builder::BeginPart(std::string material) {
    materials_.push_back(std::move(material));
    begins_.push_back(int(mesh_.indices.size()));
}

Builder::Made Builder::Finish() && {
    Made made{std::move(mesh_), {}};
    if (!textured_) made.mesh.uv.clear();
    // Joins pieces of the same material that were begun separately.
    std::vector<uint32_t> ordered;
    begins_.push_back(int(made.mesh.indices.size()));
    for (std::size_t i = 0; i < materials_.size(); i++) {
        if (std::ranges::find(made.materials, materials_[i]) != made.materials.end()) continue;
        const int first = int(ordered.size());
        for (std::size_t k = i; k < materials_.size(); k++)
            if (materials_[k] == materials_[i])
                ordered.insert(ordered.end(), made.mesh.indices.begin() + begins_[k],
                               made.mesh.indices.begin() + begins_[k + 1]);
        if (int(ordered.size()) == first) continue;
        made.mesh.parts.push_back({first, int(ordered.size()) - first});
        made.materials.push_back(materials_[i]);
    }
    made.mesh.indices = std::move(ordered);
    if (made.mesh.parts.size() == 1) made.mesh.parts.clear();
    made.mesh.box = engine::Bounds::Around(made.mesh.points);
    return made;
}

Builder::Made Builder::FinishWithZones() && {
    if (std::ranges::any_of(zones_, std::identity()))
        for (const int each : zones_) mesh_.uv2.push_back({0, float(each)});
    return std::move(*this).Finish();
}

std::vector<Vec3> Bent(std::span<const Vec3> path, float radius) {
    std::vector<Vec3> out;
    for (std::size_t i = 0; i < path.size(); i++) {
        if (i == 0 || i + 1 == path.size() || radius <= 0) {
            out.push_back(path[i]);
            continue;
        }
        const Vec3 back = path[i - 1] - path[i], on = path[i + 1] - path[i];
        const float reach = std::min({radius, Length(back) * 0.45f, Length(on) * 0.45f});
        const Vec3 a = path[i] + Normalise(back) * reach, b = path[i] + Normalise(on) * reach;
        for (int k = 0; k <= 4; k++) {
            const float t = float(k) / 4;
            out.push_back(a * ((1 - t) * (1 - t)) + path[i] * (2 * t * (1 - t)) + b * (t * t));
        }
    }
    return out;
}

}  // namespace game::make
