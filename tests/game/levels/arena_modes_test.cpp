#include <fmt/chrono.h>

#include "engine/assets/files.h"
#include "engine/input/device.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/replay/session/replay_session.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/timers.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class ArenaModesTest : public CareerModeTest {
protected:
    static bool MayDrive() { return InputiPhone::instance && InputiPhone::instance->allowInput; }
    static void WaitForGreen() {
        for (int tenths = 0; tenths < 200 && !MayDrive(); tenths++) Run(0.1);
        ASSERT_TRUE(MayDrive());
    }
    static void RunOutOfTime() {
        UITimerCountDown::Instance()->Subtract(UITimerCountDown::Instance()->CurrentTime());
        Run(1.5);
        ASSERT_TRUE(PostRunScreen::IsShowing());
    }
    // Loads the truck again, like a repair during the run.
    static void Reload(GameModeArena& mode) {
        IRespawnMode& run = *mode.run;
        run.OnTruckWillReload(Truck());
        Generator::Cameras::ClearAllFromOwner(Truck());
        Generator::Trucks::Remove(&Truck(), false);
        run.OnTruckReloaded(Generator::Trucks::Create("player", *Database::Truck(kTruck), {}, {}));
    }
};

TEST_F(ArenaModesTest, ScoreAndReplayOutlastARepairAndWinTheNextArena) {
    auto& mode = Enter<GameModeFreestyle>(1, true, false);
    EXPECT_FALSE(mode.run->CanReloadTruck());
    WaitForGreen();
    Truck().trickController->total = 900'000;
    Reload(mode);
    EXPECT_TRUE(MayDrive());

    RunOutOfTime();
    ASSERT_TRUE(ReplaySession::CanWatch());
    EXPECT_EQ(ReplaySession::LastRecording()->trucks[0].live, &Truck());
    EXPECT_TRUE(GameModeMachine::IsPaused());
    const int cash = Database::profile->cash();
    Press("done-btn");
    EXPECT_FALSE(GameModeMachine::IsPaused() || PostRunScreen::IsShowing());
    Run(3);
    EXPECT_EQ(Database::profile->cash(), cash) << "paid twice";
}

TEST_F(ArenaModesTest, WhoClosesTheGameAtThePhotoKeepsWhatTheyHaveWon) {
    Enter<GameModeFreestyle>(1, true, false);
    WaitForGreen();
    const int cash = Database::profile->cash();
    Truck().trickController->total = 900'000;
    Truck().trickController->stuckTricks = 1;
    RunOutOfTime();
    EXPECT_EQ(Truck().trickController->stuckTricks, 1) << "sponsors pay by the mean of all combos, and nothing was landed";
    RecordStore file(Database::DbPath());  // reads the file as the next start of the game would
    EXPECT_GT(file.All<GameEntities::Profile>().begin()->cash(), cash);
    EXPECT_EQ(file.All<GameEntities::FreestyleResult>().begin()->points, 900'000);
    EXPECT_EQ(file.Where<GameEntities::LevelUnlocked>([](const auto& unlocked) { return unlocked.level == 2; }).size(), 1u);
}

TEST_F(ArenaModesTest, PracticeStartsAnewAfterARepairAndKeepsNoDents) {
    auto& mode = Enter<GameModePractice>(1, true, false);
    WaitForGreen();
    Reload(mode);
    Run(0.2);
    EXPECT_EQ(mode.run->CurrentPhase(), game::Run::Phase::Showing);
    WaitForGreen();
    EXPECT_EQ(Find::All<UITrick>(Inactive::Include).size(), 1u);
    EXPECT_EQ(Find::All<UILightSimple>(Inactive::Include).size(), 1u);

    Enter<GameModeGarage>();
    EXPECT_FALSE(Database::GetTruckDamage(kTruck));
}

TEST_F(ArenaModesTest, WhoRespawnsBeforeAParkedTruckCanDriveOff) {
    auto& mode = Enter<GameModeFreestyle>(1, true, false);
    WaitForGreen();
    const Transform& parked = *Level::current->lineup->Children()[2];
    const Vec3 place = parked.Position() + parked.Forward() * 6;
    Truck().MoveToGround(place, Quat::Look(-parked.Forward()));
    Run(0.5);
    mode.run->Respawn();
    const Vec3 from = Truck().GetTransform().Position();
    const auto keys = Keyboard::Add("Test");
    keys->Queue({Key::W});
    Run(3);
    EXPECT_GT(Distance(Truck().GetTransform().Position(), from), 8);
}

TEST_F(ArenaModesTest, APhotoThatCannotBeWrittenLeavesTheScreenToGoOnWith) {
    const Logged expected;
    Enter<GameModeFreestyle>(1, true, false);
    WaitForGreen();
    RunOutOfTime();
    // Creates folders with the names of the files that it could write in the next minute.
    for (std::time_t now = std::time(nullptr), then = now; then < now + 60; then++)
        std::filesystem::create_directories(
            Files::In(folder_, fmt::format("Screenshot_{:%Y%m%d_%H%M%S}.png/x", fmt::localtime(then))));
    Press("photo-btn");
    Run(0.5);
    EXPECT_EQ(Find::First<PostRunScreen>()->State(), UXMLDialog::VisualState::Shown);
}

TEST_F(ArenaModesTest, LeavingFromThePhotoScreenLetsTimeGoOn) {
    Enter<GameModeFreestyle>(1, true, false);
    WaitForGreen();
    RunOutOfTime();
    Enter<GameModeGarage>();
    EXPECT_FALSE(GameModeMachine::IsPaused() || PostRunScreen::IsShowing());
}

}  // namespace game
