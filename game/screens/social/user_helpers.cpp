#include "game/screens/social/user_helpers.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/impersonation.h"
#include "game/online/backend/registration.h"
#include "game/screens/social/admin_panel.h"

using namespace engine;

namespace game {
namespace {

constexpr float kUsernameFitPadding = 8;
constexpr int kShortestName = 3, kLongestName = 20;  // characters

Task<> ChangeUsernameBehindSpinner(std::string name) {
    if (!co_await OnlineChat::MayPublish()) co_return;
    const auto change = ParseAccountAPI::ChangeUsernameAsync(std::move(name), true);
    DialogUtil::SpinnerForTask({"updating", "Updating"}, Awaited(change));
    co_await change;
}

}  // namespace

void ParseUserDetailsHelper::OnEnable() {
    ParseAccountAPI::OnLogin.Add(this, &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
    ParseAccountAPI::OnLogout.Add(this, &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
}
void ParseUserDetailsHelper::OnDisable() {
    ParseAccountAPI::OnLogin.Remove(this, &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
    ParseAccountAPI::OnLogout.Remove(this, &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
}

void ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser() { RefreshUserDetails(ParseAccountAPI::User().get()); }

void ParseUserDetailsHelper::RefreshUserDetails(const ParseUser* user) {
    updateUsername.Raise(user ? user->Name() : "");
    FitUsernameWidth();
    WireAdminRow();
}

void ParseUserDetailsHelper::FitUsernameWidth() {
    if (!username) return;
    canvas::RectTransform& area = username->Rectangle();
    if (usernameMaxWidth <= 0) usernameMaxWidth = area.Local().width;
    area.SetSize(0, usernameMaxWidth);
    area.SetSize(0, std::min(username->Block().Size().x + kUsernameFitPadding, usernameMaxWidth));
}

// Administrators who act as another player must find the way back.
void ParseUserDetailsHelper::WireAdminRow() {
    if (!adminRow) return;
    const bool shows = ParseAccountAPI::UserHasAdminPrivileges() || ParseAccountAPI::IsImpersonating();
    adminRow->SetActive(shows);
    auto* button = adminRow->Get<canvas::Button>(Where::Below, Inactive::Include);
    if (!shows || !button) return;
    button->clicked.Remove(this, &ParseUserDetailsHelper::OnClickAdmin);
    button->clicked.Add(this, &ParseUserDetailsHelper::OnClickAdmin);
}

void ParseUserDetailsHelper::OnClickAdmin() { AdminPanel::Open(); }

void ParseUserDetailsHelper::EditUsername() {
    const LanguageKey username("username", "Username");
    DialogUtil::ShowTextInputDialog(username, &ApplyUsername,
                                    {.initialValue = ParseAccountAPI::Username(),
                                     .placeholder = username,
                                     .validator = &IsAcceptableUsername,
                                     .cancelKey = {"CANCEL", "CANCEL"},
                                     .confirmKey = {"SAVE", "SAVE"}});
}

bool ParseUserDetailsHelper::IsAcceptableUsername(const std::string& typed) {
    const std::string_view name = Trim(typed);
    const auto length = std::ranges::count_if(name, [](char byte) { return (byte & 0xC0) != 0x80; });
    return length >= kShortestName && length <= kLongestName && name != ParseAccountAPI::Username();
}

void ParseUserDetailsHelper::ApplyUsername(std::string name) { ChangeUsernameBehindSpinner(std::move(name)).Forget(); }

Task<> ParseUserManagementHelper::Refresh() {
    ParseUtil::InitializeParse().Forget();
    onValidating.Raise();
    co_await NextFrame(Life());
    const bool isSignedIn = co_await ParseAccountAPI::ValidateUserSessionAsync(UserValidationOptions::DisplaySpinner);
    if (!IsDestroyed()) (isSignedIn ? onUserSignedIn : onNoAccountSignedIn).Raise();
}

Task<> ParseUserManagementHelper::SignOutAsync() {
    const Response<> result = co_await ParseAccountAPI::LogoutAsync();
    if (IsDestroyed()) co_return;
    RefreshUserLoginState();
    if (result.Success()) onUserWasLoggedOut.Raise();
}

void ParseUserDetailsHelper::Describe(Type<ParseUserDetailsHelper>& t) {
    t.Name("ParseUserDetailsHelper").Base<Behaviour>();
    t.Field("m_updateUsername", &ParseUserDetailsHelper::updateUsername);
    t.Field("m_adminRow", &ParseUserDetailsHelper::adminRow);
    t.Field("m_username", &ParseUserDetailsHelper::username);
    t.Field("m_usernameMaxWidth", &ParseUserDetailsHelper::usernameMaxWidth);
    t.Method("RefreshUserDetailsForCurrentUser", &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
    t.Method("EditUsername", &ParseUserDetailsHelper::EditUsername);
    t.Method("OnClickAdmin", &ParseUserDetailsHelper::OnClickAdmin);
}

void ParseUserManagementHelper::Describe(Type<ParseUserManagementHelper>& t) {
    t.Name("ParseUserManagementHelper").Base<Behaviour>();
    t.Field("m_onValidating", &ParseUserManagementHelper::onValidating);
    t.Field("m_onUserSignedIn", &ParseUserManagementHelper::onUserSignedIn);
    t.Field("m_onNoAccountSignedIn", &ParseUserManagementHelper::onNoAccountSignedIn);
    t.Field("m_onUserWasLoggedOut", &ParseUserManagementHelper::onUserWasLoggedOut);
    t.Method("RefreshUserLoginState", &ParseUserManagementHelper::RefreshUserLoginState);
    t.Method("SignOut", &ParseUserManagementHelper::SignOut);
}

}  // namespace game
