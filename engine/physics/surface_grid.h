#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/physics/bullet.h"
#include "engine/physics/four.h"

namespace engine {

// The triangles of a mesh by the square of ground below them, for all the small things that ask for them in each step. Bullet's
// tree would lead each of them from its root to the same few. A square is looked up when something first comes there.
class SurfaceGrid {
public:
    // The tree and what it was built of, which must stay. Corners: three a triangle.
    SurfaceGrid(const btBvhTriangleMeshShape& tree, const Vec3* points, const int* corners);

    // Whether a box is small enough to be looked up quickly. Its height does not matter.
    static bool Fits(const btVector3& low, const btVector3& high) {
        return high.x() - low.x() <= 2 * kMargin && high.z() - low.z() <= 2 * kMargin;
    }

    // Calls take(corners, number) for each whose box meets another, in the order of the tree.
    template <class F> void EachIn(const btVector3& low, const btVector3& high, F take) {
        const auto near = Near(low, high);
        if (!near) return EachInTree(low, high, take);
        for (const Block& block : *near)
            EachOf(block.whole, low, high,
                   [&](int i) { EachOf(block.parts[i], low, high, [&](int k) { Hand(block.numbers[i][k], take); }); });
    }

private:
    static constexpr float kSide = 4, kMargin = 2;  // metres: a square, and how far beyond it its list reaches
    static constexpr int kMostASide = 256, kChunk = 128;
    static constexpr Four kMost{SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY};

    struct Boxes {
        std::array<Four, 3> low{kMost, kMost, kMost}, high{-kMost, -kMost, -kMost};  // of nothing: it meets nothing

        void Include(std::size_t box, const btVector3& point) {
            for (int axis = 0; axis < 3; axis++) {
                low[axis][box] = std::min(float(low[axis][box]), point[axis]);
                high[axis][box] = std::max(float(high[axis][box]), point[axis]);
            }
        }
    };
    // Neighbours in the tree are neighbours on the ground, so most blocks are passed by with one look.
    struct Block {
        Boxes whole;  // of the four parts
        std::array<Boxes, 4> parts;
        std::array<std::array<int, 4>, 4> numbers;
    };
    using Blocks = std::span<const Block>;

    template <class F> static void EachOf(const Boxes& boxes, const btVector3& low, const btVector3& high, F take) {
        FourFlags meets = (boxes.low[0] <= high[0]) & (boxes.high[0] >= low[0]);
        for (int axis = 1; axis < 3; axis++) meets &= (boxes.low[axis] <= high[axis]) & (boxes.high[axis] >= low[axis]);
        if (!Any(meets)) return;
        for (int i = 0; i < 4; i++)
            if (meets[i]) take(i);
    }

    std::optional<Blocks> Near(const btVector3& low, const btVector3& high);  // none: the box is too large for a square
    Blocks Fill(int x, int z);
    std::span<Block> Room(std::size_t count);

    template <class F> void Hand(int number, F&& take) const {
        btVector3 triangle[3];
        for (int i = 0; i < 3; i++) triangle[i] = ToBullet(points_[corners_[3 * number + i]]);
        take(triangle, number);
    }
    template <class F> void EachInTree(const btVector3& low, const btVector3& high, F& take) const {
        struct Each final : btTriangleCallback {
            explicit Each(F& take) : take(take) {}
            void processTriangle(btVector3* corners, int, int number) override { take(corners, number); }
            F& take;
        } each(take);
        tree_.processAllTriangles(&each, low, high);
    }

    const btBvhTriangleMeshShape& tree_;
    const Vec3* points_;
    const int* corners_;
    btVector3 low_, high_;  // of all
    float side_ = kSide;
    int width_ = 0;
    std::vector<std::optional<Blocks>> squares_;
    std::vector<std::unique_ptr<Block[]>> chunks_;  // the last one has room left
    std::size_t used_ = kChunk;
};

}  // namespace engine
