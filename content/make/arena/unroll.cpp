#include "content/make/arena/unroll.h"

#include <algorithm>

namespace game::make {
namespace {

constexpr float kAround = 12;    // metres outside of the barriers
constexpr float kReach = 14;     // metres until a slope is no longer felt
constexpr float kHaste = 1.85f;  // each round goes too far on purpose, so fewer are needed
constexpr int kRounds = 60;

}  // namespace

Unrolled::Unrolled(const Terrain& terrain) : t_(terrain) {
    const float cell = t_.Cell();
    const Vec2 half = t_.Inside() + Vec2{kAround, kAround};
    left_ = std::max(0, Terrain::kCells / 2 - int(half.x / cell));
    near_ = std::max(0, Terrain::kCells / 2 - int(half.y / cell));
    width_ = Terrain::kCells - 2 * left_ + 1, depth_ = Terrain::kCells - 2 * near_ + 1;
    moved_.resize(std::size_t(width_) * depth_);

    // How much longer the ground is than seen from above, from each corner to the next one along x and along z.
    std::vector<Vec2> alongX(moved_.size()), alongZ(moved_.size());
    const auto height = [&](int x, int z) { return t_.At(left_ + x, near_ + z).height; };
    for (int z = 0; z + 1 < depth_; z++)
        for (int x = 0; x + 1 < width_; x++) {
            const std::size_t i = std::size_t(z) * width_ + x;
            const Vec2 rise = Vec2{height(x + 1, z) - height(x, z), height(x, z + 1) - height(x, z)} / cell;
            const float steep = Dot(rise, rise);
            if (steep < 1e-6f) continue;
            const Vec2 more = rise * ((std::sqrt(1 + steep) - 1) / steep * cell);
            alongX[i] = more * rise.x, alongZ[i] = more * rise.y;
        }

    const float share = 1 / (4 + cell * cell / (kReach * kReach));
    for (int round = 0; round < kRounds; round++)
        for (int z = 1; z + 1 < depth_; z++)
            for (int x = 1; x + 1 < width_; x++) {
                const std::size_t i = std::size_t(z) * width_ + x, below = i - width_, above = i + width_;
                const Vec2 wish = moved_[i - 1] + alongX[i - 1] + moved_[i + 1] - alongX[i] + moved_[below] + alongZ[below] +
                                  moved_[above] - alongZ[i];
                moved_[i] = moved_[i] + (wish * share - moved_[i]) * kHaste;
            }
}

Vec2 Unrolled::At(int x, int z) const {
    const Vec2 place = t_.PlaceOf(x, z);
    x -= left_, z -= near_;
    if (x < 0 || z < 0 || x >= width_ || z >= depth_) return place;
    return place + moved_[std::size_t(z) * width_ + x];
}

}  // namespace game::make
