#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "game/driving/soft_bodies/soft_crush_body.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

// A grid of points with a distance of 20 cm, in a box that stands on the ground.
std::vector<Vec3> Cloud(int wide, int high, int deep) {
    std::vector<Vec3> cloud;
    for (int x = 0; x <= wide; x++)
        for (int y = 0; y <= high; y++)
            for (int z = 0; z <= deep; z++) cloud.push_back(0.2f * Vec3{float(x), float(y), float(z)});
    return cloud;
}

TEST(SoftBodyLatticeTest, BuildsWhatCanBeBuilt) {
    const struct {
        const char* what;
        std::vector<Vec3> cloud;
        SoftBodyLattice::Tuning tuning;
        int nodes, pinned;
    } cases[] = {
        {"three corners", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {}, 0, 0},
        {"no spacing", Cloud(5, 5, 5), {.nodeSpacing = 0.001f}, 0, 0},
        {"a flat cloud", Cloud(5, 0, 5), {}, 4, 0},
        {"the top layer stays free", Cloud(5, 8, 5), {.pinLayers = 5}, 12, 8},
    };
    for (const auto& [what, cloud, tuning, nodes, pinned] : cases) {
        SoftBodyLattice lattice;
        EXPECT_EQ(lattice.Build(cloud, tuning), nodes > 0) << what;
        EXPECT_EQ(lattice.NodeCount(), nodes) << what;
        EXPECT_EQ(lattice.PinnedCount(), pinned) << what;
    }
}

class SoftCrushTest : public TruckTest {
protected:
    static constexpr Vec3 kTop{0.8f, 1.2f, 1.6f};

    SoftCrushBody& NewCrate(bool loose) {
        MeshData crate;
        crate.points = Cloud(8, 6, 16);
        for (uint32_t i = 2; i < crate.points.size(); i++) crate.indices.insert(crate.indices.end(), {i - 2, i - 1, i});
        Mesh& mesh = Mesh::Create("Crate", std::move(crate));
        SceneObject& object = SceneObject::Create("Crate");
        object.Add<MeshFilter>().SetSharedMesh(&mesh);
        auto& collider = object.Add<MeshCollider>();
        collider.SetConvex(!loose);
        collider.SetSharedMesh(&mesh);
        if (loose) object.Add<Body>().SetMass(500);
        auto& soft = object.Add<SoftCrushBody>();
        soft.tuning = {.compliance = 0.0002f, .yieldRate = 40};
        Run(0.1);
        return soft;
    }
    static const std::vector<Vec3>& Shown(const SoftCrushBody& crate) {
        return crate.Get<MeshFilter>()->SharedMesh()->Data().points;
    }
};

TEST_F(SoftCrushTest, AFallingWeightLeavesADentThatStaysUntilItIsReset) {
    SoftCrushBody& crate = NewCrate(false);
    EXPECT_FLOAT_EQ(crate.GetSurfaceData(kTop).stiffness, 0.3f);
    SceneObject& weight = SceneObject::Create("Weight");
    weight.GetTransform().SetPosition(kTop + Vec3::Up() * 3);
    weight.Add<SphereCollider>();
    weight.Add<Body>().SetMass(2000);
    Run(1.2);
    Destroy(&weight);
    Run(3);
    const float crushed = crate.LocalCrush(kTop);
    EXPECT_GT(crushed, 0.05f);
    EXPECT_GT(crate.SupportForce(kTop), crate.yieldForce);
    EXPECT_LT(Length(crate.SurfaceOffsetWorld(kTop)), 0.01f) << "the collider has caught up";
    Run(3);
    EXPECT_NEAR(crate.LocalCrush(kTop), crushed, 0.02f);

    crate.ResetCrush();
    Run(1);
    const std::vector<Vec3> whole = Cloud(8, 6, 16);
    for (std::size_t i = 0; i < whole.size(); i++) ASSERT_LT(Distance(Shown(crate)[i], whole[i]), 0.03f);
}

TEST_F(SoftCrushTest, AHollowShapeThatMustMoveBecomesHulls) {
    SoftCrushBody& crate = NewCrate(true);
    const List<MeshCollider*> colliders = crate.GetAll<MeshCollider>(Where::Below);
    ASSERT_EQ(colliders.size(), 1 + 2 * 2 * 4);
    EXPECT_FALSE(colliders[0]->Enabled());
    EXPECT_EQ(SoftCrushBody::TryGet(*colliders[1]), &crate);
    Run(1);
    EXPECT_GT(crate.GetTransform().Position().y, -0.2f);
}

TEST_F(TruckTest, ATyreIsSquashedOnlyWhileItStands) {
    TruckRoot& truck = NewTruck();
    const auto squash = [&] {
        return truck.allWheels[0]->tireModel->Get<Renderer>()->Overrides(0).Get(Property("_SoftAmount"), -1.f);
    };
    Run(0.2);
    EXPECT_EQ(squash(), 1);
    truck.MoveTo({0, 20, 0}, {});
    Run(0.3);
    EXPECT_EQ(squash(), 0);
}

}  // namespace
}  // namespace game
