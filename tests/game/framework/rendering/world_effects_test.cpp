#include "engine/assets/assets.h"
#include "engine/render/graphics.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/rendering/heights/height_map.h"
#include "game/framework/rendering/heights/mesh_triangle_lookup.h"
#include "game/framework/rendering/plane_shadows.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/rendering/resource_checker.h"
#include "game/framework/rendering/stepped_raycast.h"
#include "game/framework/rendering/water/push_collider.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

// A floor at height 0, water at 0.5, and a crate of 1.4 m that falls in.
class PondTest : public EngineTest {
protected:
    PondTest() : EngineTest({.content = {"content"}, .firstScene = false, .size = {160, 90}}) {
        for (const Task<Scene> load = Scenes::Load("scenes/pond", LoadMode::Replace); !load.Done();) Frame();
        water_ = Find::First<Water>();
        crate_ = Find::ByName("Crate");
    }

    // The steepest wave, 0 to 127, in the half of the picture without the crate.
    int WavesFarAway() const {
        const Temporary copy({.width = 128, .height = 128, .format = Format::Data});
        Graphics::Copy(*water_->Get<Renderer>()->SharedMaterial()->Get<Texture*>(Property("_WorldNormal")), &*copy);
        const DrawInto reading(&*copy);
        const Image normals = Graphics::Read({0, 68, 128, 60});
        int steepest = 0;
        for (std::size_t i = 0; i < normals.bytes.size(); i += 4)
            steepest = std::max(steepest, std::abs(int(normals.bytes[i + 1]) - 127));
        return steepest;
    }

    Water* water_;
    SceneObject* crate_;
};

TEST_F(PondTest, WavesSpreadFromWhatFallsInAndRestWhenItIsGone) {
    EXPECT_FALSE(water_->active);
    EXPECT_LE(WavesFarAway(), 1);
    Run(2);
    EXPECT_TRUE(crate_->Get<PushCollider>(Where::Below)->InWater());
    EXPECT_GT(WavesFarAway(), 4);

    Destroy(crate_);
    Run(2.8);
    EXPECT_TRUE(water_->active);
    Run(0.5);
    EXPECT_FALSE(water_->active);
}

TEST_F(PondTest, HeightMapKnowsWhatStandsWhere) {
    crate_->GetTransform().SetPose({5, 1.3f, -3}, {});
    const auto map = HeightMapData::Create({{0, 1, 0}, {8, 2, 4}}, 64, 1 << 0 | 1 << 10);
    EXPECT_NEAR(map.GetHeightAt(Vec2{5, -3}), 2, 0.02);
    EXPECT_NEAR(map.GetHeightAt(Vec2{5, 3}), 0, 0.02);
    EXPECT_NEAR(map.GetHeightAt(Vec2{-5, -3}), 0, 0.02);
    EXPECT_EQ(map.GetHeightAt(64, 3), 1) << "beyond a row, not on the next one";
}

TEST_F(PondTest, PlaneShadowsFallAlongTheLight) {
    auto& shadows = crate_->Add<PlaneShadows>();
    shadows.plane = &water_->GetTransform();
    shadows.objToProjectRenderer = crate_->Get<Renderer>();
    shadows.shadowMaterial = &Material::Create(*Assets::Load<Shader>("Shadow/Plane"));
    shadows.theLight = Lighting::Sun();
    shadows.cam = Camera::Main();
    shadows.theLight->GetTransform().SetPose({0, 4.5f, 0}, Quat::Euler({45, 0, 0}));
    for (const auto& [kind, shadow] : {std::pair{LightKind::Sun, Vec3{1, 0.5f, 2}}, {LightKind::Point, {2, 0.5f, 0}}}) {
        shadows.theLight->kind = kind;
        Frame();
        EXPECT_LT(Distance(Shader::Globals().Get<Mat4>(Property("_projectionMatrix")).Project({1, 2.5f, 0}), shadow),
                  0.001f);
    }
}

TEST_F(PondTest, SteppedRayFindsTheGroundFromBelow) {
    const Vec3 sunken{10, -1.5f, 10}, down{0, -1, 0};
    EXPECT_FALSE(VYRPhysics::RaycastStepped(sunken, down, 5, ~0u, 1, 2, 0));
    EXPECT_NEAR(VYRPhysics::RaycastStepped(sunken, down, 5, ~0u, 1, 3, 0).value().point.y, 0, 0.001f);
}

TEST_F(PondTest, ChangedOverridesKeepTheOthers) {
    const Property a("_A"), b("_B");
    Renderer* renderer = crate_->Get<Renderer>();
    MaterialPropertyBlockPool::Get(renderer)->Set(a, 1.f);
    MaterialPropertyBlockPool::Get(renderer)->Set(b, 2.f);
    EXPECT_EQ(renderer->Overrides().Get<float>(a) + renderer->Overrides().Get<float>(b), 3);
    EXPECT_TRUE(MaterialPropertyBlockPool::Get(nullptr)->Empty());
}

TEST_F(PondTest, ReportsNameWhatIsDrawn) {
    EXPECT_EQ(ResourceChecker::CalculateTextureSizeBytes(Texture::Create("", 256, 256, Format::Colour, true)) / 1024, 341);
    const auto [textures, meshes] = ResourceChecker::Report();
    EXPECT_TRUE(textures.contains("WaterInternalNormal,")) << textures;
    EXPECT_TRUE(meshes.contains("Floor/") && meshes.contains("TOTALS")) << meshes;
}

TEST_F(PondTest, CameraStandsFarEnoughToSeeABox) {
    const Bounds cube{{}, {0.5f, 0.5f, 0.5f}};
    EXPECT_NEAR(CameraUtility::CalculateDistanceRequiredToViewBounds(cube, {}, 1.7f, 60, 1), 0.866f, 0.001f);
    EXPECT_NEAR(CameraUtility::CalculateDistanceRequiredToViewBounds(cube, Quat::Euler({45, 0, 0}), 1.7f, 60, 0.5f), 2.449f,
                0.001f);
    const Vec3 behind[] = {{0, 5, -20}};
    EXPECT_EQ(CameraUtility::GetScreenRect(behind, *Camera::Main()), Rect());
}

TEST(MeshTriangleLookup, OnlyTheFarEdgeFallsIntoTheLastBucket) {
    const Vec3 points[] = {{10, 0, 0}, {9.9f, 0, 0}};
    const uint32_t triangles[] = {0, 0, 0, 1, 1, 1};
    const MeshTriangleLookup lookup(Bounds::Between({}, {10, 0, 0}), points, triangles, 4);
    EXPECT_TRUE(lookup.GetTriIndexes(0, 0).empty());
    EXPECT_EQ(lookup.GetTriIndexes(1, 0)[0], 1);
    EXPECT_EQ(lookup.GetTriIndexes(2, 0)[0], 0);
    EXPECT_EQ(lookup.GetRanges({-50, -50}, {1e30f, 50}).xEnd, 2);
}

}  // namespace game
