#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/driving/racingline/guides/line_projectors.h"
#include "game/driving/racingline/guides/waypoint_renderer.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

struct Level2m final : IHeightMap {
    float GetHeightAt(Vec2) const override { return 2; }
};

// A straight line of 100 m to the north, 5 m east of the origin.
class LineGuidesTest : public EngineTest {
protected:
    LineGuidesTest() : EngineTest({.content = {"content"}, .firstScene = false}) {
        for (int i = 0; i <= 10; i++) line_.nodes.emplace_back().position = {5, 0, 10.f * float(i)};
        line_.RegenerateTrack();
    }
    WaypointRenderer& MakeRibbon() {
        return WaypointRenderer::Create(std::vector<Paths::Point>(line_.nodes.begin(), line_.nodes.end()), 1.5f, 1,
                                        std::make_shared<Level2m>(), false);
    }

    RacingLine& line_ = SceneObject::Create("line").Add<RacingLine>();
    Transform& truck_ = SceneObject::Create("truck").GetTransform();
};

TEST_F(LineGuidesTest, ARibbonLeadsFromTheTruckOntoTheLine) {
    WaypointRenderer& ribbon = MakeRibbon();
    const MeshData& mesh = ribbon.Get<MeshFilter>()->SharedMesh()->Data();
    ribbon.RegenerateTrack();
    EXPECT_NEAR(mesh.uv2.back().x, 100, 0.1f);
    EXPECT_NEAR(mesh.uv.back().y, 100 / 3.f, 0.1f);
    EXPECT_GT(mesh.normals[0].y, 0.99f);

    for (const auto& [aside, joinsAt] : {std::pair{0.f, 22.f}, {10.f, 32.f}}) {
        ribbon.RegenerateGuidePath({5 + aside, 0, 20}, 40, 12, 20, 20);
        EXPECT_NEAR(ribbon.ConnectionPoint().z, joinsAt, 0.1f);
        EXPECT_LT(Distance((mesh.points[0] + mesh.points[1]) / 2, {5 + aside, 2.2f, 20}), 0.01f);
        EXPECT_NEAR(mesh.points.back().z, 60, 1.1f);
    }
}

TEST_F(LineGuidesTest, TheThrownLineLiesOnTheLineWhereverTheTruckIs) {
    auto& guide = SceneObject::Create("guide").Add<RacingLineSDFProjector>();
    guide.Initialize(&line_, &truck_);
    for (const Vec3 place : {Vec3{0, 0, 30}, Vec3{1.5f, 0, 30}, Vec3{12, 0, 60}}) {
        truck_.SetPosition(place);
        Run(0.3);
        const Texture& field = *guide.Get<Projector>()->thrown->Get<const Texture*>(Property("_MainTex"));
        const auto metresOff = [&](Vec3 point) {
            const Vec3 seen = guide.GetTransform().PointToLocal(point) / 50;
            return field.Sample({seen.x + 0.5f, seen.y + 0.5f}).r * 50;
        };
        EXPECT_NEAR(metresOff({5, 0, place.z + 10}), 0, 0.3f);
        EXPECT_NEAR(metresOff({9, 0, place.z + 10}), 4, 0.3f);
    }
}

TEST_F(LineGuidesTest, AllAreDrawnWithoutComplaint) {
    const Subscription listening = Log::Listen(
        ListenOn::AnyThread, [](const LogEntry& entry) { EXPECT_EQ(entry.kind, LogKind::Info) << entry.message; });
    Assets::Instantiate("Primitives/Plane");
    SceneObject::Create("camera").Add<Camera>().GetTransform().SetPose({0, 20, 0}, Quat::Euler({80, 0, 0}));
    MakeRibbon().RegenerateTrack();
    for (const TypeRecord* kind : {&RecordOf<RacingLineProjector>(), &RecordOf<RacingLineSDFProjector>(),
                                   &RecordOf<RacingLineSDFRenderer>(), &RecordOf<SimpleRacingLineProjector>()})
        static_cast<LineProjectorBase&>(SceneObject::Create("guide").Add(*kind)).Initialize(&line_, &truck_);
    Run(0.15);
}

}  // namespace
}  // namespace game
