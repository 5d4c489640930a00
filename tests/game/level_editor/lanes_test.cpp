#include "engine/physics/collider.h"
#include "engine/scene/layers.h"
#include "game/editor/play_mode.h"
#include "game/levels/environment/environment_data.h"
#include "game/levels/environment/level_edge.h"
#include "game/modes/levels/edit_track_runner.h"
#include "tests/game/level_editor/editor_fixture.h"

namespace game {
namespace {

TEST(GatesTest, CheckpointsFallOnEverySecondNodeBetweenTheGates) {
    SplineCatmullRom spline;
    for (int i = 0; i < 16; i++) spline.controlPoints.push_back({0, 1, 10.f * float(i)});
    const auto drawn = [&](GatePlaces places) {
        places.HoldStart();
        places.HoldFinish(spline.Count());
        std::string text;
        for (const TrackNode& node : MakeNodes(spline, places, 20))
            text += node.isFinishLine ? 'F' : node.isSplit ? 'S' : node.isCheckpoint ? 'c' : node.isStartLine ? '>' : '.';
        return text;
    };
    EXPECT_EQ(drawn({0.2f, 2, 5, 9}), ".>.S.cS.c.F.....");
    EXPECT_EQ(drawn({9, 7, 9, 99}), ".....c.cS.S.c.F.");
    EXPECT_EQ(drawn({-1e9f, -5, 1e30f, 3}), "S>c.c.c.c.c.c.cF");  // such values can come from a stranger's level
}

TEST(SplineTest, RunsThroughItsInnerPoints) {
    const SplineCatmullRom spline{{{0, 0, 0}, {0, 0, 10}, {0, 0, 20}, {0, 0, 30}}};
    EXPECT_EQ(spline.GetPoint(0.5f), Vec3(0, 0, 15));
    EXPECT_EQ(spline.GetPoint(3.5f), Vec3(0, 0, 30));
    EXPECT_EQ(spline.GetPoint(0, true), Vec3());
    EXPECT_EQ(spline.Length(), 20);
}

// Two lanes in an empty level.
class LaneEditingTest : public EditorTest {
protected:
    LaneEditingTest() {
        Open(Template("Empty Field"));
        one_ = &MakeLane("1", {0, 0, -80}), two_ = &MakeLane("2", {12, 0, -80});
        two_->pairedRacingLine = one_;
    }
    static RacingLineData& MakeLane(std::string id, Vec3 at) {
        auto& lane = Assets::Instantiate<RacingLineData>("RuntimeEditor/Lanes/lane");
        lane.Get<RuntimeEditableEntity>()->predefinedObjectId = lane.dataGUID = "test_lane" + id;
        lane.GetTransform().SetPosition(at);
        return lane;
    }
    // Drives straight ahead, and then more and more to the right.
    void RecordBend() {
        Transform& truck = SceneObject::Create("truck").GetTransform();
        one_->splineRecorder->StartRecording(truck);
        for (float z = 0; z < 100; z += 2) {
            truck.SetPosition(one_->GetTransform().Position() + Vec3{z * z / 400, 1, z});
            Frame();
        }
        one_->splineRecorder->StopRecording();
    }
    static Vec3 NodeOf(const Ref<RacingLineData>& lane, int index) { return lane->RacingLine()->nodes.at(index).position; }
    static void Move(SceneObject& object, Vec3 by, float turn = 0) {
        const TransformState before = TransformState::Create(object.GetTransform());
        object.GetTransform().SetPose(before.position + by, Quat::Euler({0, turn, 0}) * before.rotation);
        UndoManager::PushAction(TransformModificationCommand::Create(object, before));
        Frame();
    }

