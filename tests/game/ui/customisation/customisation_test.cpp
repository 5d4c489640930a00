#include <limits>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/physics/cloth.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/render/skinned.h"
#include "engine/types/codec.h"
#include "engine/ui/canvas/graphic.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/store/upgrades.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/levels/objects/tools/screen_pieces.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/screens/customisation/ai_tyre_data.h"
#include "game/screens/customisation/axles.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/customisation/inspector_menu.h"
#include "game/screens/customisation/lights.h"
#include "game/screens/customisation/locked_panel.h"
#include "game/screens/customisation/paint.h"
#include "game/screens/customisation/part_colours.h"
#include "game/screens/customisation/suspension.h"
#include "game/screens/customisation/tarp_style.h"
#include "game/screens/customisation/tyres.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class CustomisationTest : public CareerModeTest {
protected:
    CustomisationTest() { Enter<GameModeGarage>(); }

    template <class T> static T& Part() { return *Truck().Get<T>(Where::Below, Inactive::Include); }
    template <class T, class F> static void Edit(F change) {
        change(Part<T>());
        Part<T>().ApplyPropertyChanges();
    }
    static PropertyMaps Values() {
        return SerializationHelper::SaveDataToPropertyMaps(
            Truck().GetAll<ISaveableComponentData>(Where::Below, Inactive::Include));
    }
    static void ComeBackWith(Bytes saved) {
        Enter<GameModeMainMenu>();
        Database::SaveTruckReward(kTruck, std::move(saved), false);
        Enter<GameModeGarage>();
    }
    static float Height() { return Truck().GetTransform().Position().y; }
    static float Wheelbase() {
        return Distance(Truck().front->GetTransform().Position(), Truck().back->GetTransform().Position());
    }
    static JointAxis FrontTravel() { return Truck().cFront->Along(Joint::Y); }
    static void MakeItTall() {
        Edit<Reward_CustomSuspension>([](auto& part) { part.frontSuspensionHeight = part.backSuspensionHeight = 5; });
        Edit<Reward_Axle>([](auto& part) { part.frontAxlePosition = part.backAxlePosition = part.backAxleWidth = 5; });
        Edit<Reward_Tyres>([](auto& part) { part.tyreHeight = 5; });
    }
};

TEST_F(CustomisationTest, AllValuesOutliveTheTruck) {
    Edit<Reward_Tyres>([](auto& part) { part.tyreText = "RAD", part.beadColor = {1, 0.5f, 0, 1}; });
    Edit<Reward_Axle>([](auto& part) { part.color1 = {0.9f, 0.1f, 0.1f, 1}; });
    Edit<Reward_Flag>([](auto& part) { part.flagEnabledLeft = true, part.flagTextureKeyLeft = "Skull"; });
    Edit<Reward_Tarp>([](auto& part) { part.tarpEnabled = true, part.logoPosition = {0.3f, 0.4f}; });
    Edit<Reward_PartUpgradeColors>([](auto& part) { part.engineColors4[3] = {0, 1, 0, 1}; });
    Edit<Reward_Chassis>([](auto& part) { part.bodyNarrow = 0.2f; });
    PropertyMaps before = Values();

    Enter<GameModeMainMenu>();
    Enter<GameModeGarage>();
    PropertyMaps after = Values();
    // Ignored, since the suspension's pose is measured again.
    for (PropertyMaps* maps : {&before, &after}) maps->erase("reward_customSuspension");
    EXPECT_TRUE(before == after);
    EXPECT_EQ(after.at("reward_PartUpgradeColors").at("engineColor4_4"), Value(Colour{0, 1, 0, 1}));
    EXPECT_TRUE(Part<Reward_Flag>().SlotObject(FlagPosition::Left)->ActiveAndEnabled());
    EXPECT_FLOAT_EQ(Truck().truckBody->GetTransform().LocalScale().x, 0.8f);
}

// Levels and stages switch on all colliders of a truck, so it isn't enough that these are off.
TEST_F(CustomisationTest, FlagsSlideOverRoofAndBarsThatStopNothingElse) {
    Database::SetUnlockedTruck(Database::profile->truck = 2);  // a pickup with a rollbar
    Enter<GameModeMainMenu>();
    Enter<GameModeGarage>();
    Edit<Reward_Flag>([](auto& part) { part.flagEnabledCenter = true, part.flagTextureKeyCenter = "Skull"; });
    Run(1.2f);
    const auto& padding = Part<Reward_Flag>().SlotObject(FlagPosition::Center)->cloth->Get<Cloth>()->capsules;
    ASSERT_EQ(padding.size(), 3u);
    for (const auto& capsule : padding) EXPECT_FALSE(capsule->GetObject().ActiveInHierarchy());
}

