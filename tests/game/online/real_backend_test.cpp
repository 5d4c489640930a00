#include "engine/assets/files.h"
#include "game/online/backend/impersonation.h"
#include "game/online/backend/registration.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/community/likes.h"
#include "game/online/community/reports.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

using namespace ParseAccountAPI;

// Uses the real backend, where Anna has just registered.
class RealBackendGame : public OnlineTest {
protected:
    void SetUp() override {
        frameSleep_ = std::chrono::milliseconds(16);
        ConnectTo(backend_.server.url, backend_.server.id, backend_.server.key);
        ASSERT_TRUE(Await(RegisterNewUserAsync(" Anna@example.org ", "Anna", "hunter2", false)).Success());
    }
    void TearDown() override {
        if (HasFailure()) std::cerr << logged_.messages;
    }

    Response<bool> IsFavourite(CloudFuncOptions options = {}) { return Await(AskIsFavourite(options)); }
    static Task<Response<bool>> AskIsFavourite(CloudFuncOptions options = {}) {
        return ParseUtil::CallCloudFunc<bool>("VGCC_GetIsUserFavorite",
                                              {{"columnKey", "favoriteLevels"}, {"objectId", "canyon"}}, {}, options);
    }
    static Task<bool> IsRevoked(std::string session) {
        try {
            co_await Parse::Client::Become(session, Parse::Remember::No);
            co_return false;
        } catch (const BackendFault& fault) {
            co_return fault.Code() == 209;
        }
    }
    std::string MasterKey() { return Await(Parse::Read(*Files::Read(backend_.folder / "keys.json")))["masterKey"].Text(); }
    std::string OperatorsCode() {
        const Parse::Map answer = Await(Parse::Run({.path = "functions/MakePasswordResetCode",
                                                    .extra = {{"X-Parse-Master-Key", MasterKey()}},
                                                    .data = Parse::Map{{"emailOrUsername", "annie"}}}));
        return answer["result"]["code"].Text();
    }

    Parse::BackendProcess backend_;
};

TEST_F(RealBackendGame, AnAccountFromRegistrationToDeletion) {
    EXPECT_TRUE(IsUserSessionValidated());
    EXPECT_EQ(Await(ChangeUsernameAsync("Annie", false)).Value(), "Annie");
    EXPECT_EQ(CodeOf(Await(BeginImpersonationAsync("Annie"))), 119);
    User()->Set("isAdmin", true);
    const Task<> cheating = User()->Save();
    RunUntil([&] { return cheating.Done(); });

    EXPECT_TRUE(Await(LogoutAsync()).Success());
    EXPECT_EQ(CodeOf(Await(LogInAsync("annie", "wrong", false))), 101);
    // Empty, since this server sends no mails.
    EXPECT_EQ(Await(RequestPasswordResetAsync("anna@example.org", false)).Value(), "");
    EXPECT_FALSE(Await(ResetPasswordWithCodeAsync("annie", "guess", "stolen")).Success());
    EXPECT_TRUE(Await(ResetPasswordWithCodeAsync("annie", OperatorsCode(), "hunter3")).Success());
    ASSERT_TRUE(Await(LogInAsync("ANNIE", "hunter3", false)).Value());
    EXPECT_FALSE(UserHasAdminPrivileges());

    bool isMarked = false;
    DeleteUserAsync("Annie", "hunter3", true, [&] { isMarked = true; });
    Popups("confirm");
    RunUntil([&] { return isMarked; });
    EXPECT_FALSE(logged_.messages.contains("hunter") || logged_.messages.contains(User()->SessionToken()));
}

TEST_F(RealBackendGame, ALikeDropsTheCachedAnswerAndAnExpiredSessionLeadsThroughTheLoginMenu) {
    int requests = 0;
    const Subscription counting = Web::Answer([&](const WebRequest& request) {
        requests += request.url.ends_with("GetIsUserFavorite");
        return std::optional<WebReply>();
    });
    const int64_t period = int64_t(DateTime::Now().UnixSeconds()) / 300;
    for (int i = 0; i < 2; i++) EXPECT_FALSE(IsFavourite(CloudFuncOptions::UseLocalCache).Value());
    // Unless the cached answer has just expired.
    if (period == int64_t(DateTime::Now().UnixSeconds()) / 300) EXPECT_EQ(requests, 1);
    EXPECT_TRUE(Await(ContentLikesUtil::SetLiked("FAVORITELEVELS", "canyon", true, false)).Success());
    EXPECT_TRUE(IsFavourite(CloudFuncOptions::UseLocalCache).Value());
    EXPECT_TRUE(Await(ContentReportsUtil::SubmitReport("PublishedLevel", "canyon", {"spam"}, false)).Success());

    Await(
        // Signs out without telling the game.
        Parse::Run({.path = "logout", .session = User()->SessionToken(), .data = Parse::Map()}));
    auto call = AskIsFavourite();
    RunUntil([] { return !Popups().empty(); });
    ASSERT_TRUE(LoginPanel());
    LoginPanel()->passwordInput->Set("hunter2");
    LoginPanel()->Login();
    EXPECT_TRUE(Await(std::move(call)).Value());
    EXPECT_FALSE(LoginPanel());
    EXPECT_TRUE(ContentLikesUtil::GetLiked("favoriteLevels", "canyon").Value());
}

TEST_F(RealBackendGame, AnAdministratorActsAsAPlayerAndComesBack) {
    ASSERT_TRUE(Await(RegisterNewUserAsync("boss@example.org", "Boss", "hunter2", false)).Success());
    Await(Parse::Run({.path = "users/" + User()->Id(),
                      .method = "PUT",
                      .extra = {{"X-Parse-Master-Key", MasterKey()}},
                      .data = Parse::Map{{"isAdmin", true}}}));

    ASSERT_TRUE(Await(BeginImpersonationAsync("anna@example.org")).Value());
    EXPECT_EQ(Username(), "Anna");
    const std::string borrowed = User()->SessionToken();
    Await(EndImpersonationAsync());
    EXPECT_TRUE(UserHasAdminPrivileges());
    EXPECT_TRUE(Await(IsRevoked(borrowed)));
}

}  // namespace
}  // namespace game
