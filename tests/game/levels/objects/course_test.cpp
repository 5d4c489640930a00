#include "engine/assets/preferences.h"
#include "engine/core/time.h"
#include "game/levels/objects/course/challenge_measure.h"
#include "game/levels/objects/course/lava.h"
#include "game/levels/objects/course/mode_options.h"
#include "game/levels/objects/course/start_checks.h"
#include "game/levels/objects/course/trigger_data.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

TEST_F(PropsTest, TriggersTellOfTrucksInTheOrderOfTheCourseAndNotOfProps) {
    std::vector<std::string> heard;
    const auto hear = [&](std::string what) {
        if (heard.empty() || heard.back() != what) heard.push_back(what);
    };
    const Transform& checkpoint = Put("Course/checkpoint", {0, 0, 15}).GetTransform();
    Put<ScoreZoneData>("Zones/score", {0, 0, 30}).pointsKey = "250";
    auto& restart = Put<RestartTriggerData>("Course/restart_area", {0, 0, 50});
    restart.triggerBehaviour = "Break";
    restart.ApplyPropertyChanges();
    Put("Course/finish", {0, 0, 75});
    const Subscription listening[] = {
        CheckpointTrigger::onHit.Add(
            [&](Transform& at, Collider&) { hear(&at == &checkpoint && !Time::InPhysicsStep() ? "checkpoint" : "?"); }),
        ScoreZoneData::scored.Add([&](int points, float, Transform&) { hear(std::to_string(points)); }),
        RestartTrigger::onHit.Add(
            [&](RestartTriggerBehaviour how) { hear(how == RestartTriggerBehaviour::Break ? "break" : "?"); }),
        FinishTrigger::onHit.Add([&](Collider&) { hear("finish"); })};

    for (const float north : {15.f, 30.f, 50.f, 75.f}) Put("Obstacles/crate", {3.8f, 0.5f, north});
    Run(1);
    EXPECT_TRUE(heard.empty());
    ASSERT_TRUE(DriveTo(NewTruck({-1, 0, 0}), 80));
    EXPECT_EQ(heard, (std::vector<std::string>{"checkpoint", "250", "break", "finish"}));
}

TEST_F(PropsTest, AFinishHasOneShapeAndOneMarker) {
    auto& finish = Put<FinishTriggerData>("Course/finish");
    const Ref<SceneObject> gantry = finish.currentMarker;
    for (const auto& [shape, active] : {std::pair{"Sphere", 1u}, {"Cube", 1u}, {"cube", 0u}}) {
        finish.shape = shape;
        finish.ApplyPropertyChanges();
        EXPECT_EQ(finish.GetAll<FinishTrigger>(Where::Below).size(), active) << shape;
    }
    Frame();
    EXPECT_TRUE(gantry);

    auto& copy = Instantiate(finish);
    Frame();
    EXPECT_EQ(copy.GetTransform().Children().size(), finish.GetTransform().Children().size());

    finish.markerPresetKey = "gone";
    finish.ApplyPropertyChanges();
    Frame();
    EXPECT_EQ(finish.markerPresetKey, "none");
    EXPECT_FALSE(gantry);
}

TEST_F(PropsTest, ChecksBlockASaveWhileTheStartIsBadlyPlaced) {
    Put("Course/finish", {100, 0, 0});
    SceneObject& lava = Put("Course/lava", {200, 0, 0});
    SceneObject& start = SceneObject::Create("Start");
    CourseChecker &ofFinish = start.Add<StartFinishOverlapChecker>(), &ofRestart = start.Add<StartRestartOverlapChecker>();
    auto& ofArea = start.Add<StartAboveLavaChecker>();
    ofArea.lavaCollider = lava.Get<BoxCollider>();

    const struct {
        Vec3 place;
        bool finish, restart, area;  // which of them are valid
    } cases[] = {{{0, 1, 0}, true, true, false},     {{110, 1, 0}, false, true, false}, {{112, 1, 0}, true, true, false},
                 {{100, 60, 0}, false, true, false}, {{200, 60, 0}, true, false, true}, {{210, 1, 0}, true, false, false}};
    for (const auto& [place, finish, restart, area] : cases) {
        start.GetTransform().SetPosition(place);
        for (CourseChecker* check : start.GetAll<CourseChecker>()) check->Validate();
        EXPECT_EQ(std::tuple(ofFinish.IsValid(), ofRestart.IsValid(), ofArea.IsValid()), std::tuple(finish, restart, area))
            << place.x;
        EXPECT_EQ(SaveBlocker::All().size(), std::size_t(!finish + !restart + !area));
    }

    auto& onLava = Put<FinishTriggerOverlapChecker>("Course/finish", {200, 0, 12});
    Frame();
    EXPECT_TRUE(onLava.IsBlocking());
}

