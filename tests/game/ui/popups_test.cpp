#include "engine/assets/preferences.h"
#include "game/data/store/careers.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/screens/new_content_popup.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/popups/game_popups.h"
#include "game/screens/popups/league_podiums.h"
#include "game/screens/popups/level_group_completed_dialog.h"
#include "game/shell/prizes.h"
#include "tests/game/levels/career_fixture.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {

class NewTrucksTest : public CareerModeTest {
protected:
    static bool MenuAnnouncesTrucks() {
        Enter<GameModeGarage>();
        Enter<GameModeMainMenu>();
        Run(0.3);
        return Find::First<TruckCollection>();
    }
};

TEST_F(NewTrucksTest, AreAnnouncedOnceAndNotToANewPlayer) {
    EXPECT_FALSE(MenuAnnouncesTrucks());
    Preferences::Set("LATEST_TRUCK_SHOWN", 95);  // an older version has stored this
    Database::profile->latestTruckSeenVersion = "0.0.1";
    EXPECT_TRUE(MenuAnnouncesTrucks());
    Press("OK");
    Database::profile->latestTruckSeenVersion = "0.0.1";
    EXPECT_FALSE(MenuAnnouncesTrucks());
}

static Task<bool> ToBool(Task<> task) {
    co_await std::move(task);
    co_return true;
}

class PodiumTest : public ScriptedBackendTest {
protected:
    PodiumTest() {
        const Task<> opening = Database::OpenAsync();
        RunUntil([&] { return opening.Done(); });
    }
    void Return(const std::string& player) {
        LogIn(player);
        Careers::Claim();
    }
    int Fetches() {
        const Subscription leaving = Loop::Add(Stage::Update, 0, [this] {  // the player leaves without claiming the prize
            auto* const podium = Find::First<LevelGroupCompletedDialog>();
            if (podium && !podium->IsClosing()) podium->Close(), podiums_++;
        });
        Await(GamePopups::ShowCompletedLeaguePopups());
        return int(std::ranges::count_if(requests_, [](auto& request) { return request.url.ends_with("LeaguePodiums"); }));
    }

    int podiums_ = 0;  // how many were shown
};

TEST_F(PodiumTest, AFailedFetchIsRepeatedAndAPrizeThatWasNotPaidIsRemembered) {
    EXPECT_EQ(Fetches(), 0);
    Return("ann");
    GamePopups::RecordLeagueRun(*std::make_shared<LevelGroup>());
    replies_ = {Refuses(141)};
    EXPECT_EQ(Fetches(), 1);

    replies_ = {Says(
        R"({"result":{"rewards":[7,{"rank":2,"levelGroup":{"__type":"Object","className":"LevelGroup","objectId":"g"}}]}})")};
    EXPECT_EQ(Fetches(), 2);
    EXPECT_EQ(Fetches(), 2);
    EXPECT_EQ(podiums_, 1);
    EXPECT_EQ(Preferences::Int("LEAGUE_PODIUM_UNCLAIMED_ann"), 1);
    EXPECT_TRUE(GamePopups::HasUnendedLeagueRun());
    EXPECT_EQ(std::stoll(Preferences::Text("LEAGUE_PODIUM_CHECKS_ann")) % 86'400'000, 3'600'000);
}

TEST_F(PodiumTest, SaysWhatThePlayerWillHave) {
    Return("ann");
    const auto league = std::make_shared<LevelGroup>();
    league->completedRotationDays = 7;
    LevelGroupCompletedDialog::Open(league, 2, 0);
    Run(0.2);
    EXPECT_EQ(UXMLDialog::TopModal()->Root()->Find<doc::Label>("lgc-total")->Get(),
              CashText(Database::profile->cash() + LeaguePrizes::ForPlace(2, 7)));
}

TEST_F(PodiumTest, NewsComeUpOnceAndThenTheMenuIsFree) {
    Return("ann");
    GamePopups::MarkAllSeen();
    Preferences::Set("FIRST_LOAD_COMPLETE", 1);
    Preferences::Set("CHANGESET", -7);
    const auto show = [&] {
        Await(ToBool(GamePopups::Show({[] { return true; }, [] {}, [] {}})));
        Run(0.1);
        return Find::First<NewContentMultiPageVideoPreviewPopupUI>();
    };
    auto* const news = show();
    ASSERT_TRUE(news);
    EXPECT_TRUE(DisableLegacyUI::WantsDisableLegacyUI());
    Destroy(&news->GetObject());
    Run(0.1);
    EXPECT_FALSE(DisableLegacyUI::WantsDisableLegacyUI());
    EXPECT_FALSE(show());
}

TEST_F(PodiumTest, TheServerIsAskedOnceADay) {
    Return("ann");
    Preferences::Set("LEAGUE_PODIUM_LAST_FETCH_ann", std::to_string(int64_t(DateTime::Now().UnixSeconds() * 1000)));
    EXPECT_EQ(Fetches(), 0);
    Preferences::Set("LEAGUE_PODIUM_LAST_FETCH_ann", "rubbish");
    replies_ = {Says(R"({"result":{"rewards":[]}})")};
    EXPECT_EQ(Fetches(), 1);
    EXPECT_FALSE(Preferences::Has("LEAGUE_PODIUM_CHECKS_ann") || Preferences::Has("LEAGUE_PODIUM_UNCLAIMED_ann"));
}

// A league's owner can change when the season ends, after the player has raced in it.
TEST_F(PodiumTest, WhileASeasonRunsTheServerIsAskedEachDayWhenItEnds) {
    Return("ann");
    Preferences::Set("LEAGUE_PODIUM_CHECKS_ann", "99999999999999");  // without the one for signing in
    replies_ = {Says(R"({"result":{"rewards":[],"ends":[88888800000000]}})")};
    EXPECT_EQ(Fetches(), 1);
    EXPECT_EQ(Preferences::Text("LEAGUE_PODIUM_CHECKS_ann"), "99999999999999,88888842000000");
}

}  // namespace game
