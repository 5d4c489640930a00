#include "game/screens/menus/main_menu.h"
#include "engine/input/device.h"
#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/database.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/screen_effects.h"
#include "game/levels/objects/level.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/modes/menus/showroom.h"
#include "game/screens/menus/level_backdrop.h"
#include "game/screens/menus/level_select.h"
#include "game/shell/generator.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

using Generator::Trucks;

class MainMenuTest : public FrontEndTest {
protected:
    static GameModeMainMenu& Mode() { return *GameModeMainMenu::instance; }

    static std::vector<std::string> OpenScenes() {
        std::vector<std::string> names;
        for (const Scene scene : Scenes::All()) names.push_back(scene.Name());
        return names;
    }
    static SinglePlayerLevelSelectMenu& OpenLevels() {
        ComeBackWith(1, 0);
        Click("PlayButton");
        Click("singleplayerButton");
        return *Find::First<SinglePlayerLevelSelectMenu>();
    }
};

TEST_F(MainMenuTest, ATruckCostsItsPriceAndNoLess) {
    ComeBackWith(1, 149999);
    Mode().GotoTruck(2, true, false);
    Click("BUY");
    Sees("Not enough cash");
    Click("OK");

    Database::profile->AddCash(1);
    Click("BUY");
    Click("Cancel");
    EXPECT_FALSE(Database::IsTruckUnlocked(2));
    Click("BUY");
    Click("Yes");
    EXPECT_TRUE(Database::IsTruckUnlocked(2));
    EXPECT_EQ(Database::profile->cash(), 0);
    EXPECT_EQ(Mode().GetSelectedTruckOID(), 2);
    Sees("PLAY");
    Do("expect no text", {"BUY"});
}

TEST_F(MainMenuTest, ATruckThatWasOnlyLookedAtIsNotKept) {
    ComeBackWith(1, 0);
    Mode().GotoTruck(2, true, false);
    Mode().MenuButton("GarageButton");
    Click("MY TRUCK");
    EXPECT_EQ(Database::profile->truck, 1);

    Mode().GotoTruck(2, true, false);
    Do("enter mode", {"GameModeMainMenu"});
    EXPECT_TRUE(Database::IsTruckUnlocked(Trucks::playerTruck->truckInfo->oid));
}

TEST_F(MainMenuTest, QuickPagingLeavesThreeTrucksAndOneOnTheStage) {
    Click("OK");
    for (int i = 0; i < 4; i++) Mode().GotoNextTruck(), Run(0.02 * i);
    Run(1);
    std::vector<int> oids;
    for (const auto& truck : Trucks::Spawned()) oids.push_back(truck->truckInfo->oid);
    std::ranges::sort(oids);
    EXPECT_EQ(oids, (std::vector{1, 5, 6}));
    EXPECT_LT(Length(Trucks::playerTruck->GetTransform().Position()), 1.2f);

    const Ref<TruckRoot> last = Trucks::Spawned().back();
    Mode().GotoNextTruck();
    Run(1);
    EXPECT_TRUE(last) << "the second one behind moves up";
}

TEST_F(MainMenuTest, AStrokeAcrossTheShowroomTurnsThePage) {
    Click("OK");
    const auto mouse = Mouse::Add("Test");
    const auto stroke = [&](Vec2 way) {
        const Vec2 from{float(Screen::Width()) * 0.6f, float(Screen::Height()) * 0.6f};
        Run(0.4);
        for (const float share : {0.f, 0.5f, 1.f})
            mouse->Queue({.position = from + way * share, .buttons = {Key::MouseLeft}}), Run(0.05);
        mouse->Queue({.position = from + way});
        Run(0.05);
        return Mode().GetSelectedTruckOID();
    };
    EXPECT_EQ(stroke({-200, 20}), 2);
    EXPECT_EQ(stroke({-20, 0}), 2) << "too short";
    EXPECT_EQ(stroke({-150, -200}), 2) << "downwards";
    EXPECT_EQ(stroke({200, 0}), 1);
}

