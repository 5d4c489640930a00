#include "game/driving/failures/chassis/rod_mesh.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <set>

#include "game/driving/failures/truck_failure_utility.h"

using namespace engine;

namespace game::RodMesh {
namespace {

constexpr float kOnPlane = 1e-4f;  // metres

struct Span {  // the extent of a mesh along its longest axis
    Vec3 axis, centre;
    float low, length;

    explicit Span(const MeshData& mesh) {
        const Bounds box = Bounds::Around(mesh.points);
        axis = LongAxis(box.half);
        centre = box.centre;
        low = Dot(box.Min(), axis);
        length = 2 * Dot(box.half, axis);
    }
    float At(float share) const { return low + length * share; }
    bool LowIsNear() const { return std::abs(At(0)) <= std::abs(At(1)); }
};

Colour32 Lerp(Colour32 a, Colour32 b, float t) {
    const auto mix = [t](uint8_t from, uint8_t to) { return uint8_t(RoundToInt(engine::Lerp(from, to, t))); };
    return {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), mix(a.a, b.a)};
}

uint32_t AddLerp(MeshData& mesh, uint32_t a, uint32_t b, float t) {
    const auto add = [&](auto& list) {
        if (!list.empty()) list.push_back(Lerp(list[a], list[b], t));
    };
    add(mesh.points), add(mesh.normals), add(mesh.tangents), add(mesh.colours), add(mesh.uv), add(mesh.uv2);
    if (!mesh.normals.empty()) mesh.normals.back() = Normalise(mesh.normals.back());
    return uint32_t(mesh.points.size() - 1);
}

void Slice(MeshData& mesh, Vec3 axis, float plane) {
    const auto above = [&](uint32_t corner) { return Dot(mesh.points[corner], axis) - plane; };
    const std::vector<uint32_t> whole = std::exchange(mesh.indices, {});
    for (std::size_t i = 0; i + 2 < whole.size(); i += 3) {
        std::array corners{whole[i], whole[i + 1], whole[i + 2]};
        const auto below = std::ranges::count_if(corners, [&](uint32_t corner) { return above(corner) < 0; });
        if (below % 3 == 0) {
            mesh.indices.insert(mesh.indices.end(), corners.begin(), corners.end());
            continue;
        }
        const auto alone = [&](uint32_t corner) { return (above(corner) < 0) == (below == 1); };
        std::ranges::rotate(corners, std::ranges::find_if(corners, alone));
        const auto [p, q, r] = corners;
        const uint32_t u = AddLerp(mesh, p, q, above(p) / (above(p) - above(q)));
        const uint32_t w = AddLerp(mesh, p, r, above(p) / (above(p) - above(r)));
        mesh.indices.insert(mesh.indices.end(), {p, u, w, u, q, r, u, r, w});
    }
}

// Closes the cut with a fan of triangles. These have corners of their own, so that the rim stays sharp.
void CapCutRing(MeshData& half, Vec3 axis, float plane, Vec3 normal) {
    using Edge = std::pair<uint32_t, uint32_t>;
    const auto inPlane = [&](uint32_t corner) { return std::abs(Dot(half.points[corner], axis) - plane) <= kOnPlane; };
    std::set<Edge> rim;
    for (std::size_t i = 0; i < half.indices.size(); i++) {
        const uint32_t from = half.indices[i], to = half.indices[i % 3 == 2 ? i - 2 : i + 1];
        if (inPlane(from) && inPlane(to) && !rim.erase({to, from})) rim.insert({from, to});
    }
    if (rim.empty()) return;

    const auto addCapVert = [&](uint32_t like) {
        const uint32_t added = TruckFailureUtility::CopyCorner(half, like, half);
        if (!half.normals.empty()) half.normals[added] = normal;
        return added;
    };
    Vec3 sum;
    for (const auto& [from, to] : rim) sum += half.points[from];
    const uint32_t centre = addCapVert(rim.begin()->first);
    half.points[centre] = sum / float(rim.size());
    for (const auto& [from, to] : rim) half.indices.insert(half.indices.end(), {addCapVert(to), addCapVert(from), centre});
}

}  // namespace

Vec3 LongAxis(Vec3 size) {
    return size.x >= size.y && size.x >= size.z ? Vec3::Right() : size.y >= size.z ? Vec3::Up() : Vec3::Forward();
}

MeshData SubdivideAlongAxis(const MeshData& source, int cuts) {
    MeshData mesh = TruckFailureUtility::Extract(source, source.indices);
    const Span span(mesh);
    for (int cut = 1; cut <= cuts; cut++) Slice(mesh, span.axis, span.At(float(cut) / float(cuts + 1)));
    return mesh;
}

bool Bend(MeshData& mesh, float side) {
    const Span span(mesh);
    if (span.length < 0.001f) return false;
    const auto next = [](Vec3 axis) { return Vec3{axis.z, axis.x, axis.y}; };
    const Vec3 bow = (next(span.axis) * side - next(next(span.axis)) * 0.5f) * (0.12f * span.length);
    for (Vec3& point : mesh.points)
        point += bow * std::sin(Clamp01((Dot(point, span.axis) - span.low) / span.length) * std::numbers::pi_v<float>);
    return true;
}

Ends EndsOf(const MeshData& mesh) {
    const Span span(mesh);
    const Vec3 toFar = span.axis * (span.length * (span.LowIsNear() ? 0.5f : -0.5f));
    return {span.centre - toFar, span.centre + toFar};
}

std::optional<Halves> Split(const MeshData& mesh) {
    const Span span(mesh);
    const float plane = span.At(0.5f);
    std::vector<uint32_t> low, high;
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const uint32_t a = mesh.indices[i], b = mesh.indices[i + 1], c = mesh.indices[i + 2];
        auto& half = Dot(mesh.points[a] + mesh.points[b] + mesh.points[c], span.axis) / 3 < plane ? low : high;
        half.insert(half.end(), {a, b, c});
    }
    if (low.empty() || high.empty()) return {};

    Halves halves{TruckFailureUtility::Extract(mesh, low), TruckFailureUtility::Extract(mesh, high)};
    CapCutRing(halves.near, span.axis, plane, span.axis);
    CapCutRing(halves.far, span.axis, plane, -span.axis);
    if (!span.LowIsNear()) std::swap(halves.near, halves.far);
    return halves;
}

}  // namespace game::RodMesh
