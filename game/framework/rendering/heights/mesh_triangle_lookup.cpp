#include "game/framework/rendering/heights/mesh_triangle_lookup.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {

static int BucketsOver(float length, float bucketSize) { return std::max(1, TruncateToInt(std::ceil(length / bucketSize))); }

// The last bucket gets only what lies on the far edge.
static int Bucket(float at, float low, float high, int buckets) {
    return std::max(0, TruncateToInt(Clamp01((at - low) / (high - low)) * float(buckets - 1)));
}

MeshTriangleLookup::MeshTriangleLookup(const Bounds& bounds, std::span<const Vec3> verts, std::span<const uint32_t> tris,
                                       float bucketSize)
    : low_(bounds.Min()),
      high_(bounds.Max()),
      xBuckets_(BucketsOver(high_.x - low_.x, bucketSize)),
      zBuckets_(BucketsOver(high_.z - low_.z, bucketSize)),
      table_(std::size_t(xBuckets_) * std::size_t(zBuckets_)) {
    for (int triangle = 0; triangle < int(tris.size() / 3); triangle++) {
        const Vec2 centre = GetTriangleCenter(triangle * 3, verts, tris);
        table_[std::size_t(GetXBucket(centre.x) + GetZBucket(centre.y) * xBuckets_)].push_back(triangle);
    }
}

MeshTriangleLookup::Ranges MeshTriangleLookup::GetRanges(Vec2 min, Vec2 max) const {
    return {GetXBucket(min.x), GetXBucket(max.x), GetZBucket(min.y), GetZBucket(max.y)};
}

std::span<const int> MeshTriangleLookup::GetTriIndexes(int x, int y) const {
    return table_.at(std::size_t(x + y * xBuckets_));
}

int MeshTriangleLookup::GetXBucket(float x) const { return Bucket(x, low_.x, high_.x, xBuckets_); }
int MeshTriangleLookup::GetZBucket(float z) const { return Bucket(z, low_.z, high_.z, zBuckets_); }

Vec2 MeshTriangleLookup::GetTriangleCenter(int triOffset, std::span<const Vec3> verts, std::span<const uint32_t> tris) {
    Vec3 sum;
    for (const uint32_t corner : tris.subspan(std::size_t(triOffset), 3)) sum += verts[corner];
    return Vec2{sum.x, sum.z} / 3;
}

}  // namespace game