TEST_F(MainMenuTest, OpensWithoutItsShowroom) {
    DestroyNow(&Find::First<Showroom>()->GetObject());
    ComeBackWith(1, 0);
    Sees("FIRESTONE 2010");
    const Vec3 at = Trucks::playerTruck->GetTransform().Position();
    EXPECT_NEAR(Length(Vec2{at.x, at.z}), 0, 0.05);  // it may roll a little while it settles
}

TEST_F(MainMenuTest, QuickStepsEndOnTheLastArenaAndLeaveNoOther) {
    SinglePlayerLevelSelectMenu& levels = OpenLevels();
    for (const int frames : {0, 1, 2}) {
        levels.GotoNextLevel();
        for (int i = 0; i < frames; i++) Frame();
    }
    levels.GotoPreviousLevel();
    Run(1);
    EXPECT_EQ(OpenScenes(), (std::vector<std::string>{"Game", "level_03"}));
    EXPECT_EQ(Database::profile->level, 3);
    Sees("Level Locked");

    levels.GotoPreviousLevel();
    levels.EventBack();
    Run(1);
    EXPECT_EQ(OpenScenes(), std::vector<std::string>{"Game"});
    EXPECT_EQ(GameModeMainMenu::state, GameModeMainMenuState::Play);
}

TEST_F(MainMenuTest, EachArenaIsSeenFromItsOwnPlaceAndLooksLockedUntilItIsOpen) {
    SinglePlayerLevelSelectMenu& levels = OpenLevels();
    Run(1);
    const auto expectView = [&](const char* name, bool isLocked) {
        const Level* const level = Level::In(Scenes::Find(name));
        ASSERT_TRUE(level && level->cameraTransform) << name;
        const Transform& eyes = *levels.Get<SingleEventLevelController>()->levelCamera;
        EXPECT_GT(Dot(eyes.Forward(), level->cameraTransform->Forward()), 0.9f) << name;
        EXPECT_LT(Length(eyes.Position() - level->cameraTransform->Position()), 10) << name;
        EXPECT_EQ(eyes.Get<PostProcessBlit>()->Enabled(), isLocked) << name;
        EXPECT_FALSE(levels.Root()->Has("loading"));
        EXPECT_EQ(levels.Root()->Find("locked")->Has("hidden"), !isLocked) << name;
        EXPECT_EQ(levels.Root()->Find("gameModes")->Has("hidden"), isLocked) << name;
    };
    expectView("level_01", false);
    levels.GotoNextLevel();
    Run(1);
    expectView("level_02", true);
    levels.GotoPreviousLevel();
    Run(1);
    expectView("level_01", false);
}

TEST_F(MainMenuTest, AnEventHasItsOwnArenaAndLeadsBack) {
    OpenLevels();
    Mode().MenuButton("event_freestyle_button");
    Do("expect mode", {"GameModeFreestyle"});
    EXPECT_EQ(OpenScenes(), (std::vector<std::string>{"Game", "level_01", "level_01_freestyle"}));

    Do("enter mode", {"GameModeMainMenu"});
    Run(0.5);
    Sees("PLAY");
    EXPECT_TRUE(Trucks::playerTruck) << "it has not gone with the arena";
}

TEST_F(MainMenuTest, AWeakTruckHearsWhatTheLevelAsksFor) {
    SinglePlayerLevelSelectMenu& levels = OpenLevels();
    Do("own", {"level", "7"});
    for (int i = 0; i < 6; i++) levels.GotoNextLevel();
    Click("SIDE BY SIDE");
    Sees("Your truck with 650 PWR does not meet the required 1200 PWR");
    Click("Go to Garage");
    Do("expect mode", {"GameModeGarage"});
}

TEST_F(MainMenuTest, OneToggleLeavesTheOthersAlone) {
    OpenLevels();
    Click("enableVehiclesToggle");
    EXPECT_TRUE(MainMenu::ToggleEnabled(1));
    EXPECT_FALSE(MainMenu::ToggleEnabled(0));
}

}  // namespace game
