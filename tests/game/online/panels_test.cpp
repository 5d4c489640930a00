#include "game/online/backend/panels/password_reset_code_dialog.h"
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

}  // namespace
}  // namespace game
