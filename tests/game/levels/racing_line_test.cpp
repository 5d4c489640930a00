#include "game/driving/racingline/racing_line.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/racingline/speed_profile.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;
using namespace game;

namespace game {

TEST(PathOfPoints, FindsPlacesByDistanceAndFromBeside) {
    const Paths::Point square[] = {{{0, 0, 0}}, {{0, 0, 25}}, {{25, 0, 25}}, {{25, 0, 0}}};
    const Paths::Path loop(square, true, 1), open(square, false, 1), lonely(std::span(square).first(1), false, 1);
    EXPECT_NEAR(loop.Length(), 100, 0.001);
    EXPECT_NEAR(loop.AddDistanceLooped(loop.GetPointOnSpline(90.f), 25).distanceAlong, 15, 0.001);
    EXPECT_EQ(open.AddDistanceLooped(open.GetPointOnSpline(70.f), 25).closestPoint, square[3].position);
    EXPECT_EQ(open.GetPointOnSpline(-5.f).distanceAlong, 0);
    EXPECT_NEAR(open.GetPointOnSpline(Vec3{11.3f, 0, 28}).distanceAlong, 36.3f, 0.001);
    EXPECT_NEAR(open.GetPointOnSpline(Vec3{20, 0, 5}, 0, 10, 10).distanceAlong, 5, 0.001) << "not the nearer way back";
    EXPECT_EQ(lonely.GetPointOnSpline(Vec3{3, 0, 3}).distanceAlong, 0);
}

class RacingLineTest : public TruckTest {
protected:
    // A racing line through these points on the ground, given as x and z.
    static RacingLine& LineThrough(std::span<const Vec2> points) {
        auto& line = SceneObject::Create("Line").Add<RacingLine>();
        for (const Vec2 point : points) line.nodes.push_back({{{point.x, 1, point.y}}});
        line.RegenerateTrack();
        line.RegenerateTrack();  // the second time makes it a smooth curve
        return line;
    }
    static RacingLine& Straight(float x, int metres) {
        std::vector<Vec2> points;
        for (int z = 0; z <= metres; z += 10) points.push_back({x, float(z)});
        return LineThrough(points);
    }
    static RacingLine& Hairpin() {
        std::vector<Vec2> points;
        for (int z = 0; z < 100; z += 10) points.push_back({0, float(z)});
        for (int turn = 0; turn <= 180; turn += 30)
            points.push_back({20 - 20 * std::cos(turn * kRadians), 100 + 20 * std::sin(turn * kRadians)});
        for (int z = 90; z >= 0; z -= 10) points.push_back({40, float(z)});
        return LineThrough(points);
    }
    static void Gate(TrackNode& node, bool TrackNode::* kind) {
        node.*kind = true;
        node.checkpointWidth = 9;
        node.leftDist = node.rightDist = 5;
    }
    static void Block(Vec3 centre, Vec3 size, Vec3 turn = {}) {
        SceneObject& block = SceneObject::Create("Block");
        block.SetLayer(Layers::Index("Ground"));
        block.GetTransform().SetPose(centre, Quat::Euler(turn));
        block.Add<BoxCollider>().SetSize(size);
    }
    static InputAIStateMachine& Computer(TruckRoot& truck, RacingLine& line) {
        const auto driver = std::make_shared<InputAIStateMachine>();
        truck.AddController(driver);
        driver->Initialise(truck, line, line, line.Path().Length());
        driver->isInit = true;
        return *driver;
    }

