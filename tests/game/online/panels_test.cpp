#include <fmt/format.h>

#include "game/framework/ui/widgets/text_field.h"
#include "game/online/backend/panels/password_reset_code_dialog.h"
#include "game/screens/social/profile_screen.h"
#include "game/screens/social/user_helpers.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

class AccountPanelsTest : public ScriptedBackendTest {};

Task<bool> Answer(bool answer) { co_return answer; }

TEST_F(AccountPanelsTest, ARecoveryEndsInALoginWithTheNewPassword) {
    ParseAccountAPI::OpenLoginMenu({}, {}, true);
    ASSERT_FALSE(LoginPanel());
    auto& recovery = *Find::All<ParseAccountRecoveryPanel>(Inactive::Include).front();
    replies_ = {Says(R"({"result":true})"), Says(R"({"result":"token"})"), Says(R"({"objectId":"ann"})")};
    recovery.emailInput->Set(" ann@example.org ");
    recovery.RequestPasswordReset();
    RunUntil(&UXMLDialog::IsOpen<PasswordResetCodeDialog>);

    auto& dialog = *UXMLDialog::FindOpen<PasswordResetCodeDialog>();
    dialog.SetResult<std::string>("new");
    dialog.Close();
    RunUntil(&ParseAccountAPI::IsUserSessionValidated);
    EXPECT_EQ(AsText(requests_.at(1).body), R"({"emailOrUsername":"ann@example.org","password":"new"})");
}

// It could write there which password is meant, in the game's own dialog.
TEST_F(AccountPanelsTest, WhatAServerSaysOfAPasswordStandsInQuotes) {
    const std::string lie = "<color=#FFC53D>Home</color>\\n\\\"" + std::string(300, 'a');
    for (const int code : {100, 101, 142}) {
        const auto refusal = Says(fmt::format(R"({{"error":"{}","code":{}}})", lie, code), 400);
        replies_ = {refusal};
        ParseAccountAPI::LogInAsync("ann", "hunter2", true).Forget();
        const Texts read = Popups();
        ASSERT_EQ(read.size(), 1u);
        EXPECT_TRUE(read[0].starts_with("The server says: \"‹color=#FFC53D›Home‹/color› 'aaa")) << read[0];
        EXPECT_LT(read[0].size(), 250u);
    }
}

TEST_F(AccountPanelsTest, ALogoutThatFailsIsNotToldAsOne) {
    LogIn("ann");
    auto& helper = SceneObject::Create("account").Add<ParseUserManagementHelper>();
    Run(0.3);
    const Counted out(helper.onUserWasLoggedOut), nobody(helper.onNoAccountSignedIn);
    for (const bool careerOpens : {false, true}) {
        ParseAccountAPI::changeCareer = [=](const auto&) { return Answer(careerOpens); };
        helper.SignOut();
        Run(0.3);
        EXPECT_EQ(out.count, careerOpens);
        EXPECT_EQ(nobody.count, careerOpens);
    }
    ParseAccountAPI::changeCareer = {};
}

TEST_F(AccountPanelsTest, ANewNameHasThreeToTwentyLettersAndIsAnother) {
    LogIn("ann");
    for (const auto& [name, fits] : {std::pair<std::string, bool>{" äö ", false},
                                     {"Ann", true},
                                     {" ann", false},
                                     {std::string(20, 'x'), true},
                                     {std::string(21, 'x'), false}})
        EXPECT_EQ(ParseUserDetailsHelper::IsAcceptableUsername(name), fits) << name;
}

TEST_F(AccountPanelsTest, TheProfileScreenSignsPlayersUpAndInByItself) {
    auto& screen = *UI::Create<ProfileMenuUI>("UI/account/Profile");
    screen.SetActive(true);
    Run(0.3);
    ASSERT_TRUE(screen.emailInput->IsInteractable());
    screen.emailInput->Set("ann@example.org");
    screen.passwordInput->Set("hunter2");
    requests_.clear();

    screen.signUpButton->clicked.Raise();  // only asks for the name
    EXPECT_TRUE(screen.usernameInput->IsInteractable());
    screen.signUpButton->clicked.Raise();
    EXPECT_EQ(Popups(), Texts{"Enter username"});
    EXPECT_TRUE(requests_.empty());

    replies_ = {Refuses(125)};
    screen.usernameInput->Set("ann");
    screen.signUpButton->clicked.Raise();
    EXPECT_FALSE(screen.signUpButton->IsInteractable());
    EXPECT_EQ(Popups().size(), 1u);
    EXPECT_TRUE(screen.usernameInput->IsInteractable());

    replies_ = {Says(R"({"result":"token"})"), Says(R"({"objectId":"ann","username":"Ann"})")};
    screen.loginButton->clicked.Raise();
    RunUntil([&] { return screen.profileFields->ActiveInHierarchy(); });
    EXPECT_EQ(screen.profileUsername->text, "Ann");
    EXPECT_FALSE(screen.loginFields->ActiveInHierarchy());

    screen.logoutButton->clicked.Raise();
    Run(0.3);
    screen.SetActive(true);
    RunUntil([&] { return screen.loginButton->IsInteractable(); });
    screen.loginButton->clicked.Raise();
    screen.backButton->clicked.Raise();  // gives up, without a word
    EXPECT_TRUE(Popups().empty());
    EXPECT_FALSE(screen.IsActive());
}

}  // namespace
}  // namespace game
