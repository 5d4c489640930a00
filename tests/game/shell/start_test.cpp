// Tests the whole program, from its start screen to the archive that a player can send to the team.
#include <set>

#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/assets/zip.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/ui/canvas/controls.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/settings/bug_reports.h"
#include "game/screens/settings/privacy.h"
#include "game/shell/game_mode_machine.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class StartTest : public EngineTest {
protected:
    StartTest()
        : EngineTest({.identifier = "org.gravelmaw.game", .content = {"content"}, .pictures = false, .firstScene = false}) {}

    static void Await(Task<> task) {
        for (int frame = 0; frame < 100'000 && !task.Done(); frame++) Frame();
        ASSERT_TRUE(task.Done());
    }
    static TermsConfirmationMenuUI* Terms() { return Find::First<TermsConfirmationMenuUI>(); }
    static void BeginAnew() {
        Scenes::Load("Start", LoadMode::Replace).Forget();
        Await(Until([] { return Terms() != nullptr; }));
        Frame();
    }
};

TEST_F(StartTest, TermsAreAskedForOnceAndCoverTheGameUntilThen) {
    Config::Get<PrivacyConfig>().privacyUrl = "https://example.org/privacy";
    EXPECT_EQ(Privacy::PrivacyUrl(), "https://example.org/privacy?bundleIdentifier=game&language=en");
    BeginAnew();
    Run(5);
    EXPECT_FALSE(GameModeMachine::Instance());
    ASSERT_TRUE(Terms()->bubble->ActiveSelf());
    Terms()->accept->clicked.Raise();
    EXPECT_EQ(Preferences::Int("privacy_accepted"), 1);
    Await(Until([] { return !Terms(); }));
    EXPECT_FALSE(GameModeMachine::loading);

    BeginAnew();
    EXPECT_FALSE(Terms()->bubble->ActiveSelf());
    Await(Until([] { return !Terms(); }));
    EXPECT_EQ(Find::All<GameModeMachine>().size(), 1u);
}

TEST_F(StartTest, TheArchiveForUsHoldsTheStoreButNoKeyAndLosesNothing) {
    Await(Database::OpenAsync());
    Database::profile->level = 9;
    const char* const secrets[] = {"session.key", "device_id", "preferences", "remote.curl"};
    for (const char* file : secrets) Files::Replace(folder_ / file, AsBytes("secret"));
    Task<> first = Bug::ProvideFeedback();
    EXPECT_TRUE(Bug::ProvideFeedback().Done()) << "one at a time";
    Database::profile->cash_ = 777'000;  // as if a match had ended and paid the player
    Database::SaveProfile();
    Await(std::move(first));
    Task<> next = Bug::ProvideFeedback();
    EXPECT_FALSE(next.Done()) << "whoever has sent one can send another";
    Await(std::move(next));
    Run(1);
    EXPECT_FALSE(UXMLDialog::TopModal()) << "nothing asks the player to wait any more";
    Await(Database::OpenAsync());
    EXPECT_EQ(Database::profile->level, 9);
    EXPECT_EQ(Database::profile->cash_, 777'000);

    std::set<std::string> packed;
    for (const Path& file : std::filesystem::directory_iterator(folder_)) {
        if (!file.filename().string().starts_with("diagnostic_")) continue;
        for (ZipReader zip(*Files::Read(file)); const ZipEntry* entry = zip.Next();) packed.insert(entry->name);
    }
    EXPECT_TRUE(packed.contains("Database/External/records.sqlite"));
    for (const char* file : secrets) EXPECT_FALSE(packed.contains(file)) << file;
}

}  // namespace game
