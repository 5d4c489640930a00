#include "game/driving/damage/tearing/torn_triangles.h"

#include <algorithm>
#include <numeric>
#include <tuple>

using namespace engine;

namespace game {

void TornTriangles::Prepare(const MeshData& whole) {
    whole_ = left_ = whole.indices;
    std::vector<uint32_t> order(whole.points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](uint32_t i) {
        const Vec3 p = whole.points[i];
        return std::tuple(p.x, p.y, p.z, i);
    });
    place_.resize(order.size());
    for (std::size_t i = 0; i < order.size(); i++) {
        const bool same = i > 0 && whole.points[order[i]] == whole.points[order[i - 1]];
        place_[order[i]] = same ? place_[order[i - 1]] : order[i];
    }
    original_ = Islands();
}

void TornTriangles::Restore() { left_ = whole_; }

std::vector<uint32_t> TornTriangles::Tear(std::span<const uint8_t> broken, std::span<const uint8_t> near) {
    std::vector<uint8_t> gathered(place_.size());
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        const uint32_t* corner = &left_[i];
        if (corner[0] == corner[1] || !(broken[corner[0]] || broken[corner[1]] || broken[corner[2]])) continue;
        for (int k = 0; k < 3; k++) gathered[corner[k]] = near[corner[k]];
    }
    std::vector<uint32_t> piece;
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        uint32_t* corner = &left_[i];
        if (corner[0] == corner[1] || !gathered[corner[0]] || !gathered[corner[1]] || !gathered[corner[2]]) continue;
        piece.insert(piece.end(), corner, corner + 3);
        std::fill_n(corner, 3, 0u);
    }
    if (!piece.empty()) TakeOrphans(piece);
    return piece;
}

void TornTriangles::TakeOut(std::span<const int32_t> triangles) {
    for (int32_t first : triangles)
        if (first >= 0 && std::size_t(first) + 2 < left_.size()) std::fill_n(left_.begin() + first, 3, 0u);
}

std::vector<uint32_t> TornTriangles::Islands() const {
    std::vector<uint32_t> root(place_.size());
    std::iota(root.begin(), root.end(), 0);
    const auto find = [&](uint32_t i) {
        while (root[i] != i) i = root[i] = root[root[i]];
        return i;
    };
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        if (left_[i] == left_[i + 1]) continue;
        const uint32_t first = find(place_[left_[i]]);
        for (int k = 1; k < 3; k++) root[find(place_[left_[i + k]])] = first;
    }
    for (uint32_t i = 0; i < root.size(); i++) root[i] = find(i);
    return root;
}

// Of each island of the whole mesh the largest part stays.
void TornTriangles::TakeOrphans(std::vector<uint32_t>& into) {
    const std::vector<uint32_t> now = Islands();
    std::vector<int> size(place_.size());
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3)
        if (left_[i] != left_[i + 1]) size[now[place_[left_[i]]]]++;
    std::vector<uint32_t> largest(place_.size());  // by original island
    std::vector<int> best(place_.size());
    for (uint32_t i = 0; i < size.size(); i++) {
        const uint32_t from = original_[i];
        if (size[i] > best[from]) best[from] = size[i], largest[from] = i;
    }
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        uint32_t* corner = &left_[i];
        const uint32_t place = place_[corner[0]];
        if (corner[0] == corner[1] || largest[original_[place]] == now[place]) continue;
        into.insert(into.end(), corner, corner + 3);
        std::fill_n(corner, 3, 0u);
    }
}

std::vector<uint32_t> TornTriangles::Rim(std::span<const uint32_t> piece) const {
    // Few triangles touch the piece, so only their edges are kept.
    std::vector<uint8_t> touched(place_.size());
    for (uint32_t corner : piece) touched[place_[corner]] = true;
    const auto edge = [&](uint32_t a, uint32_t b) {
        const auto [low, high] = std::minmax(place_[a], place_[b]);
        return uint64_t(low) << 32 | high;
    };
    std::vector<uint64_t> kept;
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3)
        for (std::size_t k = 0; k < 3 && left_[i] != left_[i + 1]; k++) {
            const uint32_t a = left_[i + k], b = left_[i + (k + 1) % 3];
            if (touched[place_[a]] && touched[place_[b]]) kept.push_back(edge(a, b));
        }
    std::ranges::sort(kept);
    std::vector<uint32_t> rim;
    for (std::size_t i = 0; i + 2 < piece.size(); i += 3)
        for (std::size_t k = 0; k < 3; k++) {
            const uint32_t a = piece[i + k], b = piece[i + (k + 1) % 3];
            if (std::ranges::binary_search(kept, edge(a, b))) rim.insert(rim.end(), {a, b});
        }
    return rim;
}

}  // namespace game
