#include "game/data/store/recovery.h"

#include "game/data/store/database.h"
#include "game/replay/library/replay_library.h"
#include "tests/game/replay/sample_recording.h"
#include "tests/game/ui/front_end_fixture.h"

using namespace engine;

namespace game {

// The player comes back after the file of their career was damaged.
class LostCareerTest : public FrontEndTest {
protected:
    LostCareerTest() {
        Click("OK");
        EXPECT_TRUE(ReplayLibrary::Store(SampleRecording(20, "run"), {}).Success());
        Database::Close();
        std::filesystem::resize_file(Database::DbPath() / RecordStore::kFile, 0);
        const Task<> opening = Database::OpenAsync();
        while (!opening.Done()) Frame();
        Do("enter mode", {"GameModeMainMenu"});
    }
};

TEST_F(LostCareerTest, IsAskedAboutUntilThePlayerHasChosen) {
    constexpr const char* kQuestion = "YOUR CAREER COULD NOT BE READ";
    Sees(kQuestion);
    Click("LOAD A SAVED GAME");
    Sees("There are no save files");
    Click("OK");
    Sees(kQuestion);
    EXPECT_TRUE(ReplayLibrary::Contains("run"));
    Click("BEGIN ANEW");
    Do("expect no text", {kQuestion});
    EXPECT_FALSE(Database::LostCareer());
}

}  // namespace game