TEST_F(PropsTest, LavaHoldsATruckUntilItIsLiftedOut) {
    TruckRoot& truck = NewTruck();
    const float drag = truck.chassis->Drag();
    const int layer = truck.front->GetObject().Layer();
    Put("Course/lava", {0, 0, 25}), Put("Course/lava", {0, 0, 27});
    EXPECT_FALSE(DriveTo(truck, 30, 4));
    EXPECT_LT(truck.veloKmh, 15);
    EXPECT_EQ(truck.front->GetObject().Layer(), Layers::Index("Truck"));

    truck.inputController->throttle = 0;
    truck.Respawn({100, 1, 0}, {}, false);
    Run(0.2);
    EXPECT_EQ(truck.chassis->Drag(), drag);
    EXPECT_EQ(truck.front->GetObject().Layer(), layer);
}

TEST_F(PropsTest, LavaRisesDuringARunOnly) {
    SceneObject& floor = SceneObject::Create("Floor");
    floor.SetActive(false);
    auto& lava = floor.Add<LavaData>();
    lava.lava = &SceneObject::Create("Lava", &floor.GetTransform()).GetTransform();
    floor.SetActive(true);
    lava.SetRisingSpeed(0.5f);
    Run(2);
    EXPECT_NEAR(lava.lava->Position().y, 1, 0.02f);
    EndRun();
    EXPECT_NEAR(lava.lava->Position().y, 0, 0.02f);
}

TEST_F(PropsTest, AChallengeZoneMeasuresAJump) {
    const struct {
        ChallengeType type;
        float least, most;
    } cases[] = {{ChallengeType::PeakHeight, 4, 14},
                 {ChallengeType::JumpDistance, 15, 70},
                 {ChallengeType::TopSpeed, 50, 130},
                 {ChallengeType::LongestAirtime, 1, 3.5f},
                 {ChallengeType::DistanceTravelled, 118, 128},
                 {ChallengeType::HardestLanding, 7, 18},
                 {ChallengeType(9), 0, 0}};
    std::vector<ChallengeMeasureData*> zones;
    for (std::size_t i = 0; i < std::size(cases); i++) {
        zones.push_back(&Put<ChallengeMeasureData>("Zones/challenge", {0, 0, 75}));
        zones[i]->GetTransform().SetLocalScale({1, 1, 3});
    }
    Put("Ramps/kicker", {0, 0, 35});
    TruckRoot& truck = NewTruck();
    ASSERT_TRUE(DriveTo(truck, 145, 12, [&] {
        // With the throttle pressed in the air, it would turn over.
        truck.inputController->throttle = truck.GetTransform().Position().y < 2;
        for (std::size_t i = 0; i < zones.size(); i++)
            if (zones[i]->IsPlayerInside(&truck)) zones[i]->Sample(truck, cases[i].type);
    }));
    for (std::size_t i = 0; i < zones.size(); i++) {
        const float result = ChallengeMetrics::IsSum(cases[i].type) ? zones[i]->Accumulated() : zones[i]->Best();
        EXPECT_TRUE(result >= cases[i].least && result <= cases[i].most)
            << ChallengeMetrics::Label(cases[i].type) << " " << result;
    }
}

TEST_F(PropsTest, TheChosenLaneReachesThePreferencesAndTheRace) {
    auto& options = SceneObject::Create("Options").Add<DragraceModeOptions>();
    options.SetModeOptionOne(true);
    options.SetModeOptiontwo(true);
    Run(0.1);
    EXPECT_EQ(std::pair(Preferences::Int("LeftSideLane"), Preferences::Int("RightSideLane")), std::pair(0, 1));

    DestroyNow(&options.GetObject());
    const ModeOptionsData* const chosen = ModeOptionsCache::GetPersistentData("DRAGRACE");
    ASSERT_TRUE(chosen);
    EXPECT_FALSE(chosen->GetProperty("DragModeOptionOne", true));
    // The stored value isn't a number, so the default is returned.
    EXPECT_EQ(chosen->GetProperty("DragModeOptiontwo", 7), 7);
}

}  // namespace game
