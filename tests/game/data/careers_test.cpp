#include "game/data/store/careers.h"

#include <fmt/format.h>

#include <thread>

#include "engine/assets/preferences.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/database_assets.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/cloud_archive.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/recovery.h"
#include "game/data/store/trucks.h"
#include "game/framework/platform/native_platform.h"
#include "game/online/backend/account_platform.h"
#include "game/online/backend/ownership.h"
#include "tests/game/data/database_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;

namespace {

// A machine on which several people play. Their accounts have no saved games on the server.
class CareersTest : public DatabaseTest {
protected:
    using Map = Parse::Map;

    CareersTest() {
        NativePlatform::ofGame = &platform_;
        CloudStandIn::Install([](std::string name, Map) static -> Task<Response<Map>> {
            if (name == "ListSavedGames") co_return Map{{"saves", std::vector<Parse::Data>()}};
            co_return Response<Map>::Failure();
        });
        Database::StoreObject(GameEntities::TruckUnlocked(5));  // a player without a truck would get the money for one
        Win(111);
    }
    ~CareersTest() override { NativePlatform::ofGame = nullptr; }

    // Opens the career that fits the account. The player presses this button at each question.
    static void Follow(const char* button) {
        const Task<bool> following = Careers::FollowPlayer();
        for (int i = 0; i < 600 && !following.Done(); i++) {
            Run(0.05);
            for (PopupDialog* popup : Find::All<PopupDialog>())
                if (popup->IsWired() && !popup->IsClosing() && popup->Root()->Find(button))
                    questions_++, popup->Press(StandsFirst(*popup, "The open one") ? button == kYes ? kNo : kYes : button);
        }
        EXPECT_TRUE(following.Done());
    }
    static bool StandsFirst(PopupDialog& question, std::string_view label) {
        return question.Root()->Find<doc::Button>("confirm")->Get() == label;
    }
    static void SignIn(const char* who, const char* button = kNo) {
        CloudStandIn::SignIn(who);
        Run(0.1);
        ParseAccountAPI::OnLogin.Raise();
        questions_ = 0;
        Follow(button);  // opens the player's own career
        Follow(button);  // the career may have been continued on another machine
    }
    static void SignOut() { EXPECT_TRUE(Await(ParseAccountAPI::LogoutAsync()).Success()); }
    static Task<Response<Map>> Say(Response<Map> answer) { co_return answer; }
    static constexpr const char *kYes = "confirm", *kNo = "deny";
    static inline int questions_ = 0;  // the number of questions at the last login

    static void Win(int cash) {
        Database::profile->cash_ = cash;
        Database::SaveProfile();
    }
    static int Cash() { return Database::profile->cash(); }

