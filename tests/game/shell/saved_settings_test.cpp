#include "game/data/store/settings.h"
#include "game/driving/hud/controls.h"
#include "game/shell/playtime_tracker.h"
#include "tests/game/data/database_fixture.h"

namespace game {

using Setting = Database::SystemPropertyEnum;

TEST_F(DatabaseTest, PlaytimeAddsUpOverRuns) {
    for (int run = 1; run <= 2; run++) {
        PlaytimeTracker::Initialize();
        for (int frame = 0; frame < 7 * 60; frame++) Frame(), PlaytimeTracker::UpdatePlaytime();
        EXPECT_NEAR(Database::GetSystemProperty(Setting::TotalPlaytime)->valFloat, 7 * run - 2, 0.1);
        PlaytimeTracker::ForceSave();
        OpenAgain();
    }
    EXPECT_NEAR(Database::GetSystemProperty(Setting::TotalPlaytime)->valFloat, 14, 0.1);
}

TEST_F(DatabaseTest, SavedControlsComeBackUnlessTheyMeanNothing) {
    Database::SetSystemProperty(Setting::SteeringMode, int(InputMode::Joystick));
    Database::SetSystemProperty(Setting::ThrottleMode, 7);
    EXPECT_EQ(UIControls::Retrieve().steeringMode, InputMode::Joystick);
    EXPECT_EQ(UIControls::Retrieve().throttleMode, InputMode::Tap);
}

}  // namespace game
