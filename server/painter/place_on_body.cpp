#include "server/painter/place_on_body.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "content/make/texels.h"
#include "engine/scene/mesh_uv.h"

using engine::MeshData;
using engine::Vec2;
using engine::Vec3;

namespace game::painter {
namespace {

// The share of the marked points that is ignored at each end, since it may be there by accident.
constexpr float kStray = 0.02f;
constexpr float kLeast = 0.2f, kDeep = 0.45f;

int SideOf(const std::vector<float>& mask) { return int(std::lround(std::sqrt(double(mask.size())))); }

template <class T> T Blend(const std::vector<T>& of, const MeshData& mesh, std::size_t triangle, Vec3 weights) {
    const auto corner = [&](std::size_t i) { return of[mesh.indices[triangle + i]]; };
    return corner(0) * weights.x + corner(1) * weights.y + corner(2) * weights.z;
}

// How far out a point lies on this face.
float DepthOn(Face face, Vec3 point) {
    return face == Face::Sides ? point.x : face == Face::Top ? point.y : face == Face::Front ? point.z : -point.z;
}

// The range of the values, without the few that are ignored at each end
struct Ends {
    float low, high;
    float Middle() const { return (low + high) / 2; }
    float Size() const { return high - low; }
};
Ends EndsOf(std::vector<float>& values) {
    const auto at = [&](float share) {
        const auto place = values.begin() + std::ptrdiff_t(share * float(values.size() - 1));
        std::ranges::nth_element(values, place);
        return *place;
    };
    const float low = at(kStray);
    return {low, at(1 - kStray)};
}

}  // namespace

Region RegionOf(const std::vector<float>& mask, const MeshData& shell) {
    const int side = SideOf(mask);
    struct Marked {
        std::vector<float> first, second;  // the two coordinates from PlaceOn
    };
    std::array<Marked, 4> faces;
    make::ForTexels(shell, side, [&](int x, int y, std::size_t t, Vec3 weights) {
        if (mask[std::size_t(y) * std::size_t(side) + std::size_t(x)] == 0) return;
        const Face face = FaceOf(Blend(shell.normals, shell, t, weights));
        const Vec2 place = PlaceOn(face, Blend(shell.points, shell, t, weights));
        faces[std::size_t(face)].first.push_back(place.x);
        faces[std::size_t(face)].second.push_back(place.y);
    });
    const auto most = std::ranges::max_element(faces, {}, [](const Marked& marked) { return marked.first.size(); });
    if (most->first.empty()) return {};
    const Face face = Face(most - faces.begin());
    const Ends first = EndsOf(most->first), second = EndsOf(most->second);
    Vec2 room{std::max(first.Size(), kLeast), std::max(second.Size(), kLeast)};
    if (face == Face::Top) std::swap(room.x, room.y);
    return {face, {first.Middle(), second.Middle()}, room};
}

Region RegionOf(std::span<const Stroke> strokes, const engine::Image& panels, const MeshData& shell) {
    constexpr int kSide = 1024;
    std::vector<Stroke> lines(strokes.begin(), strokes.end());
    float radius = 0;
    for (Stroke& line : lines) {
        if (line.type == "erase" || line.radius <= 0) continue;
        radius = std::max(radius, line.radius);
        line.radius = 0.8f / kSide;
    }
    Region region = RegionOf(MarkedBy(lines, kSide, kSide, &panels), shell);
    const float wide = 2 * radius / engine::UvAMetre(shell);
    region.room += Vec2{wide, wide};
    return region;
}

void MarkAll(const Region& region, Vec2 size, const MeshData& shell, std::vector<float>& mask) {
    const int side = SideOf(mask);
    struct Texel {
        std::size_t at;
        float depth;
    };
    std::vector<Texel> within;
    // The depths of the marked points on the truck's left and right. Only the sides have two halves.
    std::vector<float> left, right;
    make::ForTexels(shell, side, [&](int x, int y, std::size_t t, Vec3 weights) {
        const Vec3 point = Blend(shell.points, shell, t, weights);
        if (!Shows(region.face, Blend(shell.normals, shell, t, weights))) return;
        const Vec2 off = ReadingOn(region.face, point, region.middle);
        if (std::fabs(off.x) > size.x / 2 || std::fabs(off.y) > size.y / 2) return;
        const Texel texel{std::size_t(y) * std::size_t(side) + std::size_t(x), DepthOn(region.face, point)};
        within.push_back(texel);
        if (mask[texel.at] > 0) (texel.depth < 0 && region.face == Face::Sides ? left : right).push_back(texel.depth);
    });
    for (std::vector<float>* half : {&left, &right}) {
        if (float(half->size()) < kStray * float(left.size() + right.size()) || half->empty()) continue;
        const float depth = EndsOf(*half).Middle();
        for (const Texel& texel : within)
            if (std::fabs(texel.depth - depth) < kDeep) mask[texel.at] = 1;
    }
}

}  // namespace game::painter
