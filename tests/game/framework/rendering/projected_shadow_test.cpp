#include "game/framework/rendering/projected_shadow.h"

#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/render/shader.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class ProjectedShadowTest : public EngineTest {
protected:
    ProjectedShadowTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static RenderTexture* Picture(const ProjectedShadow& shadow) { return shadow.Get<Camera>()->Target(); }

    Transform& truck_ = SceneObject::Create("Truck").GetTransform();
    Transform& light_ = SceneObject::Create("Light").GetTransform();
    ProjectedShadow::Settings settings_{.resolution = 64, .distance = 50, .mode = ProjectedShadowMode::Soft};
};

TEST_F(ProjectedShadowTest, FollowsTheTruckAndStaysSteepUnderALowSun) {
    const struct {
        ProjectedShadowMode mode;
        float sun, shadow;  // degrees below the horizon
    } cases[] = {
        {ProjectedShadowMode::Soft, 30, 45}, {ProjectedShadowMode::Simple, 30, 75}, {ProjectedShadowMode::Hard, 60, 60}};
    for (const auto& [mode, sun, expected] : cases) {
        settings_.mode = mode;
        light_.SetEulerAngles({sun, 20, 0});
        ProjectedShadow& shadow = ProjectedShadow::Create(&truck_, &light_, settings_, false);
        truck_.SetPosition({5, 1, float(sun)});
        Run(0.1);
        const Vec3 back = truck_.Position() - shadow.GetTransform().Position();
        EXPECT_NEAR(Length(back), 12.5f, 0.001f);
        EXPECT_NEAR(Angle(back, {0, -1, 0}), 90 - expected, 0.1f);
    }
}

TEST_F(ProjectedShadowTest, IsUsedAgainWithTheSameSettings) {
    ProjectedShadow& first = ProjectedShadow::Create(nullptr, nullptr, settings_, false);
    Frame();
    settings_.distance = 50.00001f;
    EXPECT_EQ(&ProjectedShadow::CreateOrRetarget(&truck_, &light_, settings_, false), &first);
    EXPECT_EQ(first.Target(), &truck_);

    settings_.cullingMask = 4;
    ProjectedShadow& second = ProjectedShadow::CreateOrRetarget(&truck_, &light_, settings_, false);
    EXPECT_NE(&second, &first);
    Frame();
    EXPECT_EQ(Find::All<ProjectedShadow>(), List<ProjectedShadow*>{&second});
}

TEST_F(ProjectedShadowTest, ChangesCountWhenTheyAreApplied) {
    ProjectedShadow& shadow = ProjectedShadow::Create(&truck_, &light_, settings_, false);
    Frame();
    RenderTexture* const before = Picture(shadow);
    shadow.settings.mode = ProjectedShadowMode::Simple;
    shadow.ApplyChanges();
    EXPECT_EQ(Picture(shadow), before);
    EXPECT_EQ(before->Smoothing(), Smooth::Pixels);
    EXPECT_TRUE(Shader::Keyword("PROJECTED_SHADOW_SIMPLE"));
    EXPECT_FALSE(Shader::Keyword("PROJECTED_SHADOW_SOFT"));

    shadow.settings.resolution = 32;
    EXPECT_EQ(Picture(shadow)->Width(), 64);
    shadow.ApplyChanges();
    EXPECT_EQ(Picture(shadow)->Width(), 32);
}

}  // namespace game
