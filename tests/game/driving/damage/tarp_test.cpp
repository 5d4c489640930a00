#include "game/driving/damage/tarp/tarp.h"

#include "engine/render/skinned.h"
#include "tests/game/driving/damage/damage_fixture.h"

namespace game {
namespace {

class TarpTest : public DamageTest {
protected:
    Tarp& tarp_ = Fit();
    int drops_ = 0;
    Subscription heard_ = tarp_.onDropped.Add([this] { drops_++; });

    Tarp& Fit() {
        MeshData sheet;
        sheet.points = {{-0.9f, 0, -0.6f}, {-0.9f, 0, 0.6f}, {0.9f, 0, 0.6f}, {0.9f, 0, -0.6f}};
        sheet.indices = {0, 1, 2, 0, 2, 3};
        SceneObject& object = SceneObject::Create("Tarp", &shell_.GetTransform());
        object.GetTransform().SetLocalPosition({0, 1, -1.7f});
        object.Add<MeshFilter>().SetSharedMesh(&Mesh::Create("Tarp", std::move(sheet)));
        object.Add<MeshRenderer>();
        Tarp& made = object.Add<Tarp>();
        Run(0.5);
        return made;
    }
    Vec3 Corner(std::size_t i) const { return tarp_.Get<SkinnedMeshRenderer>()->Points()[i]; }
};

TEST_F(TarpTest, HangsOnlyWhereTheBodyHasLetGo) {
    const Vec3 hit = Corner(0), far = Corner(2);
    shell_.DeformMesh(Blow({-1, 0.9f, -2.3f}, Vec3::Right(), 0.3f));
    Run(1);
    EXPECT_GT(Distance(Corner(0), hit), 0.02f);
    EXPECT_LT(Distance(Corner(2), far), 0.05f);
    EXPECT_EQ(drops_, 0);
}

TEST_F(TarpTest, FallsToTheGroundOnceRestsInAPauseAndComesBackWithTheRepair) {
    const Vec3 fitted = Corner(0);
    tarp_.ForceDrop();
    tarp_.ForceDrop();
    Run(0.2);
    const Vec3 paused = Corner(0);
    for (int frame = 0; frame < 10; frame++) Loop::Step(0);
    EXPECT_EQ(Corner(0), paused);
    Run(3);
    EXPECT_EQ(drops_, 1);
    EXPECT_NEAR(Corner(0).y, 0.02f, 0.05f);

    DamageTarget::Repair(nullptr, Parts());
    Run(0.1);
    EXPECT_FALSE(tarp_.Fallen());
    EXPECT_LT(Distance(Corner(0), fitted), 0.05f);
}

}  // namespace
}  // namespace game
