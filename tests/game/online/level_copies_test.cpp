#include "game/levels/files/level_copies.h"

#include <fmt/format.h>

#include "engine/assets/files.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/registration.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

// Anna builds levels on several machines. Each has a folder of its own.
class LevelCopiesTest : public OnlineTest {
protected:
    void SetUp() override {
        frameSleep_ = std::chrono::milliseconds(8);
        ConnectTo(backend_.server.url, backend_.server.id, backend_.server.key);
        ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync("anna@example.org", "Anna", "hunter2", false)).Success());
        Ownership::SetPlayer(ParseAccountAPI::User()->Id());
    }

    void GoTo(const std::string& machine) {
        std::error_code none;
        const Path others = folder_ / "others";
        std::filesystem::create_directories(others);
        std::filesystem::rename(LocalLevels::Folder(), Files::In(others, machine_), none);
        std::filesystem::rename(Files::In(others, machine), LocalLevels::Folder(), none);
        machine_ = machine;
    }

    static Bytes Containing(const std::string& text) {
        SceneEditData level;
        level.sceneEntityData.entities.push_back({-1, text, CommonEntityData::None(), nullptr, {}});
        return level.ToBytes();
    }
    static LevelPtr Here(std::size_t index = 0) { return LocalLevels::All().at(index); }
    static Bytes BytesOf(const LevelPtr& level) {
        return *Files::Read(Files::In(LocalLevels::Folder(), LocalLevels::IdOf(*level) + ".bytes"));
    }
    void Save(const std::string& content, LevelPtr level = nullptr) {
        if (!level) level = std::make_shared<PublishedLevel>(), level->SetName("Park");
        level->Set("GameModeData", Parse::Map{{"FREESTYLE", 1}});
        LocalLevels::Save(*level, Containing(content));
    }
    void Compare() { Await(Awaited(LevelCopies::Compare())); }
    // The account has what the laptop has made of the desktop's level. The desktop hasn't heard of it.
    void ChangeOnLaptop() {
        Save("ramps");
        Compare();
        GoTo("laptop");
        Compare();
        Save("ramps and cars", Here());
        Compare();
        GoTo("desktop");
    }
    static Task<int> Awaited(Task<> task) {
        co_await std::move(task);
        co_return 0;
    }
    std::string LatestInAccount() {
        const auto found = Await(LevelCopies::Find(Here())).Value();
        return found ? found->revision->States().state : "";
    }

    static std::size_t Messages() { return engine::Find::All<PopupDialog>().size(); }
    void BackUp() {
        backend_.Restart([&] { Copy(backend_.folder, folder_ / "backup"); });
    }
    void PutBack() {
        backend_.Restart([&] { Copy(folder_ / "backup", backend_.folder); });
    }

    Parse::BackendProcess backend_;
    std::string machine_ = "desktop";

private:
    static void Copy(const Path& from, const Path& to) {
        std::filesystem::remove_all(to);
        // The database belongs to a user of its own.
        ASSERT_EQ(std::system(fmt::format("cp -a '{}' '{}'", from.string(), to.string()).c_str()), 0);
    }
};

TEST_F(LevelCopiesTest, ALevelThatIsOpenedWhileAllOthersAreComingIsThereOnce) {
    for (const char* content : {"ramps", "cars", "loops"}) Save(content);
    EXPECT_EQ(LevelCopies::NotInAccount().size(), 3u);
    Compare();
    EXPECT_TRUE(LevelCopies::NotInAccount().empty());
    const auto opened = Await(LevelCopies::Find(Here())).Value();
    GoTo("laptop");
    const Task<> coming = LevelCopies::Compare(), twice = LevelCopies::Compare();
    const LevelPtr level = Await(LevelCopies::Fetch(opened));
    RunUntil([&] { return coming.Done() && twice.Done(); });
    EXPECT_EQ(LocalLevels::All().size(), 3u);
    EXPECT_TRUE(LocalLevels::IsLocal(*level));
}

TEST_F(LevelCopiesTest, ANewMachineGetsAllLevelsBack) {
    Save("ramps");
    LocalLevels::SavePicture(*Here(), Image{8, 8, Format::Colour, Bytes(8 * 8 * 4)});
    Compare();
    EXPECT_TRUE(LocalLevels::IsInAccount(*Here()));
    const Bytes level = BytesOf(Here());

    GoTo("laptop");
    Compare();
    ASSERT_EQ(LocalLevels::All().size(), 1u);
    EXPECT_EQ(Here()->Name(), "Park");
    EXPECT_EQ(LocalLevels::ModesOf(*Here()), std::vector<std::string>{"FREESTYLE"});
    EXPECT_TRUE((*Here())["Screenshot"]);
    EXPECT_EQ(BytesOf(Here()), level);
    Compare();
    EXPECT_EQ(LocalLevels::All().size(), 1u);
}

