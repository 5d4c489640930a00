#include "game/data/store/careers.h"

#include "game/data/records/unlocks.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/player.h"
#include "game/framework/platform/native_platform.h"
#include "game/online/backend/account_platform.h"
#include "game/online/backend/ownership.h"
#include "tests/game/data/database_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;

namespace {

// A machine on which several people play. The accounts have nothing on the server.
class CareersTest : public DatabaseTest {
protected:
    using Map = Parse::Map;

    CareersTest() {
        NativePlatform::ofGame = &platform_;
        CloudStandIn::Install([](std::string name, Map) static -> Task<Response<Map>> {
            if (name == "ListSavedGames") co_return Map{{"saves", std::vector<Parse::Data>()}};
            co_return Response<Map>::Failure();
        });
        Database::StoreObject(GameEntities::TruckUnlocked(5));  // whoever has none gets the cash for one
        Win(111);
    }
    ~CareersTest() override { NativePlatform::ofGame = nullptr; }

    static void SignIn(const char* who) {
        CloudStandIn::SignIn(who);
        Run(0.1);
        ParseAccountAPI::OnLogin.Raise();
        Await(Careers::FollowPlayer());
    }
    static void SignUp(const char* who) {
        CloudStandIn::SignIn(who);
        Run(0.1);
        Ownership::NoteSignUp();
        SignIn(who);
    }
    static void SignOut() {
        Parse::Client::Forget();
        ParseAccountAPI::OnLogout.Raise();
        Await(Careers::FollowPlayer());
    }
    static void Win(int cash) {
        Database::profile->cash_ = cash;
        Database::SaveProfile();
    }
    static int Cash() { return Database::profile->cash(); }

    NativePlatform platform_{std::make_shared<AccountPlatform>()};
};

TEST_F(CareersTest, EachPlayerFindsTheirOwn) {
    SignUp("ann");
    EXPECT_EQ(Cash(), 111) << "a new account goes on with a copy of what was played without one";
    Win(222);
    SignOut();
    EXPECT_EQ(Cash(), 111);
    SignIn("ben");
    EXPECT_EQ(Cash(), Database::kStarterCash) << "a visitor has no part in it";
    Win(333);
    SignIn("ann");  // without a word from Ben
    EXPECT_EQ(Cash(), 222);

    Parse::Client::Forget();  // the server is off, or the session has expired
    Await(Careers::FollowPlayer());
    EXPECT_EQ(Cash(), 222);
    OpenAgain();
    EXPECT_TRUE(Careers::IsPlayers());
}

TEST_F(CareersTest, OfAnotherAccountIsTakenAlongOnlyByItsPlayer) {
    SignUp("ann");
    Win(222);
    Parse::Client::Forget();  // her session has expired
    SignUp("ben");            // he doesn't say that it was his
    EXPECT_EQ(Cash(), 111);
    SignIn("ann");
    EXPECT_EQ(Cash(), 222);

    Parse::Client::Forget();
    ParseAccountAPI::OnLogout.Raise();  // outside of the main menu, where no other career opens
    SignUp("cleo");
    EXPECT_FALSE(Find::First<PopupDialog>()) << "Ann has signed out, so it can't be hers";
    EXPECT_EQ(Cash(), 111);
    SignIn("ann");

    Parse::Client::Forget();  // her server is gone
    CloudStandIn::SignIn("ann_anew");
    Run(0.1);
    Ownership::NoteSignUp();
    ParseAccountAPI::OnLogin.Raise();
    const Task<bool> following = Careers::FollowPlayer();
    Run(1);
    ASSERT_TRUE(Find::First<PopupDialog>());
    Find::First<PopupDialog>()->Press("confirm");
    for (int i = 0; i < 100 && !following.Done(); i++) Run(0.1);
    EXPECT_EQ(Cash(), 222);
}

TEST_F(CareersTest, SavedGamesOfTheMachineAreThereForWhoeverPlays) {
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    SignIn("ann");
    Win(222);
    const auto saves = Await(platform_.GetCloudSaves());
    ASSERT_EQ(saves.size(), 1u);
    EXPECT_TRUE(Await(platform_.LoadFromCloud(saves[0].name, saves[0].deviceName)));

    Parse::Client::Forget();  // what she saves while no server hears her is hers
    ASSERT_TRUE(Await(CloudSaveController::ManualSaveToCloudAsync()));
    EXPECT_EQ(Await(platform_.GetCloudSaves()).size(), 2u);
    SignOut();
    EXPECT_EQ(Await(platform_.GetCloudSaves()).size(), 1u);
}

}  // namespace