TEST_F(CustomisationTest, AVisitToTheGarageLeavesTheRideAsItWas) {
    Database::SetAttachedUpgrade(kTruck, int(UpgradeType::Suspension), 4);
    Enter<GameModePractice>(1, true, false);
    const JointAxis travel = FrontTravel(), roll = Truck().cFront->About(Joint::X);
    ASSERT_GT(travel.drive.damper, 0);

    Edit<Reward_CustomSuspension>([](auto& part) { part.frontStiffness = -5, part.frontDamping = 15; });
    Truck().fitted->RebuildSuspension();
    Truck().rig->RebuildSuspensionJoints();
    EXPECT_FLOAT_EQ(FrontTravel().drive.spring, 0.3f * travel.drive.spring);
    EXPECT_FLOAT_EQ(FrontTravel().drive.damper, travel.drive.damper + 15000);

    Enter<GameModeGarage>();
    Edit<Reward_CustomSuspension>([](auto& part) { part.frontAxleFlex = 4; });
    Part<Reward_CustomSuspension>().ResetSuspensionSettings();
    Enter<GameModePractice>(1, true, false);
    EXPECT_EQ(FrontTravel(), travel);
    EXPECT_EQ(Truck().cFront->About(Joint::X), roll);
}

TEST_F(CustomisationTest, ATallTruckIsAsTallAtEachVisitAndIsPutDownGently) {
    Run(1);
    const float stock = Height(), stockBase = Wheelbase();
    MakeItTall();
    Run(3);
    const float tall = Height();
    EXPECT_NEAR(tall - stock, 0.3f + 0.21f, 0.06f);
    for (int visit = 0; visit < 2; visit++) {
        Enter<GameModeMainMenu>();
        Enter<GameModeGarage>();
        Run(1);
        EXPECT_NEAR(Height(), tall, 0.04f);
    }

    Enter<GameModePractice>(1, true, false);
    for (int again = 0; again < 2; again++, Truck().Respawn()) {
        float fastest = 0;
        for (int frame = 0; frame < 60; frame++, Frame())
            fastest = std::max(fastest, std::abs(Truck().chassis->Velocity().y));
        EXPECT_LT(fastest, 0.6f) << again;
        EXPECT_NEAR(Wheelbase(), stockBase + 0.6f, 0.02f);
    }
    EXPECT_GT(Truck().allWheels[0]->rotationalInertia, 0);
    Edit<Reward_Tyres>([](auto& part) { part.tyreHeight = 0; });
    EXPECT_GT(Truck().allWheels[0]->rotationalInertia, 0);
}

TEST_F(CustomisationTest, DamagedDataDoesNoHarm) {
    const Logged expected;
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
    Run(1);
    const float stock = Height();
    Bytes cut = ToBinary(Values());
    cut.resize(cut.size() / 2);
    const PropertyMaps wild = {
        {"reward_customSuspension",
         {{"frontStiffness", -2000000000},
          {"backDamping", -99},
          {"comHeight", "high"},
          {"hasTranformSaved", true},
          {"frontTransformPosition", Vec3{kNan, 0, 0}},
          {"chassisXRotation", kNan}}},
        {"tyre_text",
         {{"tyreWidthStep", -20},
          {"tyreTextScale", 0.f},
          {"tyreText", std::string(20000, 'W')},
          {"rimTexture", "../gone"},
          {"bead", Colour{kNan, 9, -9, 0}}}},
        {"reward_chassis", {{"bodyOffsetY", kInfinity}, {"bodyNarrow", 1.f}, {"bodyPitch", kNan}}},
        {"reward_flag", {{"flagEnabledCenter", true}, {"mainTextureKeyCenter", "gone"}}},
        {"from_a_later_version", {{"anything", 1}}},
    };
    for (const Bytes& saved : {cut, Bytes(64, std::byte{0xff}), ToBinary(wild)}) {
        ComeBackWith(saved);
        Run(2);
        EXPECT_NEAR(Height(), stock, 0.2f);  // with the softest springs
    }
    EXPECT_EQ(Part<Reward_Tyres>().tyreWidth, -7);
    EXPECT_FLOAT_EQ(Truck().truckBody->GetTransform().LocalScale().x, 0.8f);
    EXPECT_FALSE(Part<Reward_CustomSuspension>().backDamping);
    EXPECT_FALSE(Part<Reward_Flag>().SlotObject(FlagPosition::Center)->ActiveAndEnabled());
}

