#include "game/framework/rendering/heights/mesh_triangle_lookup.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace VYRFramework {

static int BucketsOver(float length, float bucketSize) { return std::max(1, TruncateToInt(std::ceil(length / bucketSize))); }

// The last bucket gets only what lies on the far edge.
static int Bucket(float at, float low, float high, int buckets) {
    return std::max(0, TruncateToInt(Clamp01((at - low) / (high - low)) * float(buckets - 1)));
}

MeshTriangleLookup::MeshTriangleLookup(const Bounds& bounds, std::span<const Vec3> verts, std::span<const uint32_t> tris,
                                       float bucketSize)
    : low(bounds.Min()),
      high(bounds.Max()),
      xBuckets(BucketsOver(high.x - low.x, bucketSize)),
      zBuckets(BucketsOver(high.z - low.z, bucketSize)),
      table(std::size_t(xBuckets) * std::size_t(zBuckets)) {
    for (int triangle = 0; triangle < int(tris.size() / 3); triangle++) {
        const Vec2 centre = GetTriangleCenter(triangle * 3, verts, tris);
        table[std::size_t(GetXBucket(centre.x) + GetZBucket(centre.y) * xBuckets)].push_back(triangle);
    }
}

MeshTriangleLookup::Ranges MeshTriangleLookup::GetRanges(Vec2 min, Vec2 max) const {
    return {GetXBucket(min.x), GetXBucket(max.x), GetZBucket(min.y), GetZBucket(max.y)};
}

std::span<const int> MeshTriangleLookup::GetTriIndexes(int x, int y) const {
    return table.at(std::size_t(x + y * xBuckets));
}

int MeshTriangleLookup::GetXBucket(float x) const { return Bucket(x, low.x, high.x, xBuckets); }
int MeshTriangleLookup::GetZBucket(float z) const { return Bucket(z, low.z, high.z, zBuckets); }

Vec2 MeshTriangleLookup::GetTriangleCenter(int triOffset, std::span<const Vec3> verts, std::span<const uint32_t> tris) {
    Vec3 sum;
    for (const uint32_t corner : tris.subspan(std::size_t(triOffset), 3)) sum += verts[corner];
    return Vec2{sum.x, sum.z} / 3;
}

}  // namespace VYRFramework
