#include "engine/physics/flock.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "engine/ui/sprite/label.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/scopes/plot_data.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/events/tagged_events.h"
#include "game/levels/objects/effects/firework.h"
#include "game/levels/objects/effects/particle_data.h"
#include "game/levels/objects/fillers/fillers.h"
#include "game/levels/objects/lights/light_show_prop.h"
#include "game/levels/objects/moving/flock_data.h"
#include "game/levels/objects/scenery/jump_data.h"
#include "game/levels/objects/scenery/small_scenery.h"
#include "game/levels/objects/scenery/stadium_data.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;
using namespace game;

namespace game {

TEST_F(PropsTest, RampsThatLookLikeJumpsSendATruckFlying) {
    for (const char* ramp : {"Ramps/kicker_small", "Ramps/kicker", "Ramps/kicker_big", "Ramps/table_top", "Ramps/double",
                             "Ramps/step_up", "Ramps/spine", "Stunts/steel_ramp", "Stunts/mega_ramp"}) {
        SceneObject& prop = Put(ramp, {0, 0, 50});
        const float top = prop.Get<Collider>()->WorldBounds().Max().y;
        TruckRoot& truck = NewTruck();
        float highest = 0;
        const auto letGoInTheAir = [&] {  // or most would land on their roof
            const float height = truck.GetTransform().Position().y;
            truck.inputController->throttle = height < top + 1 ? 1 : 0;
            highest = std::max(highest, height);
        };
        EXPECT_TRUE(DriveTo(truck, 85, 9, letGoInTheAir)) << ramp;
        EXPECT_GT(highest, top + 1.5f) << ramp;
        DestroyNow(&truck.GetObject()), DestroyNow(&prop);
    }
}

TEST_F(PropsTest, ARampFeelsLikeItsTextureAndCanBeMadeAGhost) {
    auto& jump = Put<JumpData>("Ramps/kicker");
    const auto feels = [&](std::string key) {
        jump.mainTextureKey = std::move(key);
        jump.ApplyPropertyChanges();
        return jump.GetSurfaceData({}).type;
    };
    EXPECT_EQ(feels("Snow"), SurfaceType::Snow);
    EXPECT_EQ(feels("gone"), SurfaceType::Dirt);
    EXPECT_EQ(jump.mainTextureKey, "OutsideTrackB");

    for (const bool ghost : {true, false}) {
        SerializationHelper::LoadDataFromPropertyMaps(jump.GetObject(), {{"jump_data", {{"disableColliders", ghost}}}});
        EXPECT_EQ(jump.Get<Collider>()->Enabled(), !ghost);
    }
}

TEST_F(PropsTest, AFireworkGoesOffByItsCondition) {
    const struct {
        const char *condition, *event;
        int byTruck, byEvent;
    } cases[] = {{"Vicinity", "Vicinity", 1, 0},
                 {"nonsense", "nonsense", 1, 0},
                 {"Overtime", "Overtime", 0, 1},
                 {"FreestyleEnd", "Overtime", 0, 0},
                 {"Timer", "Timer", 0, 2},
                 {"ObjectCollision", "ObjectCollision", 0, 0},
                 {"FireworkVicinityTrigger", "FireworkVicinityTrigger", 0, 0}};
    for (const auto& [condition, event, byTruck, byEvent] : cases) {
        auto& firework = Put<FireworkData>("Effects/firework", {6, 0, 12});
        firework.fireworkTriggerKey = condition;
        firework.ApplyPropertyChanges();
        int fired = 0;
        const Subscription listening = firework.fired.Add([&] { fired++; });
        TruckRoot& truck = NewTruck();
        DriveTo(truck, 25);
        DestroyNow(&truck.GetObject());
        EXPECT_EQ(std::exchange(fired, 0), byTruck) << condition;

        TaggedEvents::Invoke("FireworkTrigger", event);
        Run(10.5);
        EXPECT_EQ(std::exchange(fired, 0), byEvent) << condition;
        EndRun();
        Run(10.5);
        EXPECT_EQ(fired, 0) << condition;
        DestroyNow(&firework.GetObject());
    }
}

TEST_F(PropsTest, AFireworkThatIsLinkedFollowsTheNextToLink) {
    Put<FireworkData>("Effects/firework").fireworkTriggerKey = "FireworkVicinityTrigger";
    Find::First<FireworkData>()->ApplyPropertyChanges();
    int fired = 0;
    const Subscription listening = Put<FireworkData>("Effects/firework", {15, 0, 0}).fired.Add([&] { fired++; });
    Run(2);
    Put("Effects/firework", {-15, 0, 0});
    Run(0.9);
    EXPECT_EQ(fired, 0);
    Run(0.3);
    EXPECT_EQ(fired, 1);
}

TEST_F(PropsTest, EveryKindOfFireworkShowsSomethingAndEnds) {
    auto& firework = Put<FireworkData>("Effects/firework");
    const auto living = [&] {
        std::size_t count = 0;
        for (const ParticleSystem* system : firework.GetAll<ParticleSystem>(Where::Below))
            count += system->Particles().size();
        return count;
    };
    for (const std::string& kind : firework.fireworkType->Keys()) {
        firework.fireworkObjectKey = kind;
        firework.ApplyPropertyChanges();
        Run(0.5);
        EXPECT_EQ(living(), 0u) << kind;
        firework.Fire();
        Run(1.4);
        EXPECT_GT(living(), 100u) << kind;
        Run(6);
        EXPECT_EQ(living(), 0u) << kind;
    }
}

TEST_F(PropsTest, AnEffectThinsOutWithDistanceAndACopyScalesNothingTwice) {
    Transform& camera = SceneObject::Create("Camera").Add<Camera>().GetTransform();
    auto& smoke = Put<ParticleSystemData>("Effects/smoke");
    const float authored = smoke.mainParticleSystem->Settings().rate.high;
    smoke.intensity = 2;
    smoke.ApplyPropertyChanges();
    EXPECT_EQ(Instantiate(smoke).mainParticleSystem->Settings().rate.high, 2 * authored);

    for (const auto& [distance, share] : {std::pair{0.f, 1.f}, {120.f, 0.5f}, {181.f, 0.f}, {150.f, 0.25f}}) {
        camera.SetPosition({3 + distance, 5, 0});
        Run(0.3);
        EXPECT_EQ(smoke.mainParticleSystem->Playing(), share > 0) << distance;
        if (share > 0) EXPECT_NEAR(smoke.mainParticleSystem->Settings().rate.high, 2 * authored * share, 0.01f) << distance;
    }
}

TEST_F(PropsTest, SnowFallsAroundTheCameraOnly) {
    Transform& camera = SceneObject::Create("Camera").Add<Camera>().GetTransform();
    camera.SetPosition({95, 5, -20});
    const ParticleSystem& flakes = Put<ParticleSystem>("Effects/snow");
    Run(0.5);
    ASSERT_GT(flakes.Particles().size(), 1000u);
    // The flakes stay inside the zone's box, apart from some metres because of the wind.
    const Bounds square{{60, 12, -20}, {50, 30, 50}};
    EXPECT_TRUE(
        std::ranges::all_of(flakes.Particles(), [&](const Particle& flake) { return square.Contains(flake.place); }));
}

TEST_F(PropsTest, EffectsBeyondAllMeasureStayEmpty) {
    const auto isEmpty = [] { return Put<ParticleSystem>("Effects/rain").Particles().empty(); };
    EXPECT_FALSE(isEmpty());
    int count = 1;
    while (count < 100 && !isEmpty()) count++;
    EXPECT_GT(count, 10);
    EXPECT_LT(count, 100);
}

TEST_F(PropsTest, APreviewRunsWhileThePropIsSelected) {
    auto& birds = Put<FlockData>("Nature/birds");
    const auto editing = Timescale::Set(0);
    Frame();
    birds.flock->RemoveAll();
    const auto flying = [&] { return Run(0.5), birds.flock->GetTransform().Children().size(); };
    birds.StartPreview();
    EXPECT_EQ(flying(), 0u);
    Selection::SelectObject(&birds.GetObject());
    birds.StartPreview();
    EXPECT_EQ(flying(), 14u);
    Selection::ClearSelection();
    EXPECT_FALSE(birds.IsPreviewing());
}

TEST_F(PropsTest, AFillerBridgesTheGapBetweenTwoBlocksAndIsNothingInTheOpen) {
    const auto heightAt = [](float east) { return Physics::Raycast({{east, 9, 0}, -Vec3::Up()})->point.y; };
    Put("Blocks/block", {-8, 0, 0}), Put("Blocks/block", {8, 0, 0});
    EXPECT_TRUE(Put<GapFiller>("Blocks/gap_filler").generationSuccessful);
    EXPECT_NEAR(heightAt(1), 2, 0.01f);
    EXPECT_FALSE(Put<GapFiller>("Blocks/gap_filler", {100, 0, 0}).generationSuccessful);
    EXPECT_NEAR(heightAt(101), 0, 0.01f);
}

TEST_F(PropsTest, WhatAFillerWorksOutAnewIsNobodysChangeToAWorld) {
    const auto build = [](const char* prop, Vec3 at) -> SceneObject& {
        SceneObject& object = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(prop));
        object.GetTransform().SetPosition(at);
        return object;
    };
    BuildSceneScopes::MarkLoadedAsBaseContent();
    SceneObject& block = build("Props/Blocks/block", {-8, 0, 0});
    build("Props/Blocks/block", {8, 0, 0});
    auto& filler = *build("Props/Blocks/gap_filler", {}).Get<GapFiller>(Where::Below);
    filler.OnDataLoadCompleted(true);
    ASSERT_EQ(BuildSceneScopes::TakeLocalChanges().size(), 3);