TEST_F(CustomisationTest, OlderSavesAreUnderstood) {
    ComeBackWith(ToBinary(PropertyMaps{
        {"reward_customSuspension", {{"backAxleWidth", 5}}},
        {"reward_axle", {{"axleColor1", Colour{1, 0, 0, 1}}, {"axleColorsZoned", false}}},
        {"reward_cutTires", {{"cutTiresToggleKey", true}}},
        {"tyre_text", {{"tyreTextColor", Colour{0, 1, 0, 1}}}},
    }));
    EXPECT_NEAR(Truck().allWheels[3]->GetTransform().LocalPosition().x, 1.2f * 1.34f, 0.001f);
    EXPECT_EQ(Part<Reward_Axle>().color1, Reward_Axle::DefaultAxleColor);
    EXPECT_TRUE(Part<Reward_Tyres>().cutTiresEnabled);
    EXPECT_EQ(Part<Reward_Tyres>().tyreLogoColor, (Colour{0, 1, 0, 1}));
}

TEST_F(CustomisationTest, EachTierOfAPartKeepsItsColours) {
    const auto shown = [](int tier) {
        Truck().truckUpgrades->ChangeUpgrade(*Database::Upgrade(int(UpgradeType::Engine), tier));
        const Renderer& engine = *Truck().truckUpgrades->TryGetMount(UpgradeType::Engine)->loadedObject->Get<Renderer>();
        return engine.Overrides().Get<Colour>(Property("_Color4"));
    };
    const Colour green{0, 1, 0, 1};
    Edit<Reward_PartUpgradeColors>([&](auto& part) { part.engineColors4[1] = green; });
    EXPECT_EQ(shown(1), green);
    EXPECT_NE(shown(2), green);
    EXPECT_EQ(shown(1), green);
}

TEST_F(CustomisationTest, AreasOpenWithTheTrucksThatThePlayerOwns) {
    for (const TruckAsset* truck : Database::Trucks()) {
        const auto owned = Database::UnlockedTrucks().size();
        if (owned == 54 || owned == 55) EXPECT_EQ(Part<Reward_Chassis>().IsUnlocked(), owned == 55);
        if (owned < 56 && !Database::IsTruckUnlocked(truck->oid)) Database::SetUnlockedTruck(truck->oid);
    }
    doc::Element panel;
    Part<Reward_Tyres>().CreateControlsUI(panel);
    ASSERT_EQ(panel.Children().size(), 2u);  // what unlocks it, and where to get that
    EXPECT_EQ(panel.Find<doc::Label>({}, "inspector-locked")->Get(),
              "<color=white>BUY </color> 75 <color=white> TRUCKS<br> TO UNLOCK </color> CUSTOM TYRES");
    EXPECT_FALSE(Part<Reward_CustomSuspension>().IsUnlocked());  // locked, since nobody is signed in
}

TEST_F(CustomisationTest, TheFlexTestTwistsTheAxlesAndLeavesNothingBehind) {
    Run(1);
    const auto lift = [](int wheel) { return Truck().allWheels[std::size_t(wheel)]->GetTransform().Position().y - 0.84f; };
    auto& suspension = Part<Reward_CustomSuspension>();
    suspension.ToggleSuspensionFlexTest();
    Run(3);
    EXPECT_GT(std::min(lift(0), lift(3)), 0.5f);
    EXPECT_LT(std::max(lift(1), lift(2)), std::min(lift(0), lift(3)) - 0.2f);
    suspension.ToggleSuspensionFlexTest();
    Run(3);
    EXPECT_NEAR(lift(0), 0, 0.1f);
    EXPECT_FALSE(Find::ByName("SuspensionTestLift(Clone)"));
}

TEST_F(CustomisationTest, APaintedFlagFliesOnWithoutAConnection) {
    const auto shown = [] { return Part<Reward_Flag>().GetSlotPreviewTexture(FlagPosition::Center); };
    const auto wait = [&] {
        for (int frame = 0; frame < 2000 && !shown(); frame++) Run(0.02);
        return shown() != nullptr;
    };
    const std::string download = CacheKeys::AiKtx2("lion");
    FileCache::Get(CacheTier::Temporary, download).WriteBytes(WriteKtx2(Image{8, 8, Format::Colour, Bytes(256)}));
    Part<Reward_Flag>().ApplyAIFlag(FlagPosition::Center, "lion", "");
    ASSERT_TRUE(wait());
    const CacheEntry kept = FileCache::Get(CacheTier::Persistent, CacheKeys::AiFlagKtx2("lion"));
    for (int frame = 0; frame < 2000 && !kept.Exists(); frame++) Run(0.02);

    FileCache::Release(download);  // as when the cached file expires
    KeptFlags::KeepSides("lion", {.front = {0, 0.5f, 1, 0.4f}, .back = {0, 0, 1, 0.4f}, .told = true});
    Enter<GameModeMainMenu>();
    Enter<GameModeGarage>();
    EXPECT_TRUE(wait());
    const Renderer& cloth = *Part<Reward_Flag>().SlotObject(FlagPosition::Center)->cloth;
    EXPECT_EQ(cloth.Overrides().Get<float>(Property("_AIFlagMode")), 1);
    EXPECT_EQ(KeptFlags::SidesOf("lion").front, Vec4(0, 0.5f, 1, 0.4f));
    FileCache::Release(kept.key), FileCache::Release(CacheKeys::AiFlagMeta("lion"));
}

