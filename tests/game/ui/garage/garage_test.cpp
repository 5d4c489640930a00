#include "engine/assets/preferences.h"
#include "engine/audio/source.h"
#include "engine/input/device.h"
#include "engine/input/screen.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/wheels/wheel.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/screens/customisation/paint.h"
#include "game/screens/customisation/suspension.h"
#include "game/screens/garage/garage_screen.h"
#include "game/screens/garage/mechanic.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class GarageTest : public CareerModeTest {
protected:
    GarageTest() { Enter<GameModeGarage>(); }

    static std::string Mounted(UpgradeType type) { return Truck().truckUpgrades->TryGetMount(type)->loadedObject->Name(); }
    static int Fitted(UpgradeType type) { return Truck().fitted->AttachedPart(type)->index; }
    static bool Has(const char* cls) { return UXMLDialog::TopModal()->DialogRoot()->Has(cls); }
    static int BodyRenderersShown() {
        return int(std::ranges::count_if(Truck().truckBody->GetAll<Renderer>(Where::Below), &Renderer::Enabled));
    }
};

TEST_F(GarageTest, OnlyWhatIsFittedStaysOnTheTruck) {
    const int cash = Database::profile->cash();
    Press("mode-upgrade");
    Press("BIG BLOCK MOD");
    EXPECT_EQ(Mounted(UpgradeType::Engine), "engine_4(Clone)");
    Press("INTAKES");
    EXPECT_EQ(Mounted(UpgradeType::Engine), "engine_0(Clone)");

    Press("HIGH-FLOW SCOOP");
    Press("action-button");
    Press("INJECTOR HAT");
    Press("back-button");
    EXPECT_EQ(Mounted(UpgradeType::Intake), "intake_4(Clone)");
    EXPECT_EQ(Database::profile->cash(), cash);

    Enter<GameModeGarage>();
    EXPECT_EQ(Mounted(UpgradeType::Intake), "intake_4(Clone)");
    EXPECT_EQ(Fitted(UpgradeType::Engine), 0);
}

TEST_F(GarageTest, TheTruckStandsOnTheFloorWhateverIsFitted) {
    Press("mode-upgrade");
    for (const auto [tab, part] : {std::pair{"SHOCKS", "SUSPENSION 4"}, {"AXLES", "RACE SPOOL AXLE"}}) {
        Press(tab), Press(part), Press("action-button");
        Run(3);
        EXPECT_LT(Length(Truck().chassis->Velocity()), 0.03f) << part;
        for (const Ref<Wheel>& wheel : Truck().allWheels)
            EXPECT_NEAR(wheel->ModelTransform()->Position().y, wheel->radius, 0.02f) << part;
    }
}

TEST_F(GarageTest, TheBodyComesBackWholeAndTheCameraDriftsBackToThePart) {
    const int shown = BodyRenderersShown();
    Press("mode-upgrade");
    Press("INTAKES");
    auto& camera = dynamic_cast<CameraRotate&>(*Generator::Cameras::CurrentCamera());
    const float part = camera.x;
    camera.x = part + 350;
    Run(1);
    EXPECT_EQ(BodyRenderersShown(), 0);
    EXPECT_NEAR(camera.x, part + 350, 0.1f);
    Run(3);
    EXPECT_NEAR(camera.x, part + 360, 0.2f);  // it has turned in the shorter direction

    Press("back-button");
    Run(1);
    EXPECT_EQ(BodyRenderersShown(), shown);
}

TEST_F(GarageTest, TheMechanicIsHeardOnlyWhileHeWelds) {
    const AudioSource& welding = *Find::First<UIGarageAnimation>()->GetTransform().Root().Get<AudioSource>(Where::Below);
    int heard = 0;
    constexpr int kLooks = 200;
    for (int look = 0; look < kLooks; look++, Run(0.1)) heard += welding.IsPlaying();
    EXPECT_TRUE(heard > 10 && heard < kLooks * 3 / 4) << heard;
}

TEST_F(GarageTest, APartCanBeFittedOnceAnotherOneIsChosen) {
    const auto canFit = [] { return UXMLDialog::TopModal()->Root()->Find("action-button")->EnabledSelf(); };
    Press("mode-upgrade");
    EXPECT_FALSE(canFit());
    Press("BIG BLOCK MOD");
    EXPECT_TRUE(canFit());
    Press("action-button");
    EXPECT_FALSE(canFit());
    Press("SMALL BLOCK STOCK");
    EXPECT_TRUE(canFit());
    const auto fitted = UXMLDialog::TopModal()->Root()->FindAll({}, "partrow__state--equipped");
    ASSERT_EQ(fitted.size(), 1u);
    EXPECT_EQ(fitted[0]->Parent()->Parent()->Find<doc::Label>({}, "partrow__name")->Get(), "BIG BLOCK MOD");
}