    block.GetTransform().SetPosition({-9, 0, 0});
    const std::vector<Vec3> before = filler.points;
    filler.OnDataLoadCompleted(true);
    ASSERT_NE(filler.points, before);
    EXPECT_EQ(BuildSceneScopes::TakeLocalChanges().size(), 1) << "the block alone";
}

TEST_F(PropsTest, SignsShowWhatIsWrittenButNotWhatOffends) {
    auto& letters = Put<Text3DData>("Signs/letters");
    const auto blocked = [] { return Physics::Raycast({{0, 2, -9}, Vec3::Forward()}, 20).has_value(); };
    letters.SetText("I");
    EXPECT_TRUE(blocked());
    letters.SetText("O");
    EXPECT_FALSE(blocked());
    letters.SetText("");
    EXPECT_FALSE(blocked());

    letters.text = "Oh  S.H.I.T!\nshitake";
    letters.FilterProfanity();
    EXPECT_TRUE(letters.text.starts_with("Oh ") && letters.text.ends_with(" shitake") && !letters.text.contains("S.H"));

    EXPECT_EQ(StadiumData::Encode("01:2 az"), (std::vector<uint8_t>{0, 1, 2, 36, 10, 35}));
    EXPECT_EQ(StadiumData::Encode(std::string(99, 'A')).size(), 64u);
}

