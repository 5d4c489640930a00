#include "game/driving/damage/dent_shading.h"

#include <algorithm>
#include <numeric>
#include <tuple>

using namespace engine;

namespace game {

static constexpr float kOneSurface = 0.7f;  // the cosine between normals up to which corners are lit as one

void DentShading::Prepare(const MeshData& rest) {
    triangles_ = rest.indices;
    original_ = rest.normals;
    group_.assign(rest.points.size(), 0);
    if (original_.size() != rest.points.size()) return original_.clear();

    // Sorts the corners so that those at the same place follow each other.
    std::vector<uint32_t> order(rest.points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](uint32_t i) {
        const Vec3 p = rest.points[i];
        return std::tuple(p.x, p.y, p.z, i);
    });
    uint32_t groups = 0;
    for (std::size_t i = 0, start = 0; i < order.size(); i++) {
        if (rest.points[order[i]] != rest.points[order[start]]) start = i;
        const auto twin = std::find_if(order.begin() + start, order.begin() + i, [&](uint32_t other) {
            return Dot(original_[other], original_[order[i]]) > kOneSurface;
        });
        group_[order[i]] = twin != order.begin() + i ? group_[*twin] : groups++;
    }
    rest_.resize(groups);
    now_.resize(groups);
    Average(rest.points, rest_);
}

void DentShading::Turn(std::span<const Vec3> points, std::span<Vec3> normals) {
    if (original_.empty()) return;
    Average(points, now_);
    for (std::size_t i = 0; i < normals.size(); i++) {
        const uint32_t group = group_[i];
        if (now_[group] != rest_[group]) normals[i] = Normalise(original_[i] + now_[group] - rest_[group]);
        else normals[i] = original_[i];
    }
}

// The mean normal of each group, in which large triangles count more.
void DentShading::Average(std::span<const Vec3> points, std::vector<Vec3>& into) const {
    std::ranges::fill(into, Vec3());
    for (std::size_t i = 0; i + 2 < triangles_.size(); i += 3) {
        const uint32_t a = triangles_[i], b = triangles_[i + 1], c = triangles_[i + 2];
        const Vec3 face = Cross(points[b] - points[a], points[c] - points[a]);
        for (uint32_t corner : {a, b, c}) into[group_[corner]] += face;
    }
    // Scaled up first, or the normals of small triangles would count as zero
    for (Vec3& normal : into) normal = Normalise(normal * 1e4f);
}

}  // namespace game
