// Lets tours look at the screens of the account.
//     show account login      also: code, profile

#include "game/online/backend/account.h"
#include "engine/core/tour.h"
#include "game/online/backend/panels/password_reset_code_dialog.h"
#include "game/screens/social/profile_screen.h"

using namespace engine;

namespace game {
namespace {

Task<> ShowAccount(std::vector<std::string> words) {
    const std::string name = words.size() == 1 ? words[0] : "";
    if (name == "login") ParseAccountAPI::OpenLoginMenu();
    else if (name == "code") PasswordResetCodeDialog::Open("anna@example.org", std::nullopt);
    else if (name == "profile") UI::Create<ProfileMenuUI>("UI/account/Profile")->SetActive(true);
    else throw ArgumentError("Say login, code or profile");
    co_return;
}

const TourStep showAccount{"show account", &ShowAccount};

}  // namespace
}  // namespace game
