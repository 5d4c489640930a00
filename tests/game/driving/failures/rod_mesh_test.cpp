#include "game/driving/failures/chassis/rod_mesh.h"

#include <gtest/gtest.h>

using namespace engine;

namespace game {
namespace {

// A closed rod, 1 m long from the origin along z, and 0.1 m thick.
MeshData Rod() {
    MeshData rod;
    for (int i = 0; i < 8; i++) rod.points.push_back({i & 1 ? 0.05f : -0.05f, i & 2 ? 0.05f : -0.05f, i & 4 ? 1.f : 0.f});
    rod.indices = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                   2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
    return rod;
}

// The volume, measured from a point. It is the same from all points only if the mesh is closed and all its faces point
// outwards.
float Volume(const MeshData& mesh, Vec3 from) {
    float sum = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const auto at = [&](int corner) { return mesh.points[mesh.indices[i + corner]] - from; };
        sum += Dot(at(0), Cross(at(1), at(2))) / 6;
    }
    return sum;
}

TEST(RodMesh, BowsInTheMiddleAndPartsIntoTwoClosedHalves) {
    MeshData rod = RodMesh::SubdivideAlongAxis(Rod(), 5);
    ASSERT_TRUE(RodMesh::Bend(rod, 1));
    const Bounds box = Bounds::Around(rod.points);
    EXPECT_NEAR(box.Max().x, 0.05f + 0.12f, 1e-4f);
    EXPECT_NEAR(box.Min().y, -0.05f - 0.06f, 1e-4f);
    EXPECT_NEAR(box.Min().x, -0.05f, 1e-4f);

    const auto halves = RodMesh::Split(rod);
    ASSERT_TRUE(halves);
    EXPECT_NEAR(Bounds::Around(halves->near.points).centre.z, 0.25f, 1e-4f);
    for (const Vec3 from : {Vec3{}, Vec3{1, 2, 3}})
        for (const MeshData* half : {&halves->near, &halves->far}) EXPECT_NEAR(Volume(*half, from), 0.005f, 1e-5f);
}

}  // namespace
}  // namespace game
