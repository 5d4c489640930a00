#include "engine/physics/surface_grid.h"

#include <algorithm>
#include <cmath>

namespace engine {

SurfaceGrid::SurfaceGrid(const btBvhTriangleMeshShape& tree, const Vec3* points, const int* corners)
    : tree_(tree), points_(points), corners_(corners), low_(tree.getLocalAabbMin()), high_(tree.getLocalAabbMax()) {
    const btVector3 size = high_ - low_;
    side_ = std::max({kSide, size.x() / kMostASide, size.z() / kMostASide});
    width_ = int(size.x() / side_) + 1;
}

std::optional<SurfaceGrid::Blocks> SurfaceGrid::Near(const btVector3& low, const btVector3& high) {
    if (!Fits(low, high)) return {};
    if (!TestAabbAgainstAabb2(low, high, low_, high_)) return Blocks();
    if (squares_.empty()) squares_.resize(std::size_t(width_) * std::size_t(int((high_.z() - low_.z()) / side_) + 1));
    const auto along = [&](int axis) {
        const float middle = std::clamp((low[axis] + high[axis]) / 2, low_[axis], high_[axis]);
        return int((middle - low_[axis]) / side_);
    };
    const int x = along(0), z = along(2);
    std::optional<Blocks>& square = squares_[std::size_t(z) * std::size_t(width_) + std::size_t(x)];
    if (!square) square = Fill(x, z);
    return square;
}

SurfaceGrid::Blocks SurfaceGrid::Fill(int x, int z) {
    constexpr float kRounding = 0.01f;
    const btVector3 margin = btVector3(1, 0, 1) * (kMargin + kRounding);
    btVector3 low = low_ + btVector3(float(x), 0, float(z)) * side_ - margin,
              high = low + btVector3(side_, 0, side_) + 2 * margin;
    low.setY(low_.y()), high.setY(high_.y());

    static thread_local std::vector<int> numbers;
    numbers.clear();
    const auto note = [](btVector3*, int number) { numbers.push_back(number); };
    EachInTree(low, high, note);
    const std::span<Block> blocks = Room((numbers.size() + 15) / 16);
    for (std::size_t i = 0; i < numbers.size(); i++) {
        Block& block = blocks[i / 16];
        const std::size_t part = i / 4 % 4, lane = i % 4;
        block.numbers[part][lane] = numbers[i];
        Hand(numbers[i], [&](const btVector3* corners, int) {
            for (int corner = 0; corner < 3; corner++) {
                block.whole.Include(part, corners[corner]);
                block.parts[part].Include(lane, corners[corner]);
            }
        });
    }
    return blocks;
}

std::span<SurfaceGrid::Block> SurfaceGrid::Room(std::size_t count) {
    if (!count) return {};  // a square without triangles may be the first
    if (used_ + count > kChunk) {
        chunks_.push_back(std::make_unique<Block[]>(std::max<std::size_t>(count, kChunk)));
        used_ = 0;
    }
    const std::span room(chunks_.back().get() + used_, count);
    used_ += count;
    return room;
}

}  // namespace engine