TEST_F(GarageTest, LockedAreasComeLastAndSaySo) {
    Press("mode-customize");
    const auto tiles = UXMLDialog::TopModal()->Root()->FindAll({}, "icontile");
    std::string locks;
    for (const auto& tile : tiles) locks += tile->Has("is-locked") ? 'x' : '-';
    EXPECT_TRUE(locks.starts_with("--") && locks.ends_with("xxxxx") && !locks.contains("x-")) << locks;
}

TEST_F(GarageTest, AnUndoIsSeenInTheRowsToo) {
    const auto slider = [] { return UXMLDialog::TopModal()->Root()->Find("parts-list")->Find<doc::Slider>(); };
    Press("mode-customize");
    Press("Body Paint");
    const float before = slider()->Value();
    slider()->Set(before + 0.5f);
    Run(0.5);
    EXPECT_EQ(Truck().Get<Reward_BodyPaint>(Where::Below)->gloss, before + 0.5f);
    Press("undo-button");
    EXPECT_EQ(Truck().Get<Reward_BodyPaint>(Where::Below)->gloss, before);
    EXPECT_EQ(slider()->Value(), before);
}

TEST_F(GarageTest, ADragThatBeganOnAControlLeavesTheTruckAlone) {
    const auto mouse = Mouse::Add("Test");
    const auto& camera = dynamic_cast<CameraRotate&>(*Generator::Cameras::CurrentCamera());
    const Vec2 screen{float(Screen::Width()), float(Screen::Height())};
    const auto turned = [&](Vec2 from) {
        Run(2);
        const float before = camera.x;
        for (const float share : {0.f, 0.3f, 0.6f, 1.f})
            mouse->Queue({.position = screen * Lerp(from, Vec2{0.6f, 0.6f}, share), .buttons = {Key::MouseLeft}}), Frame(),
                Frame();
        mouse->Queue({.position = screen * 0.6f});
        Frame();
        return std::abs(camera.x - before);
    };
    EXPECT_LT(turned({0.3f, 0.07f}), 0.01f);  // on the bar at the bottom, which doesn't turn the camera
    EXPECT_GT(turned({0.3f, 0.6f}), 1);
}

TEST_F(GarageTest, QAndEWalkRoundTheTruckAsLongAsTheyAreHeld) {
    const auto keys = Keyboard::Add("Test");
    const auto& camera = dynamic_cast<CameraRotate&>(*Generator::Cameras::CurrentCamera());
    const auto turned = [&](Key key) {
        Run(1);
        const float before = camera.x;
        keys->Queue({key});
        Run(0.5);
        keys->Queue({});
        return camera.x - before;
    };
    EXPECT_LT(turned(Key::E), -40);
    EXPECT_GT(turned(Key::Q), 40);
}

TEST_F(GarageTest, BackLeavesOneThingAtATime) {
    const auto& springs = *Truck().Get<Reward_CustomSuspension>();
    Press("mode-customize");
    Press("Custom Suspension");
    Press("flextest-button");
    EXPECT_TRUE(springs.FlexTestActive() && Has("customize-detail"));

    Press("back-button");
    EXPECT_FALSE(springs.FlexTestActive() || Has("customize-detail"));
    EXPECT_FALSE(Truck().truckBody->IsFadedOut());
    EXPECT_TRUE(Has("mode-customize"));
    Press("back-button");
    EXPECT_TRUE(Has("mode-garage"));
    const auto& camera = dynamic_cast<const CameraRotate&>(*Generator::Cameras::CurrentCamera());
    for (const char* view : {"mode-upgrade", "mode-customize"}) {
        Press(view), Press("back-button");
        EXPECT_EQ(camera.target.Get(), &Truck().GetTransform()) << view;
    }
    Press("back-button");
    Settle();
    EXPECT_EQ(GameModeMachine::Instance()->mode->typeName, "GameModeMainMenu");
    EXPECT_FALSE(Scenes::Find("garage").Valid());
    EXPECT_EQ(Preferences::Int("VISITED_GARAGE"), 1);
}

}  // namespace game
