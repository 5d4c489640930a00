#include "game/data/store/unsaved_work.h"

#include <system_error>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/ui/doc/controls.h"
#include "game/online/backend/ownership.h"
#include "tests/engine/core/logged.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;

namespace {

class UnsavedWorkTest : public DatabaseTest {
protected:
    void Save(int cut) {
        UnsavedWork::Write("film", LanguageKey::Raw("My film"), [this, cut] {
            if (isFull_) throw std::system_error(std::make_error_code(std::errc::no_space_on_device));
            written_ = cut;
        });
    }
    // The texts of all open messages, which the player closes by this button.
    static std::vector<std::string> Read(const char* button) {
        std::vector<std::string> texts;
        Run(0.2);
        for (PopupDialog* popup : Find::All<PopupDialog>()) {
            texts.push_back(popup->Root()->Find<ui::doc::Label>("message")->Get());
            popup->Press(button);
        }
        Run(0.5);
        return texts;
    }

    static Task<> Note(Task<bool> asking, std::optional<bool>* answer) { *answer = co_await std::move(asking); }

    bool isFull_ = true;
    int written_ = 0;
    Logged logged_;
};

TEST_F(UnsavedWorkTest, IsToldOnceAndWrittenAsSoonAsThereIsRoom) {
    for (int cut : {1, 2, 3}) Save(cut);
    const auto told = Read("dismiss");
    ASSERT_EQ(told.size(), 1u);
    EXPECT_TRUE(told[0].contains("My film") && told[0].contains("The disk is full.")) << told[0];
    isFull_ = false;
    Run(6);
    EXPECT_EQ(written_, 3);
    EXPECT_TRUE(Await(UnsavedWork::MayLeave()));
}

// It would be stored as somebody else's.
TEST_F(UnsavedWorkTest, WaitsUntilItsPlayerPlaysAgain) {
    Save(1);
    Read("dismiss");
    isFull_ = false;
    Ownership::SetPlayer("ben");
    Run(6);
    EXPECT_EQ(written_, 0);
    Ownership::SetPlayer(Ownership::kMachine);
    Run(6);
    EXPECT_EQ(written_, 1);
}

TEST_F(UnsavedWorkTest, OptionsWaitForRoomToo) {
    const Path file = Application::Info().persistent / "preferences", folderInItsPlace = file / "in the way";
    std::filesystem::remove(file);
    std::filesystem::create_directories(folderInItsPlace);
    Preferences::Set("volume", 3);
    Preferences::Save();
    const auto told = Read("dismiss");
    ASSERT_EQ(told.size(), 1u);
    EXPECT_TRUE(told[0].contains("Your options")) << told[0];
    std::filesystem::remove_all(file);
    Ownership::SetPlayer("ben");  // they are the machine's, so it doesn't matter who plays
    Run(6);
    EXPECT_TRUE(AsText(Files::Read(file).value()).contains("volume"));
    EXPECT_TRUE(Await(UnsavedWork::MayLeave()));
}

TEST_F(UnsavedWorkTest, IsLostOnlyIfThePlayerSaysSo) {
    Save(1);
    Read("dismiss");
    for (const auto& [button, leaves] : {std::pair("button0", false), {"button1", true}}) {
        std::optional<bool> answer;
        const Task<> leaving = Note(UnsavedWork::MayLeave(), &answer);
        ASSERT_FALSE(answer);
        EXPECT_EQ(Read(button).size(), 1u);
        EXPECT_EQ(answer, leaves);
    }
}

}  // namespace
