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

    // Four triangles lie in these: a point with normal * point = distance does. A triangle without an area has the normal 0.
    struct Planes {
        Vectors normal{};
        Four distance{};
    };
    struct All {
        FourFlags operator()(const Planes&) const { return ~FourFlags{}; }
    };

    // Calls take(corners, number) for each whose box meets another, in the order of the tree. `wanted` may rule some out by their
    // planes, four at once; it isn't always asked.
    template <class F, class Wanted = All>
    void EachIn(const btVector3& low, const btVector3& high, F take, Wanted wanted = {}) {
        const auto near = Near(low, high);
        if (!near) return EachInTree(low, high, take);
        for (std::size_t block = 0; block < near->boxes.size(); block++)
            EachOf(Meeting(near->boxes[block], low, high), [&](int i) {
                const Part& part = near->parts[4 * block + std::size_t(i)];
                const FourFlags meeting = Meeting(part.boxes, low, high);
                if (Any(meeting)) EachOf(meeting & wanted(part.planes), [&](int k) { Hand(part.numbers[k], take); });
            });
    }

private:
    static constexpr float kSide = 4, kMargin = 2;  // metres: a square, and how far beyond it its list reaches
    static constexpr int kMostASide = 256, kChunk = 128;
    static constexpr Four kMost{SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY};

    struct Boxes {
        std::array<Four, 3> low{kMost, kMost, kMost}, high{-kMost, -kMost, -kMost};  // an empty box, which overlaps nothing

        void Include(std::size_t box, const btVector3& point) {
            for (int axis = 0; axis < 3; axis++) {
                low[axis][box] = std::min(float(low[axis][box]), point[axis]);
                high[axis][box] = std::max(float(high[axis][box]), point[axis]);
            }
        }
    };
    struct Part {  // four triangles
        Boxes boxes;
        Planes planes;
        std::array<int, 4> numbers;
    };
    // Neighbours in the tree are neighbours on the ground, so most blocks of four parts are passed by with one look at the boxes
    // around the parts. These lie side by side in memory.
    struct Blocks {
        std::span<Boxes> boxes;
        std::span<Part> parts;
    };

    static FourFlags Meeting(const Boxes& boxes, const btVector3& low, const btVector3& high) {
        FourFlags meeting = (boxes.low[0] <= high[0]) & (boxes.high[0] >= low[0]);
        for (int axis = 1; axis < 3; axis++) meeting &= (boxes.low[axis] <= high[axis]) & (boxes.high[axis] >= low[axis]);
        return meeting;
    }
    template <class F> static void EachOf(FourFlags which, F take) {
        if (!Any(which)) return;
        for (int i = 0; i < 4; i++)
            if (which[i]) take(i);
    }

    std::optional<Blocks> Near(const btVector3& low, const btVector3& high);  // none: the box is too large for a square
    Blocks Fill(int x, int z);
    Blocks Room(std::size_t count);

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
    btVector3 low_, high_;  // the box around all triangles
    float side_ = kSide;
    int width_ = 0;
    std::vector<std::optional<Blocks>> squares_;
    struct Chunk {
        std::unique_ptr<Boxes[]> boxes;
        std::unique_ptr<Part[]> parts;
    };
    std::vector<Chunk> chunks_;  // the last one has room left
    std::size_t used_ = kChunk;
};

}  // namespace engine