TEST_F(CustomisationTest, PaintedTyresAreThereInTheNextEvent) {
    const auto isThere = [] { return Part<AITyreData>().CachedTexture() != nullptr; };
    const std::string download = CacheKeys::AiKtx2("skulls");
    FileCache::Get(CacheTier::Temporary, download).WriteBytes(WriteKtx2(Image{8, 8, Format::Colour, Bytes(256)}));
    const Task<> applying = Part<AITyreData>().ApplyEvent("skulls", "");
    ASSERT_TRUE(Soon(isThere));
    Database::SaveTruck(Truck().GetObject(), kTruck);
    Enter<GameModePractice>(1, true, false);
    EXPECT_TRUE(Soon(isThere));
    FileCache::Release(download);
}

TEST_F(CustomisationTest, AFlagHangsStillOnlyWhileItIsEdited) {
    Edit<Reward_Flag>([](auto& part) { part.flagEnabledCenter = true; });
    const Cloth& cloth = *Part<Reward_Flag>().SlotObject(FlagPosition::Center)->cloth->Get<Cloth>();
    Part<Reward_Flag>().FocusCamera();
    EXPECT_FALSE(cloth.Enabled());
    Part<Reward_Flag>().OnDefaultCameraMode();
    EXPECT_TRUE(cloth.Enabled());
}

TEST_F(CustomisationTest, AFlagFallsWithTheMetalAndComesBackWithTheRepair) {
    Edit<Reward_Flag>([](auto& part) { part.flagEnabledLeft = true; });
    Enter<GameModePractice>(1, true, false);
    Run(2);
    const FlagPole& pole = *Part<Reward_Flag>().SlotObject(FlagPosition::Left);
    const auto place = [&] { return Truck().GetTransform().PointToLocal(pole.GetTransform().Position()); };
    const Vec3 rest = place();
    Truck().Respawn(Truck().GetTransform().Position() + Vec3{5, 0, 0}, Quat::Euler({0, 90, 0}), false);
    Run(1);
    ASSERT_TRUE(pole.Get<Joint>());
    EXPECT_LT(Distance(place(), rest), 0.03f);

    const auto targets = Truck().GetAll<DamageTarget>(Where::Below);
    for (int blow = 0; blow < 6 && !pole.Torn(); blow++, Run(0.3))
        for (DamageTarget* part : targets)
            part->DeformMesh({.position = {-0.8f, 0.8f, -2.4f},
                              .direction = {0.5f, -0.5f, 0.7f},
                              .normal = {},
                              .velocity = {},
                              .power = 1});
    ASSERT_TRUE(pole.Torn());
    Run(3);
    EXPECT_LT(place().y, rest.y - 0.5f);  // on the ground, or thrown off the stand

    DamageTarget::Repair(nullptr, targets);
    Run(2);
    EXPECT_TRUE(pole.Get<Joint>() && !pole.Torn());
    EXPECT_LT(Distance(place(), rest), 0.03f);
}

TEST_F(CustomisationTest, TheListOnACanvasHasEachSectionOnceAndTogglesLeadThere) {
    auto& menu = Assets::Instantiate<Reward_InspectorMenu>("UI/Reward_InspectorMenu");
    Run(0.1);
    const auto headers = [&] { return menu.content->GetAll<HeaderContentUI>(Where::Below); };
    const std::size_t sections = headers().size();
    EXPECT_GE(sections, 9u);
    Reward_InspectorMenu::Refresh(), Reward_InspectorMenu::Refresh();
    Run(0.1);
    ASSERT_EQ(headers().size(), sections);
    EXPECT_TRUE(menu.content->GetAll<Reward_LockedUI>(Where::Below).back()->lockedTitle->text.contains("75"));

    menu.neonLightsToggle->Set(true);
    Run(0.1);
    EXPECT_GT(menu.content->Anchored().y, 50);
    EXPECT_FALSE(menu.flagsToggle->On());
}

}  // namespace game