// A server may list levels without end, each of them 250 MB of nothing.
TEST_F(LevelCopiesTest, WhatIsNoLevelTakesNoRoomHere) {
    const Parse::Map sent{{"ownId", "nothing"},
                          {"state", "new"},
                          {"past", ""},
                          {"levelEditorVersion", 7},
                          {"told", Parse::Map{{"Name", "Nothing"}}},
                          {"data", ParseUtil::CompressData(Bytes(1000), "levelData.bytes")}};
    ASSERT_TRUE(Await(ParseUtil::CallCloudFunc<Parse::Data>("KeepLevelCopy", sent)).Success());
    Compare();
    EXPECT_TRUE(LocalLevels::All().empty());
}

TEST_F(LevelCopiesTest, ALevelThatStaysOpenStaysOneLevel) {
    const auto open = std::make_shared<PublishedLevel>();
    open->SetName("Park");
    for (const char* content : {"ramps", "ramps and cars", "ramps, cars and buses"}) Save(content, open), Compare();
    EXPECT_EQ(LocalLevels::All().size(), 1u);
    GoTo("laptop");
    Compare();
    EXPECT_EQ(LocalLevels::All().size(), 1u);
}

// The laptop builds on offline, from a copy that still has the old name.
TEST_F(LevelCopiesTest, ANewNameStaysThoughAnotherMachineBuildsOn) {
    Save("ramps");
    Compare();
    GoTo("laptop");
    Compare();
    const LevelPtr open = Here();
    GoTo("desktop");
    const LevelPtr renamed = Here();
    renamed->SetName("Dusty Castle");
    Save("ramps", renamed);
    Compare();

    GoTo("laptop");
    for (const char* content : {"ramps and cars", "ramps, cars and buses"}) {
        Save(content, open);
        Compare();
        EXPECT_EQ(Here()->Name(), "Dusty Castle");
    }
    GoTo("desktop");
    const auto there = Await(LevelCopies::Find(Here())).Value();
    EXPECT_TRUE(there->revision->States().HasGoneOnFrom(Here()->lineage)) << "nobody needs to choose";
    Await(LevelCopies::Fetch(there, Here()));
    EXPECT_EQ(Here()->Name(), "Dusty Castle");
    EXPECT_EQ(BytesOf(Here()), Containing("ramps, cars and buses"));
}

TEST_F(LevelCopiesTest, ANameThatWasGivenHereStaysThoughAnotherMachineGivesOne) {
    Save("ramps");
    Compare();
    GoTo("laptop");
    Compare();
    const LevelPtr renamed = Here();
    renamed->SetName("Dusty Castle");
    Save("ramps", renamed);
    Compare();
    GoTo("desktop");
    const LevelPtr open = Here();
    open->SetName("Mud Hole");
    Save("ramps", open);
    Compare();
    EXPECT_EQ(Here()->Name(), "Mud Hole");
}

TEST_F(LevelCopiesTest, WhoeverSignsOutWhileLevelsComeLeavesNoneToTheNextPlayer) {
    Save("ramps");
    Compare();
    for (const auto& [machine, meanwhile] : {std::pair("laptop", "GetLevelCopy"), std::pair("netbook", "/files/")}) {
        GoTo(machine);
        const Subscription signingOut = Web::Answer([&](const WebRequest& request) -> std::optional<WebReply> {
            if (request.url.contains(meanwhile)) Ownership::SetPlayer("ben");
            return {};
        });
        Compare();
        EXPECT_EQ(Ownership::Player(), "ben");
        EXPECT_TRUE(LocalLevels::All().empty()) << meanwhile;
        Ownership::SetPlayer(ParseAccountAPI::User()->Id());
    }
}

TEST_F(LevelCopiesTest, WhatWasSavedOnTwoMachinesStaysTwice) {
    ChangeOnLaptop();
    const auto there = Await(LevelCopies::Find(Here())).Value();
    EXPECT_TRUE(there->revision->States().HasGoneOnFrom(Here()->lineage));
    Save("ramps and buses", Here());
    const std::string ours = Here()->lineage.state;
    EXPECT_FALSE(there->revision->States().HasGoneOnFrom(Here()->lineage));
    Await(LevelCopies::Fetch(there, Here()));
    ASSERT_EQ(LocalLevels::All().size(), 2u) << "the account hadn't got the buses yet";
    EXPECT_EQ(BytesOf(Here(0)), Containing("ramps and cars"));
    EXPECT_EQ(Here(1)->lineage.state, ours);
}