TEST_F(PropsTest, SolidLettersOfAllSignsHaveOneBudget) {
    const auto isBuilt = [](const Text3DData& sign) { return !sign.textMesh->SharedMesh()->Data().points.empty(); };
    Text3DData* signs[18];
    for (Text3DData*& sign : signs) sign = &Put<Text3DData>("Signs/letters"), sign->SetText(std::string(120, '.'));
    EXPECT_TRUE(isBuilt(*signs[0]));
    EXPECT_FALSE(isBuilt(*signs[17]));
    signs[0]->SetText("");
    signs[17]->SetText("I");
    EXPECT_TRUE(isBuilt(*signs[17]));
}

TEST_F(PropsTest, ALongTextOnASignIsCutAndLeavesRoomForOthers) {
    auto &sign = Put<Text2DData>("Signs/text"), &other = Put<Text2DData>("Signs/text");
    sign.SetText(std::string(5'000'000, 'a')), other.SetText("Exit");
    EXPECT_EQ(sign.textMesh->Text().size(), 10'000u);
    EXPECT_EQ(other.textMesh->Text(), "Exit");
    EXPECT_EQ(sign.text.size(), 5'000'000u) << "what is saved stays";
}

TEST_F(PropsTest, TheSignsOfOnePlotLeaveRoomForThoseOfOthers) {
    PlotData::idAt = [](Vec3 place) -> std::string { return place.x < 0 ? "Eve's" : place.x > 0 ? "Ben's" : ""; };
    std::vector<Text2DData*> greedy;
    for (int i = 0; i < 10; i++) greedy.push_back(&Put<Text2DData>("Signs/text", {-9, 0, 0}));
    for (Text2DData* sign : greedy) sign->SetText("");
    for (Text2DData* sign : greedy) sign->SetText(std::string(10'000, 'a'));
    EXPECT_EQ(greedy[0]->textMesh->Text().size(), 10'000u);
    EXPECT_EQ(greedy[1]->textMesh->Text(), "");
    for (const float east : {0.f, 9.f}) {
        auto& other = Put<Text2DData>("Signs/text", {east, 0, 0});
        other.SetText("Exit");
        EXPECT_EQ(other.textMesh->Text(), "Exit");
    }
    greedy[0]->SetText("");
    greedy[1]->SetText("Way in");
    EXPECT_EQ(greedy[1]->textMesh->Text(), "Way in");
    PlotData::idAt = nullptr;
}

TEST_F(PropsTest, ACopiedPlotIsAnotherPlot) {
    const auto editing = Timescale::Set(0);
    auto& plot = Put<PlotData>("Misc/build_plot");
    const std::string id = plot.PlotId();
    SceneObject& copy = *plot.Get<RuntimeEditableEntity>()->DuplicateEntity();
    Frame(), Frame();
    EXPECT_NE(copy.Get<PlotData>()->PlotId(), id);
    EXPECT_EQ(plot.PlotId(), id);
}

TEST_F(PropsTest, ASeedMakesATree) {
    const auto grown = [](int seed) {
        auto& tree = Put<TreeData>("Nature/oak");
        tree.RandomizeEntityParameters(seed);
        return std::tuple(tree.color1, tree.GetTransform().LocalScale(), tree.GetTransform().Rotation());
    };
    EXPECT_EQ(grown(5), grown(5));
    EXPECT_NE(grown(5), grown(6));
}

TEST_F(PropsTest, AShowWaitsForItsLastParticlesAndEndsWithItsProp) {
    auto& show = Put<LightShowPropData>("Lights/fireworks_show");
    show.interval = 2;
    EXPECT_EQ(show.Cycle(), 7);
    const Ref<SceneObject> rig = Find::ByName("LightShow Fireworks");
    show.ApplyPropertyChanges();
    Frame();
    EXPECT_TRUE(rig);
    DestroyNow(&show.GetObject());
    Frame();
    EXPECT_FALSE(rig);
}

}  // namespace game
