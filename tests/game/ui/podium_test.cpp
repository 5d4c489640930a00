#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/factory/cameras.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/screens/podium/entry_showcase.h"
#include "game/screens/podium/podium_nameplates.h"
#include "game/screens/podium/podium_placement.h"
#include "game/screens/podium/podium_showcase.h"
#include "game/screens/podium/podium_spawn_point.h"
#include "tests/game/driving/truck_fixture.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class PodiumPlacementTest : public TruckTest {
protected:
    static void Block(const char* layer, Vec3 at, Vec3 size) {
        SceneObject& block = SceneObject::Create(layer);
        block.SetLayer(Layers::Index(layer));
        block.GetTransform().SetPosition(at);
        block.Add<BoxCollider>().SetSize(size);
    }
    static PodiumPlacement::Stage Find() { return PodiumPlacement::Find(3, {0, 100, 0}, 14, 3); }
};

TEST_F(PodiumPlacementTest, StandsOnTheNearestFlatAndOpenGround) {
    Block("Ground", {0, 99.5f, 0}, {200, 1, 200});
    // The winner stands a little in front of the others.
    EXPECT_LT(Distance(Find().anchors[0].ground, {0, 100, 1.2f}), 0.01f);
    Block("Wall", {0, 102, 0}, {12, 4, 12});
    const PodiumPlacement::Stage aside = Find();
    ASSERT_EQ(aside.anchors.size(), 3u);
    for (const PodiumAnchor& anchor : aside.anchors) {
        EXPECT_GT(std::max(std::abs(anchor.ground.x), std::abs(anchor.ground.z)), 6 + 1.8f);
        EXPECT_NEAR(anchor.ground.y, 100, 0.01f);
    }
    EXPECT_LT(Length(aside.anchors[0].ground - Vec3{0, 100, 0}), 30);
}

TEST_F(PodiumPlacementTest, NothingStandsBetweenTheCameraAndTheTrucks) {
    Block("Ground", {0, 99.5f, 0}, {200, 1, 200});
    const Vec3 pin{4, 101.5f, 9};
    Block("SceneryMedium", pin, {1, 3, 1});
    const PodiumPlacement::Stage stage = Find();
    const Vec3 way = pin - stage.anchors[0].ground;
    const float ahead = Dot(way, stage.facing), aside = std::abs(Dot(way, {stage.facing.z, 0, -stage.facing.x}));
    EXPECT_TRUE(ahead < 0 || ahead > 14 || aside > 4) << ahead << " m ahead, " << aside << " m aside";
}

TEST_F(PodiumPlacementTest, WithoutGroundItStandsWhereItWasWanted) {
    const PodiumPlacement::Stage stage = PodiumPlacement::Find(1, {5000, 100, 0}, 14, 3);
    ASSERT_EQ(stage.anchors.size(), 1u);
    EXPECT_LT(Distance(stage.anchors[0].ground, {5000, 100, 1.2f}), 0.01f);
}

// The shows around a match, on any truck in any arena
class ShowsTest : public CareerModeTest {
protected:
    ShowsTest() {
        Enter<GameModePractice>(1, true, false);
        Run(1);
        before_ = Things();
        camera_ = Generator::Cameras::CurrentCamera();
    }
    void ExpectOver() const {
        Run(0.1);
        std::vector<std::string> left;
        std::ranges::set_difference(Things(), before_, std::back_inserter(left));
        EXPECT_EQ(left, std::vector<std::string>());
        EXPECT_TRUE(camera_ && Generator::Cameras::CurrentCamera() == camera_.Get());
    }
    template <class Screen> static std::string Read() {
        std::string texts;
        const Screen* const screen = engine::Find::First<Screen>();
        if (screen && screen->IsWired())
            for (const auto& text : screen->Root()->template FindAll<doc::Text>()) texts += text->Get() + ", ";
        return texts;
    }

private:
    static std::vector<std::string> Things() {
        std::vector<std::string> names;
        for (const Transform* thing : engine::Find::All<Transform>(Inactive::Include))
            if (!thing->Parent()) names.push_back(thing->GetObject().Name());
        std::ranges::sort(names);
        return names;
    }
    std::vector<std::string> before_;
    Ref<CameraBase> camera_;
};

TEST_F(ShowsTest, ThePodiumNamesThreeDentedTrucksAndLeavesNothingBehind) {
    const auto targets = Truck().GetAll<DamageTarget>(Where::Below);
    for (DamageTarget* part : targets) part->DeformMesh({{}, Vec3::Forward(), {}, {}, 0.5f});
    std::vector<FreestylePodiumShowcase::Entry> entries;
    for (const auto& [rank, driver] : {std::pair{2, "Ben"}, {1, "Anna"}, {3, "Carla"}})
        entries.push_back({.rank = rank,
                           .truckName = "Truck " + std::to_string(rank),
                           .driverName = driver,
                           .reward = "$" + std::to_string(rank),
                           .payload = BuildAssetPayload(*Truck().truckInfo),
                           .damage = DamageTarget::GetDamageInfo(kTruck, targets)});
    FreestylePodiumShowcase* const podium = FreestylePodiumShowcase::Play(std::move(entries), {});
    ASSERT_TRUE(podium);
    Run(0.5);
    EXPECT_EQ(Read<FreestylePodiumNameplates>(), "Truck 1, Anna, $1, Truck 2, Ben, $2, Truck 3, Carla, $3, ");
    int dented = 0;
    for (const TruckRoot* truck : engine::Find::All<TruckRoot>())
        dented +=
            truck != &Truck() && std::ranges::any_of(truck->GetAll<DamageTarget>(Where::Below), &DamageTarget::HasHits);
    EXPECT_EQ(dented, 3);
    podium->Dismiss();
    ExpectOver();
}

TEST_F(ShowsTest, TheWinnerStandsWhereTheLevelsMakerWantedIt) {
    auto& point = SceneObject::Create("Point").Add<PodiumSpawnPoint>();
    point.rank = 1;
    point.GetTransform().SetPosition({20, 60, 30});
    FreestylePodiumShowcase::Play(
        {{.rank = 1, .truckName = "", .driverName = "", .reward = "", .payload = BuildAssetPayload(*Truck().truckInfo)}},
        {});
    Run(0.1);
    const auto trucks = engine::Find::All<TruckRoot>();
    const auto winner = std::ranges::find_if(trucks, [](const TruckRoot* truck) { return truck != &Truck(); });
    ASSERT_NE(winner, trucks.end());
    EXPECT_LT(Distance((*winner)->GetTransform().Position(), {20, 61, 30}), 2);
}

TEST_F(ShowsTest, EachTruckIsIntroducedForItsTime) {
    Transform& truck = Truck().GetTransform();
    FreestyleEntryShowcase::Play({{&truck, "Grimrot", "Anna"}, {&truck, "Lionheart", "Ben"}}, 1);
    Run(0.5);
    EXPECT_EQ(Read<FreestyleEntryNameplate>(), "Grimrot, Anna, ");
    Run(1);
    EXPECT_EQ(Read<FreestyleEntryNameplate>(), "Lionheart, Ben, ");
    Run(1);
    ExpectOver();
}

}  // namespace game