    static constexpr Abilities kCan{.topSpeed = 30, .lateralGrip = 16, .accel = 5, .brakeDecel = 8, .minTurnRadius = 8};
};

TEST_F(RacingLineTest, RoomEndsAtWallsGatesAndTheOtherLane) {
    Block({6.7f, 2, 40}, {1, 4, 40});
    Block({-7.8f, 1, 40}, {6, 2, 40});
    RacingLine &line = Straight(0, 200), &neighbour = Straight(8, 200);
    Gate(line.nodes[15], &TrackNode::isSplit);
    line.MeasureTrackWidth(nullptr);
    neighbour.MeasureTrackWidth(&line);
    EXPECT_NEAR(line.CorridorRight(40), 2.3f, 0.01);
    EXPECT_NEAR(line.CorridorLeft(40), 0.8f, 0.01);
    EXPECT_NEAR(line.CorridorLeft(110), 14.8f, 0.01);
    EXPECT_NEAR(line.CorridorLeft(150), 1.8f, 0.01);
    EXPECT_EQ(line.CorridorLeft(0), 0);
    EXPECT_NEAR(neighbour.CorridorLeft(110), 0.3f, 0.01);
}

TEST_F(RacingLineTest, LooksAheadUpToTheEndOrRoundAndEndsAtTheFinish) {
    RacingLine& line = Straight(0, 100);
    line.nodes[8].isFinishLine = true;
    EXPECT_NEAR(line.GetLookAheadPoint({3, 1, 40}, 10).z, 55, 0.1);
    EXPECT_NEAR(line.GetLookAheadPoint({3, 1, 95}, 10).z, 100, 0.1);
    EXPECT_NEAR(line.GetPreFinishLinePath(false).Length(), 80, 0.1);
    line.looped = true;
    line.RegenerateTrack();
    const Vec3 here{0, 1, 50};
    EXPECT_LT(Distance(line.GetLookAheadPoint(here, line.Path().Length()), line.GetLookAheadPoint(here, 0)), 0.1);
}

TEST_F(RacingLineTest, ARespawnPassesNoGate) {
    Block({20, -0.5f, 60}, {200, 1, 300});
    RacingLine& line = Hairpin();
    constexpr int kFirst = 5, kNext = 13;  // the points before the hairpin and in it
    for (const int gate : {kFirst, kNext}) Gate(line.nodes[gate], &TrackNode::isCheckpoint);
    const Vec3 beyond{42, 1, 40};
    EXPECT_LT(Distance(line.GetClosestRespawnPoint(beyond).position, beyond), 3) << "nobody races";
    line.currentCheckpoint = kNext;
    const auto past = [&](Vec3 place) { return line.Path().GetPointOnSpline(place).distanceAlong; };
    EXPECT_LT(past(line.GetClosestRespawnPoint(beyond).position), past(line.nodes[kNext].position) - 9);
    EXPECT_GE(past(line.GetClosestRespawnPoint({0, 1, 0}).position), past(line.nodes[kFirst].position) - 0.1f)
        << "what was driven stays";
}

TEST_F(RacingLineTest, APlanWidensABendAndBrakesForIt) {
    RacingLine& line = Hairpin();
    for (TrackNode& node : line.nodes) node.trackLeft = node.trackRight = 5;
    const std::vector<float> offsets = PlanOffsets(line, kCan);
    const SpeedProfile planned(line, kCan, offsets, {4, 1, 9.81f}),
        plain(line, kCan, std::vector<float>(offsets.size()), {4, 1, 9.81f});
    EXPECT_LE(std::ranges::max(offsets, {}, [](float x) { return std::abs(x); }), 5);
    EXPECT_NEAR(std::ranges::min(plain.speeds), std::sqrt(16 * 20.f), 1.5);
    EXPECT_LT(planned.arc.back(), plain.arc.back());
    EXPECT_EQ(plain.speeds[10], 30);
    EXPECT_LT(plain.speeds[85], 27);
}

TEST_F(RacingLineTest, ARampBeforeABendIsTakenSlowly) {
    Block({0, 0, 65}, {20, 2, 12}, {-20, 0, 0});
    RacingLine& line = Hairpin();
    const std::vector<float> straightOn(line.InterpolatedPoints().size());
    const SpeedProfile profile(line, kCan, straightOn, {4, 1, 9.81f});
    ASSERT_EQ(profile.lips.size(), 1u);
    EXPECT_NEAR(profile.arc[profile.lips[0]], 70, 1.5);
    EXPECT_LT(profile.speeds[profile.lips[0]], 22) << "or it flies beyond the bend";
}

TEST_F(RacingLineTest, GatesCountInTheirOrder) {
    RacingLine& line = Straight(0, 200);
    Gate(line.nodes[5], &TrackNode::isSplit);
    Gate(line.nodes[10], &TrackNode::isSplit);
    Gate(line.nodes[15], &TrackNode::isFinishLine);
    TruckRoot& truck = NewTruck();
    std::vector<int> reached;
    const CheckpointSetup referee(line, truck, [&](int node) { reached.push_back(node); }, float(Time::Now()));
    const auto visit = [&](float z) {
        Run(1);
        truck.MoveToGround({0, 1, z}, {});
        Run(0.1);
    };
    for (const float z : {48.f, 103.f, 153.f}) visit(z);
    EXPECT_TRUE(reached.empty()) << "short of the first, and past the others";
    EXPECT_NEAR(CountedWay(line, 153), 50, 0.5) << "who missed a gate does not lead by driving on";
    for (const float z : {53.f, 103.f, 153.f}) visit(z);
    EXPECT_EQ(reached, (std::vector{5, 10, 15}));
    EXPECT_TRUE(line.finished);
    EXPECT_EQ(CountedWay(line, 180), 180);
    EXPECT_NEAR(line.nodes[5].checkpointSplitSpan, 4.3, 0.1);
    EXPECT_NEAR(line.nodes[15].checkpointSplitSpan, 1.1, 0.05);
}

TEST_F(RacingLineTest, AGateIsMissedAsSoonAsItLiesBehind) {
    RacingLine& line = Straight(0, 200);
    Gate(line.nodes[5], &TrackNode::isSplit);
    TruckRoot& truck = NewTruck();
    const auto misses = [&](float x, float z) {
        truck.MoveToGround({x, 1, z}, {});
        Run(0.1);
        return HasMissedGate(line, 5, *truck.chassis->Get<Collider>(Where::Below));
    };
    EXPECT_FALSE(misses(20, 45)) << "not yet";
    EXPECT_FALSE(misses(0, 53)) << "it is in the gate";
    EXPECT_TRUE(misses(20, 70));
    EXPECT_FALSE(misses(20, 45)) << "it has come back";
}

// The gates have the same positions as at the end of the first arena's lane.
TEST_F(RacingLineTest, WhoCutsTheCornerBeforeTheFinishHasNotFinished) {
    constexpr Vec2 kPoints[] = {{56, -29}, {67, -14}, {71.4f, 3.6f}, {69, 14}, {62.2f, 23.1f}, {50, 31}};
    RacingLine& line = LineThrough(kPoints);
    Gate(line.nodes[2], &TrackNode::isSplit);
    Gate(line.nodes[4], &TrackNode::isFinishLine);
    TruckRoot& truck = NewTruck();
    const CheckpointSetup referee(line, truck, {}, float(Time::Now()));
    const auto visit = [&](Vec3 place) {
        truck.MoveToGround(place, {});
        Run(0.1);
    };
    visit({58, 1, 20});
    EXPECT_EQ(line.currentCheckpoint, 2);
    visit({71, 1, 8});
    visit({58, 1, 26});
    EXPECT_TRUE(line.finished);
}

TEST_F(RacingLineTest, AComputerDrivesRoundAHairpinAndPastAParkedTruck) {
    RacingLine& line = Hairpin();
    Gate(line.nodes[24], &TrackNode::isFinishLine);
    TruckRoot &truck = NewTruck(), &parked = NewTruck({0, 0, 70});
    Computer(truck, line);
    const CheckpointSetup referee(line, truck, {}, 0);
    const double before = truck.respawnTime;
    for (int second = 0; second < 25 && !line.finished; second++) Run(1);
    EXPECT_TRUE(line.finished);
    EXPECT_EQ(truck.respawnTime, before);
    EXPECT_LT(FlatDistance(parked.GetTransform().Position(), {0, 0, 70}), 3) << "he may brush it, not ram it";
}

TEST_F(RacingLineTest, AComputerOnHisRoofGetsGoingAgain) {
    RacingLine& line = Straight(0, 200);
    Gate(line.nodes[15], &TrackNode::isFinishLine);
    TruckRoot& truck = NewTruck();
    truck.MoveTo({0, 4, 20}, Quat::Euler({0, 90, 180}));
    Computer(truck, line);
    const CheckpointSetup referee(line, truck, {}, 0);
    for (int second = 0; second < 25 && !line.finished; second++) Run(1);
    EXPECT_TRUE(line.finished);
}

}  // namespace game
