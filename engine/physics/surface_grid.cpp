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
    const Blocks blocks = Room((numbers.size() + 15) / 16);
    for (std::size_t i = 0; i < numbers.size(); i++) {
        Part& part = blocks.parts[i / 4];
        const std::size_t lane = i % 4;
        part.numbers[lane] = numbers[i];
        Hand(numbers[i], [&](const btVector3* corners, int) {
            btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
            if (const float length = normal.length(); length > 0) normal /= length;
            for (int axis = 0; axis < 3; axis++) part.planes.normal[axis][lane] = normal[axis];
            part.planes.distance[lane] = normal.dot(corners[0]);
            for (int corner = 0; corner < 3; corner++) {
                blocks.boxes[i / 16].Include(i / 4 % 4, corners[corner]);
                part.boxes.Include(lane, corners[corner]);
            }
        });
    }
    return blocks;
}

SurfaceGrid::Blocks SurfaceGrid::Room(std::size_t count) {
    if (!count) return {};  // a square without triangles may be the first
    if (used_ + count > kChunk) {
        const std::size_t size = std::max<std::size_t>(count, kChunk);
        chunks_.push_back({std::make_unique<Boxes[]>(size), std::make_unique<Part[]>(4 * size)});
        used_ = 0;
    }
    const Chunk& chunk = chunks_.back();
    const Blocks room{{chunk.boxes.get() + used_, count}, {chunk.parts.get() + 4 * used_, 4 * count}};
    used_ += count;
    return room;
}

}  // namespace engine