    Ref<RacingLineData> one_, two_;
};

TEST_F(LaneEditingTest, ALineIsDrivenAndLeavingKeepsTheOldOne) {
    auto& runner = Assets::Instantiate<EditTrackModeRunner>("RuntimeEditor/Lanes/recorder");
    runner.mode = Find::First<GameModeData>();
    const auto drive = [&] {
        runner.RecordTrack(*one_);
        Run(0.5);
        for (int frame = 0; frame < 600 && Truck().GetTransform().Position().z < -15; frame++) {
            for (Body* body : Truck().GetAll<Body>(Where::Below)) body->SetVelocity({0, 0, 30});
            Frame();
        }
    };
    drive();
    runner.display->Root()->Find<doc::Button>("finish_recording")->clicked.Raise();
    Run(0.1);
    EXPECT_FALSE(RuntimeEditorPlayMode::IsPlayModeActive());
    EXPECT_NEAR(one_->TrackLength(), 70, 11);
    EXPECT_EQ(one_->GetMinSplits().size(), 4u);  // the last part is the way behind the finish

    const auto recorded = Listing();
    drive();
    RuntimeEditorPlayMode::ExitPlayMode();
    Run(0.1);
    EXPECT_EQ(Listing(), recorded);
    EXPECT_FALSE(one_->GetTransform().Find("Gates")->Children().empty());
    UndoManager::Undo();
    EXPECT_FALSE(one_->DragLineCreated() || one_->RacingLine() || UndoManager::CanUndo());
    EXPECT_EQ(complaints_, std::vector<std::string>());
}

TEST_F(LaneEditingTest, ReversingTakesPointsBack) {
    auto& body = SceneObject::Create("truck").Add<Body>();
    SplineRecorderSession session(10, body.GetTransform());
    const auto goTo = [&](float z, float speed) {
        body.GetTransform().SetPosition({0, 0, z});
        body.SetVelocity({0, 0, speed});
        for (int frame = 0; frame < 9; frame++) session.UpdateRecording();
        return session.RecordedPoints().Count();
    };
    EXPECT_EQ(goTo(0, -1), 0);
    EXPECT_EQ(goTo(0, 0), 2);
    EXPECT_EQ(goTo(35, 5), 5);
    EXPECT_EQ(goTo(15, -5), 3);
    EXPECT_EQ(goTo(-50, -5), 2);
}

TEST_F(LaneEditingTest, EveryEditOfALineIsUndoneAndRedoneInOrder) {
    std::vector<std::vector<Vec3>> history{{}};
    const auto points = [&] {
        std::vector<Vec3> all;
        for (const auto& lane : {one_, two_})
            if (lane->RacingLine())
                for (const TrackNode& node : lane->RacingLine()->nodes) all.push_back(node.position);
        return all;
    };
    const auto expectAt = [&](std::size_t step) {
        Frame();
        ASSERT_EQ(points().size(), history[step].size()) << step;
        for (std::size_t i = 0; i < history[step].size(); i++)
            EXPECT_LT(Distance(points()[i], history[step][i]), 0.02f) << step;
    };
    RecordBend();
    history.push_back(points());
    const Vec3 fifth = NodeOf(one_, 5);
    Move(one_->GetTransform().Find("Nodes/Node_5")->GetObject(), {3, 0, 0});
    EXPECT_NEAR(NodeOf(one_, 5).x, fifth.x + 3, 0.01f);
    history.push_back(points());
    Move(two_->GetObject(), {}, 40);
    history.push_back(points());
    two_->CopyRacingLine(true);
    EXPECT_NEAR(NodeOf(two_, 8).x - 12, -NodeOf(one_, 8).x, 0.01f);
    EXPECT_EQ(two_->TrackLength(), one_->TrackLength());
    history.push_back(points());
    Move(two_->GetObject(), {5, 0, 0}, 90);
    EXPECT_GT(NodeOf(two_, 8).x, 70);
    history.push_back(points());

    for (std::size_t step = history.size() - 1; step-- > 0;) UndoManager::Undo(), expectAt(step);
    for (std::size_t step = 1; step < history.size(); step++) UndoManager::Redo(), expectAt(step);
}

TEST_F(LaneEditingTest, GatesStandOnTheGroundWhateverIsBuiltOrDeletedThere) {
    RecordBend();
    const Transform& gate = *one_->GetTransform().Find("Gates")->Children().back();
    const auto heightOnceEdited = [&] {
        Move(two_->GetObject(), {1, 0, 0});
        Frame();
        return gate.Position().y;
    };
    EXPECT_NEAR(heightOnceEdited(), 0, 0.1f);
    SceneObject& hill = SceneObject::Create("hill");
    hill.SetLayer(engine::Layers::Index("Ground"));
    hill.GetTransform().SetPosition({gate.Position().x, 1, gate.Position().z});
    hill.Add<BoxCollider>().SetSize({20, 4, 20});
    EXPECT_NEAR(heightOnceEdited(), 3, 0.1f);
    DestroyNow(&hill);
    EXPECT_NEAR(heightOnceEdited(), 0, 0.1f);
}

TEST_F(LaneEditingTest, ALineAndItsLandscapeAreSavedWithTheLevel) {
    auto& environment = *Find::First<EnvironmentData>();
    environment.sceneryKey = "desert";
    environment.ResetGroundToScenery();
    RecordBend();
    Move(one_->GetObject(), {20, 0, 0}, 30);
    const Vec3 fifth = NodeOf(one_, 5);
    const Bytes saved = Save();

    environment.sceneryKey = "mountain", environment.groundKey = "Mud";
    DestroyNow(&one_->GetObject());
    one_ = &MakeLane("1", {});
    Finish(SceneEditData::FromBytes(saved).sceneEntityData.LoadEntitiesToScene());
    Run(0.1);
    EXPECT_LT(Distance(NodeOf(one_, 5), fifth), 0.02f);
    ASSERT_EQ(Find::All<GroundData>().size(), 1u);
    EXPECT_TRUE(Find::First<GroundData>()->Name().starts_with("desert"));
    EXPECT_EQ(Find::First<GroundData>()->groundRenderer->Get<Surface>()->surface, SurfaceType::Sand);

    const std::vector<Vec3> endless{{}, {0, 0, 10}, {0, 0, 20}, {0, 0, 1e9f}, {}};
    SerializationHelper::LoadDataFromPropertyMaps(one_->GetObject(), {{one_->DataGuid(), {{"EditorSplineData", endless}}}});
    EXPECT_FALSE(one_->RacingLine());
}

// A barrier around it would consist of a billion pieces.
TEST_F(LaneEditingTest, SomethingMillionsOfKilometresAwayLiesBeyondTheBarrier) {
    const auto end = [] { return Find::First<LevelEdge>()->Within({1e10f, 0, 0}).x; };
    one_->GetTransform().SetPosition({900, 0, 0});
    Run(1.5);
    EXPECT_GT(end(), 900);
    one_->GetTransform().SetPosition({4e9f, 0, 0});
    Run(1.5);
    EXPECT_LT(end(), 20'000);
}

}  // namespace
}  // namespace game