    NativePlatform platform_{std::make_shared<AccountPlatform>()};
};

TEST_F(CareersTest, EachPlayerFindsTheirOwn) {
    SignIn("ann", kYes);
    EXPECT_EQ(Cash(), 111) << "she says that the open one is hers";
    Win(222);
    SignOut();
    EXPECT_EQ(Cash(), 111);
    SignIn("ben");
    EXPECT_EQ(Cash(), Database::kStarterCash) << "a visitor has no part in it";
    Win(333);
    SignIn("ann");  // Ben isn't asked
    EXPECT_EQ(Cash(), 222);
    EXPECT_EQ(questions_, 0);

    Parse::Client::Forget();  // as when the server is off, or the session has expired
    Await(Careers::FollowPlayer());
    EXPECT_EQ(Cash(), 222);
    OpenAgain();
    EXPECT_TRUE(Careers::IsPlayers());
}

// Automatic copies of a month stay for a year.
TEST_F(CareersTest, HoweverMuchIsWonSinceAnOldCopyIsNotTakenForAnotherMachines) {
    SignIn("ann", kYes);
    const Parse::Data copy = Map{{"name", "AUTO_SAVE_March.pc"}, {"state", Database::CareerHere()->state}, {"cash", 111}};
    CloudStandIn::Install([copy](const std::string& name, const Map&) {
        return Say(name == "ListSavedGames" ? Response<Map>(Map{{"saves", std::vector{copy}}}) : Response<Map>::Failure());
    });
    for (int month = 1; month < 4; month++) {
        Win(1000 * month);
        Database::CareerOwner career = *Database::OwnerIn(*Database::ObjectDb());
        for (int win = 0; win < 3000; win++) Lineage::Note(career.states, fmt::format("{} {}", month, win));
        Database::Put(*Database::ObjectDb(), career);
        SignIn("ann");
        EXPECT_EQ(questions_, 0) << month;
    }
}

// Ann has an account at each of two servers, and uses them alternately.
TEST_F(CareersTest, TheOneThatHasGoneOnIsOfferedOnce) {
    SignIn("ann", kYes);
    Win(222);
    Parse::Client::Forget();  // as when this server is off
    SignIn("ann_there", kYes);
    EXPECT_EQ(Cash(), 222);
    Win(333);
    SignIn("ann", kNo);
    EXPECT_EQ(Cash(), 222);
    EXPECT_EQ(questions_, 1);
    Win(250);
    SignIn("ann", kYes);
    EXPECT_EQ(questions_, 0) << "she has turned it down";

    SignIn("ann_there", kYes);
    EXPECT_EQ(Cash(), 250) << "hers from the other server";
    Win(444);
    SignIn("ann", kYes);
    EXPECT_EQ(Cash(), 444);
    SignIn("ann_there", kNo);
    EXPECT_EQ(questions_, 0) << "both are as far";
    SignIn("ben", kNo);
    Win(999);
    SignIn("ann", kNo);
    EXPECT_EQ(questions_, 0) << "what others win is none of hers";
}

TEST_F(CareersTest, ACopyThatAPlayerLeftIsOfNobodyElse) {
    SignIn("ann", kYes);
    Win(222);
    SignOut();
    ASSERT_TRUE(Await(CloudSaveController::ReplaceKeeping([] { return Careers::GoOnWithCopy("ann"); })));
    SignIn("carl", kYes);  // "It's mine"
    EXPECT_EQ(Cash(), 222);
    Win(999);
    SignIn("ann", kYes);
    EXPECT_EQ(questions_, 0);
    EXPECT_EQ(Cash(), 222);
    Win(300);
    SignIn("carl", kYes);
    EXPECT_EQ(questions_, 0);
    EXPECT_EQ(Cash(), 999);
}

// Both have started from the machine's career, and he hasn't played on.
TEST_F(CareersTest, ACopyThatAPlayerLeftIsNotOfferedToWhoBeganWithTheSameCareer) {
    SignIn("pia", kYes);
    Win(777);
    SignOut();
    SignIn("quin", kYes);
    SignOut();
    SignIn("pia");
    SignOut();
    ASSERT_TRUE(Await(CloudSaveController::ReplaceKeeping([] { return Careers::GoOnWithCopy("pia"); })));
    SignIn("quin", kYes);
    EXPECT_EQ(questions_, 0);
    EXPECT_EQ(Cash(), 111);
    SignOut();
    SignIn("carl", kYes);  // "It's mine"
    SignOut();
    Win(888);
    SignIn("carl", kYes);
    EXPECT_EQ(Cash(), 888) << "he has gone on with it without his account";
}

// She signs out at home, and then registers at the club. Before that, her first session has ended, or the game was started
// with another server.
TEST_F(CareersTest, WhoeverSignsOutGivesBackTheCareerThatTheyFound) {
    SignIn("dad", kYes);
    Win(450);
    Parse::Client::Forget();
    SignIn("zoe", kNo);
    Win(222'000);
    SignIn("ann", kNo);
    SignOut();
    EXPECT_EQ(Cash(), 222'000);
    SignIn("dad", kNo);
    SignOut();  // the career doesn't belong to him any more
    SignOut();
    EXPECT_EQ(Cash(), 111) << "of those that were there before, nobody is left";
    EXPECT_EQ(Ownership::Player(), Ownership::kMachine);
}

TEST_F(CareersTest, WhoeverSignsOutIsGoneAlsoWhileTheServerHangs) {
    SignIn("ann", kYes);
    Win(222);
    CloudStandIn::Install([](std::string, Map) static -> Task<Response<Map>> {
        co_await Promise<>();
        co_return Map();
    });
    const Task<Response<>> leaving = ParseAccountAPI::LogoutAsync();
    for (int i = 0; i < 600 && !leaving.Done(); i++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(15));  // waiting for a server takes real time, not the game's
        Frame();
    }
    ASSERT_TRUE(leaving.Done());
    EXPECT_EQ(Ownership::Player(), Ownership::kMachine);
    Follow(kNo);  // the main menu finds out whose career it must show
    EXPECT_EQ(Cash(), 111);
}

// She goes back to an older career, and signs out while it is open.
TEST_F(CareersTest, WhatWaitsIsReplacedOnlyByWhatHasGoneOnFromIt) {
    CloudSaveController::EnableAutoSave(false);
    SignIn("ann", kYes);
    const auto older = Await(Database::GetZippedDatabaseAsync());
    Win(900'000);
    SignOut();
    SignIn("ann");
    ASSERT_TRUE(Await(Database::CreateDatabaseFromZip(*older)));
    EXPECT_EQ(Cash(), 111);
    SignOut();
    std::vector<int> kept;
    for (const CloudSaveMetadata& save : Await(platform_.GetCloudSaves()))
        kept.push_back(Await(Database::LookIntoArchive(*Await(platform_.LoadFromCloud(save.name, {})))).value().cash);
    EXPECT_EQ(kept, std::vector{900'000});
}

// The list of saved games doesn't contain the state of such a career. So the whole career is downloaded, once.
TEST_F(CareersTest, WhatAnOlderVersionSavedElsewhereIsOfferedOnce) {
    Careers::NoteState();
    Win(900'000);
    const Bytes newer = *Await(Database::GetZippedDatabaseAsync());
    Win(111);
    SignIn("ann", kYes);
    int fetched = 0;
    CloudStandIn::Install([&](const std::string& name, const Map&) {
        if (name == "LoadSavedGame") return fetched++, Say(Map{{"data", newer}});
        if (name != "ListSavedGames") return Say(Response<Map>::Failure());
        return Say(Map{{"saves", std::vector<Parse::Data>{Map{{"name", "AUTO_SAVE_Monday.laptop"}, {"savedAt", 5.0}}}}});
    });
    SignIn("ann", kNo);
    EXPECT_EQ(questions_, 1);
    EXPECT_EQ(Cash(), 111);
    SignIn("ann", kNo);
    const int before = fetched;
    SignIn("ann", kNo);
    EXPECT_EQ(questions_, 0) << "she has turned it down";
    EXPECT_EQ(fetched, before);
}

// She has copied the folder to another machine, so both machines save under the same name.
TEST_F(CareersTest, WhoeverChoosesTheOtherOneGetsItAlsoIfTheOpenOneTakesItsNameMeanwhile) {
    Careers::NoteState();
    Win(900'000);
    Bytes saved = *Await(Database::GetZippedDatabaseAsync());
    const std::string state = Database::CareerHere()->state;
    Win(111);
    SignIn("ann", kYes);
    CloudStandIn::Install([&](const std::string& name, const Map& parameters) {
        const Map listed{{"name", "AUTO_SAVE_Monday.home"}, {"savedAt", 5.0}, {"state", state}, {"cash", 900'000}};
        if (name == "ListSavedGames") return Say(Map{{"saves", std::vector<Parse::Data>{listed}}});
        if (name == "LoadSavedGame") return Say(Map{{"data", saved}});
        if (name != "SaveGame") return Say(Response<Map>::Failure());
        saved = parameters["data"].To<Bytes>().value();
        return Say(Map());
    });
    SignIn("ann", kYes);
    EXPECT_EQ(Cash(), 900'000);
}

// She has played on two machines without a connection, and goes on with the laptop's career on both.
TEST_F(CareersTest, WhoeverHasChosenOnOneMachineIsNotAskedOnTheOther) {
    SignIn("ann", kYes);
    struct Save {
        std::string name;
        Bytes data;
        Database::CareerFacts career;
    };
    const auto copy = [](std::string name) {
        const auto career = Careers::NoteState().value();
        return Save{std::move(name), Await(Database::GetZippedDatabaseAsync()).value(), career};
    };
    const auto goTo = [](const Save& machine) {
        ASSERT_TRUE(Await(Database::CreateDatabaseFromZip(machine.data)));
        Database::Put(*Database::ObjectDb(), machine.career.owner);  // which knows nothing of the other machine
    };
    std::vector<Save> account;
    CloudStandIn::Install([&](const std::string& name, const Map& parameters) {
        const auto found = std::ranges::find(account, parameters["name"].Text(), &Save::name);
        if (name == "LoadSavedGame" && found != account.end()) return Say(Map{{"data", found->data}});
        if (name != "ListSavedGames") return Say(Response<Map>::Failure());
        std::vector<Parse::Data> saves;
        for (const Save& save : account)
            saves.push_back(Map{{"name", save.name},
                                {"savedAt", double(saves.size())},
                                {"state", save.career.state},
                                {"hasGoneOn", save.career.Knows(parameters["state"].Text())}});
        return Say(Map{{"saves", std::move(saves)}});
    });
    const Save before = copy("");
    Win(200);
    const Save laptops = copy("AUTO_SAVE_Monday.laptop");
    goTo(before);
    Win(300);
    const Save desktops = copy("AUTO_SAVE_Monday.desktop");

    account = {laptops};
    SignIn("ann", kYes);
    EXPECT_EQ(questions_, 1);
    EXPECT_EQ(Cash(), 200);
    account = {laptops, desktops, copy("AUTO_SAVE_Tuesday.desktop")};
    goTo(laptops);
    SignIn("ann", kYes);
    EXPECT_EQ(questions_, 0) << "on the laptop";
    EXPECT_EQ(Cash(), 200);
}

// He signs in while her career is being uploaded to her account.
TEST_F(CareersTest, NobodysCareerReachesTheAccountOfWhoSignsInNext) {
    SignIn("ann", kYes);
    const Bytes hers = *Await(Database::GetZippedDatabaseAsync());
    std::vector<std::string> got;
    CloudStandIn::Install([&](const std::string& name, const Map&) {
        if (name == "SaveGame") got.push_back(ParseAccountAPI::User()->Id());
        return Say(Map());
    });
    for (int frames = 0; frames < 12; frames++) {
        CloudStandIn::SignIn("ann");
        Run(0.1);
        const Task<bool> saving = platform_.SaveToCloud(hers, {}, "AUTO_SAVE_" + std::to_string(frames));
        for (int i = 0; i < frames; i++) std::this_thread::sleep_for(std::chrono::milliseconds(1)), Frame();
        CloudStandIn::SignIn("ben");
        for (int i = 0; i < 1000 && !saving.Done(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(1)), Frame();
        ASSERT_TRUE(saving.Done());
    }
    EXPECT_EQ(std::ranges::count(got, "ben"), 0);
}

TEST_F(CareersTest, EachPlayerOfAMachineHasOlderCopies) {
    std::vector<std::string> weeks;
    CloudStandIn::Install([&](const std::string& name, const Map& parameters) {
        if (name == "SaveGame" && parameters["name"].Text().starts_with("AUTO_SAVE_WEEK"))
            weeks.push_back(ParseAccountAPI::User()->Id());
        return Say(Map());
    });
    for (const char* who : {"ann", "ben"}) {
        SignIn(who, kYes);
        Win(Cash() + 1000);
        EXPECT_TRUE(Await(CloudSaveController::SaveNowAsync()));
    }
    EXPECT_EQ(weeks, (std::vector<std::string>{"ann", "ben"}));
}

// The server may have been slow, and the player has closed the game meanwhile.
TEST_F(CareersTest, AListOfSavedGamesThatComesLateFindsTheStoreClosed) {
    SignIn("ann"), SignOut(), SignIn("ben");
    const std::size_t all = Careers::Waiting().size();
    Database::Close();
    EXPECT_GE(Careers::Waiting().size(), all);
}

// Her career's file is damaged, and the game has opened an empty career instead.
TEST_F(CareersTest, ALostCareerReplacesNoCopy) {
    SignIn("ann", kYes);
    Win(222);
    SignOut();
    SignIn("ann");
    Database::Close();
    std::filesystem::resize_file(Database::DbPath() / RecordStore::kFile, 0);
    OpenAgain();
    ASSERT_TRUE(Database::LostCareer());
    SignOut();
    EXPECT_EQ(Careers::WaitingOf("ann")->cash, 222);
    SignIn("ann");
    EXPECT_EQ(Cash(), 222);
}

// Her account has a painted truck, so she can drive without buying one, and has come in last. The money that she has spent on
// an arena is given back at the next start.
TEST_F(CareersTest, ACareerWithoutCashOrBoughtTrucksIsKeptToo) {
    SignIn("ann", kNo);  // "Begin a new one"
    EXPECT_FALSE(Database::CareerHere()->IsPlayed()) << "nothing is there to be kept";
    Database::SetUnlockedLevel(3);
    const Database::CareerFacts hers = Database::CareerHere().value();
    ASSERT_TRUE(Await(CloudSaveController::ReplaceKeeping([] { return Careers::GoOnWithCopy(Ownership::kMachine); })));
    EXPECT_EQ(Cash(), 111);
    const auto isHers = [&](const CloudSaveMetadata& save) {
        return Await(Database::LookIntoArchive(*Await(platform_.LoadFromCloud(save.name, {})))).value().state == hers.state;
    };
    EXPECT_TRUE(std::ranges::any_of(Await(platform_.GetCloudSaves()), isHers));
}

TEST_F(CareersTest, WhatWasOnlyCustomisedCountsAndWhatOlderVersionsNotedToo) {
    const auto facts = [] { return Database::CareerHere().value(); };
    Careers::NoteState();
    const Database::CareerFacts before = facts();
    Database::SaveTruckReward(5, Bytes(9), false);
    EXPECT_NE(facts().state, before.state);
    EXPECT_TRUE(facts().HasGoneOnFrom(before));
    EXPECT_FALSE(before.HasGoneOnFrom(facts()));

    Database::CareerFacts after = facts();
    after.past = {before.olderState};
    EXPECT_TRUE(after.HasGoneOnFrom(before));
}

TEST_F(CareersTest, APlayerOfTheSameNameAtAnotherServerIsOfferedTheirCareer) {
    Preferences::Set("PLAYER_NAME ann", std::string_view("Ann"));
    Preferences::Set("PLAYER_NAME ann_there", std::string_view("ann"));
    SignIn("ann", kYes);
    Win(222);
    SignOut();
    SignIn("ann_there", kYes);
    EXPECT_EQ(questions_, 2) << "whose the machine's is, and whether to go on with that from home";
    EXPECT_EQ(Cash(), 222);
}

TEST_F(CareersTest, NobodySignsInWhoPutsTheQuestionAway) {
    CloudStandIn::SignIn("ann");
    Run(0.1);
    const Task<bool> opening = ParseAccountAPI::changeCareer("ann");
    for (int i = 0; i < 100 && !opening.Done(); i++) {
        Run(0.05);
        if (auto* question = Find::First<PopupDialog>()) question->Close();
    }
    ASSERT_TRUE(opening.Done());
    EXPECT_EQ(Careers::Owner(), Ownership::kMachine);
    EXPECT_FALSE(Careers::WaitingOf("ann"));
}

TEST_F(CareersTest, ThePaintedTruckStaysSelected) {
    SignIn("ann", kYes);
    Database::ShowLiveriesOf("ann");
    const int truck = Database::SetUnlockedLivery(*Database::Truck(1005));
    Database::profile->truck = truck;
    Database::SaveProfile();
    SignOut();
    EXPECT_NE(Database::profile->truck, truck);
    SignIn("ann");
    EXPECT_EQ(Database::profile->truck, truck);
}

// A new player who signs up in the showroom must not buy another truck by mistake.
TEST_F(CareersTest, ATruckThatIsOnlyLookedAtStaysSelected) {
    const auto isForSale = [](const TruckAsset* truck) { return !Database::IsTruckUnlocked(truck->oid); };
    const int truck = (*std::ranges::find_if(DatabaseAssets::AllTrucks, isForSale))->oid;
    Database::profile->truck = truck;
    SignIn("ann", kYes);
    EXPECT_EQ(Database::profile->truck, truck);
}

TEST_F(CareersTest, WhatTheyHadPaintedBeforeTheySignedInComesAlong) {
    Database::profile->truck = Database::SetUnlockedLivery(*Database::Truck(1005));
    Database::SaveProfile();
    CloudStandIn::SignIn("ann");
    Run(0.1);
    Follow(kYes);
    ASSERT_EQ(Database::LiveriesUnlocked().size(), 1u);
    EXPECT_EQ(Database::profile->truck, Database::LiveriesUnlocked()[0].truck) << "it is still the selected one";
}

TEST_F(CareersTest, ANewNameThatATruckGetsWhileItsPlayerIsSignedOutComesAlongWhenTheySignInAgain) {
    Database::ShowLiveriesOf("");
    Database::SetUnlockedLivery(*Database::Truck(1005));
    SignIn("ann", kYes);
    const int hers = Database::LiveriesUnlocked().at(0).truck;
    for (const char* name : {"lizard", "dragon"}) {
        SignOut();
        Database::ShowLiveriesOf("");
        Database::SaveTruckNameOverride(Database::LiveriesUnlocked().at(0).truck, name, false);
        SignIn("ann");
        ASSERT_EQ(Database::LiveriesUnlocked().size(), 1u);
        EXPECT_EQ(Database::LiveriesUnlocked()[0].truckName, name);
        EXPECT_EQ(Database::LiveriesUnlocked()[0].truck, hers) << "her career knows it by this number";
    }
    Database::SaveTruckNameOverride(hers, "gecko", false);
    SignOut();
    SignIn("ann");
    EXPECT_EQ(Database::LiveriesUnlocked().at(0).truckName, "gecko") << "that is newer";
    SignIn("ben");
    EXPECT_TRUE(Database::LiveriesUnlocked().empty());
}

TEST_F(CareersTest, WhoeverPlaysCanGoOnWithACopyOfAnyCareerAndItsPaintedTrucks) {
    SignIn("ann", kYes);
    Win(222);
    Database::ShowLiveriesOf("ann");
    Database::SaveTruckNameOverride(Database::SetUnlockedLivery(*Database::Truck(1005)), "lizard", false);
    SignOut();
    Database::ShowLiveriesOf("");
    EXPECT_TRUE(Database::LiveriesUnlocked().empty());
    const auto all = Await(CloudSaveController::ListAsync());
    const auto anns = std::ranges::find_if(all, &CloudSaveController::IsCareer);
    ASSERT_NE(anns, all.end());
    EXPECT_EQ(CloudSaveController::OwnerOf(*anns), "ann");
    for (int i = 0; i < 2; i++) {
        ASSERT_TRUE(Await(CloudSaveController::ReplaceKeeping([] { return Careers::GoOnWithCopy("ann"); })));
        EXPECT_EQ(Cash(), 222);
        ASSERT_EQ(Database::LiveriesUnlocked().size(), 1u);
        EXPECT_EQ(Database::LiveriesUnlocked()[0].truckName, "lizard");
    }
    Database::DeleteLiveryUnlockedRecord(Database::LiveriesUnlocked()[0]);
    Win(0);
    SignIn("ann", kNo);
    EXPECT_EQ(Cash(), 222);
    EXPECT_EQ(Database::LiveriesUnlocked().size(), 1u) << "her own stay as they are";
}

TEST_F(CareersTest, ASavedGameBringsItsPaintedTrucksToAMachineThatNeverHadThem) {
    Database::SaveTruckNameOverride(Database::SetUnlockedLivery(*Database::Truck(1005)), "lizard", false);
    Win(222);
    const Bytes saved = Await(Database::GetZippedDatabaseAsync()).value();
    Database::DeleteLiveryUnlockedRecord(Database::LiveriesUnlocked().at(0));
    ASSERT_TRUE(Await(Database::CreateDatabaseFromZip(saved)));
    EXPECT_EQ(Cash(), 222);
    ASSERT_EQ(Database::LiveriesUnlocked().size(), 1u);
    EXPECT_EQ(Database::LiveriesUnlocked()[0].truckName, "lizard");
}

// If he played on with an empty career, that would soon be saved in place of his real one.
TEST_F(CareersTest, NobodySignsInWhoseCareerCannotBeOpened) {
    for (const bool isListed : {false, true}) {
        CloudStandIn::Install([isListed](const std::string& name, const Map&) {
            if (!isListed || name != "ListSavedGames") return Say(Response<Map>::Failure());
            return Say(Map{{"saves", std::vector<Parse::Data>{Map{{"name", "AUTO_SAVE_Monday.laptop"}, {"savedAt", 5.0}}}}});
        });
        CloudStandIn::SignIn("ben");
        Run(0.1);
        const Task<bool> changing = ParseAccountAPI::changeCareer("ben");
        for (int i = 0; i < 200 && !changing.Done(); i++) Run(0.05);
        ASSERT_TRUE(changing.Done());
        EXPECT_EQ(Cash(), 111);
        EXPECT_EQ(Careers::Owner(), Ownership::kMachine) << isListed;
        auto* const told = Find::First<PopupDialog>();
        ASSERT_TRUE(told) << "he reads why";
        told->Close();
        Run(1);
    }
}

TEST_F(CareersTest, SavedGamesOfTheMachineAreThereForWhoeverPlays) {
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    SignIn("ann", kYes);
    Win(222);
    const auto saves = Await(platform_.GetCloudSaves());
    ASSERT_EQ(saves.size(), 1u);
    EXPECT_TRUE(Await(platform_.LoadFromCloud(saves[0].name, saves[0].deviceName)));

    Parse::Client::Forget();  // everything that she saves while the server is away still belongs to her
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    const auto listed = Await(platform_.GetCloudSaves());
    EXPECT_EQ(std::ranges::count(listed, "ann", &CloudSaveController::OwnerOf), 1);
    EXPECT_EQ(listed.size(), 2u);
}

}  // namespace