TEST_F(LevelCopiesTest, WhoeverHasChosenOnOneMachineIsNotAskedOnTheOther) {
    ChangeOnLaptop();
    Save("ramps and buses", Here());
    const auto laptops = Await(LevelCopies::Find(Here())).Value();
    Await(Awaited(LevelCopies::GoOnWith(Here(), laptops)));
    Save("ramps, buses and trees", Here());
    Compare();
    EXPECT_EQ(engine::Find::All<PopupDialog>().size(), 0u);
    GoTo("laptop");
    const auto there = Await(LevelCopies::Find(Here())).Value();
    EXPECT_TRUE(there->revision->States().HasGoneOnFrom(Here()->lineage));
    EXPECT_EQ(BytesOf(Await(LevelCopies::Fetch(there, Here()))), Containing("ramps, buses and trees"));
    EXPECT_EQ(LocalLevels::All().size(), 1u);
    const auto revisions = Await(Revision::GetAllByLevel(there->level->Id(), false, 10)).Value();
    ASSERT_EQ(revisions.size(), 1u) << "REVERT brings back the laptop's";
    EXPECT_EQ(revisions[0]->Id(), laptops->revision->Id());
}

// The laptop has changed the level while it was open here.
TEST_F(LevelCopiesTest, WhoeverPrefersTheOlderCopyFindsItOnAllMachines) {
    ChangeOnLaptop();
    const LevelPtr open = Here();
    Await(Awaited(LevelCopies::GoOnWith(open, Await(LevelCopies::Find(open)).Value())));
    Save("ramps", open);
    Compare();
    GoTo("laptop");
    const auto there = Await(LevelCopies::Find(Here())).Value();
    EXPECT_FALSE(Here()->lineage.HasGoneOnFrom(there->revision->States()));
    EXPECT_EQ(BytesOf(Await(LevelCopies::Fetch(there, Here()))), Containing("ramps"));
}

// The desktop's last save reached the account. Then the server was put back to an older state, and the laptop saved.
TEST_F(LevelCopiesTest, WhatAServerHasLostStaysThoughAnotherMachineHasSavedSince) {
    ChangeOnLaptop();
    Save("ramps and buses", Here());
    const std::string ours = Here()->lineage.state;
    LocalLevels::NoteInAccount(*Here(), ours);

    Await(LevelCopies::Fetch(Await(LevelCopies::Find(Here())).Value(), Here()));
    ASSERT_EQ(LocalLevels::All().size(), 2u) << "only this machine had the buses";
    LocalLevels::Delete(*Here(1));

    Save("ramps and buses", Here());
    LocalLevels::NoteInAccount(*Here(), Here()->lineage.state);
    GoTo("laptop");
    Save("ramps, cars and trees", Here());
    Compare();
    GoTo("desktop");
    Compare();
    EXPECT_EQ(LatestInAccount(), Here()->lineage.state);
}

TEST_F(LevelCopiesTest, WhoeverHasPublishedALevelReadsOnceThatItsServerHasLostThat) {
    BackUp();
    Save("ramps");
    Save("cars");
    const LevelPtr draft = Here(), record = Await(LevelCopies::StoreRecordOf(draft)).Value();
    record->lineage = draft->lineage, record->revisionText = "First version";
    Parse::Map parameters = Await(record->GenerateLevelSaveParameters(SceneEditData::FromBytes(BytesOf(draft)), true));
    ASSERT_TRUE(Await(record->Save(std::move(parameters))).Success());
    LocalLevels::NotePublished(*draft, *record);
    Compare();
    EXPECT_EQ(Messages(), 0u);
    PutBack();
    Compare();
    EXPECT_EQ(Messages(), 1u);
    Compare();
    EXPECT_EQ(Messages(), 1u);
}

// The laptop had no line when the desktop built on.
TEST_F(LevelCopiesTest, WhoeverKnowsThatALevelChangedElsewhereReadsItOnceThoughItsServerIsPutBack) {
    Save("ramps");
    Compare();
    GoTo("laptop");
    Compare();
    GoTo("desktop");
    BackUp();
    Save("ramps and cars", Here());
    Compare();
    GoTo("laptop");
    Save("ramps and buses", Here());
    EXPECT_EQ(Messages(), 0u);
    Compare();
    EXPECT_EQ(Messages(), 1u);
    PutBack();
    for (const char* machine : {"desktop", "laptop", "desktop"}) GoTo(machine), Compare();
    EXPECT_EQ(Messages(), 1u);
    Save("ramps, cars and trees", Here());
    Compare();
    EXPECT_EQ(Messages(), 2u) << "this is new";
}

TEST_F(LevelCopiesTest, AnAccountThatHasLostLevelsGetsThemAgainButNotDeletedOnes) {
    Save("ramps");
    Save("cars");
    Compare();
    GoTo("laptop");
    Compare();
    LocalLevels::Delete(*Here());
    Compare();
    Compare();
    EXPECT_EQ(LocalLevels::All().size(), 1u);
    GoTo("desktop");
    Compare();
    EXPECT_EQ(LocalLevels::All().size(), 2u) << "nothing is deleted on another machine";
    GoTo("a new one");
    Compare();
    EXPECT_EQ(LocalLevels::All().size(), 1u);
}

}  // namespace
}  // namespace game
