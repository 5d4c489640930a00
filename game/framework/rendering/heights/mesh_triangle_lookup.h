#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/shapes.h"

namespace game {

// Which triangles of a mesh have their centre where, seen from above. Points are x and z in the mesh's space.
class MeshTriangleLookup {
public:
    MeshTriangleLookup(const engine::Bounds& bounds, std::span<const engine::Vec3> verts, std::span<const uint32_t> tris,
                       float bucketSize);

    struct Ranges {
        int xStart, xEnd, yStart, yEnd;  // buckets, both ends included
    };
    Ranges GetRanges(engine::Vec2 min, engine::Vec2 max) const;
    std::span<const int> GetTriIndexes(int x, int y) const;  // triangle n has the indices 3n to 3n + 2

    int GetXBucket(float x) const;  // for points outside, the nearest bucket
    int GetZBucket(float z) const;

    static engine::Vec2 GetTriangleCenter(int triOffset, std::span<const engine::Vec3> verts,
                                          std::span<const uint32_t> tris);

private:
    engine::Vec3 low_, high_;
    int xBuckets_, zBuckets_;
    std::vector<std::vector<int>> table_;
};

}  // namespace game
