#include "game/screens/social/user_helpers.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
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
    m_updateUsername.Raise(user ? user->Name() : "");
    FitUsernameWidth();
    WireAdminRow();
}

void ParseUserDetailsHelper::FitUsernameWidth() {
    if (!m_username) return;
    canvas::RectTransform& area = m_username->Rectangle();
    if (m_usernameMaxWidth <= 0) m_usernameMaxWidth = area.Local().width;
    area.SetSize(0, m_usernameMaxWidth);
    area.SetSize(0, std::min(m_username->Block().Size().x + kUsernameFitPadding, m_usernameMaxWidth));
}

// One who acts as a player must find the way back.
void ParseUserDetailsHelper::WireAdminRow() {
    if (!m_adminRow) return;
    const bool shows = ParseAccountAPI::UserHasAdminPrivileges() || ParseAccountAPI::IsImpersonating();
    m_adminRow->SetActive(shows);
    auto* button = m_adminRow->Get<canvas::Button>(Where::Below, Inactive::Include);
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
    m_onValidating.Raise();
    co_await NextFrame(Life());
    const bool isSignedIn = co_await ParseAccountAPI::ValidateUserSessionAsync(UserValidationOptions::DisplaySpinner);
    if (!IsDestroyed()) (isSignedIn ? m_onUserSignedIn : m_onNoAccountSignedIn).Raise();
}

Task<> ParseUserManagementHelper::SignOutAsync() {
    const Response<> result = co_await ParseAccountAPI::LogoutAsync(false);
    if (IsDestroyed()) co_return;
    RefreshUserLoginState();
    if (result.Success()) m_onUserWasLoggedOut.Raise();
}

void ParseUserDetailsHelper::Describe(Type<ParseUserDetailsHelper>& t) {
    t.Name("ParseUserDetailsHelper").Base<Behaviour>();
    t.Field("m_updateUsername", &ParseUserDetailsHelper::m_updateUsername);
    t.Field("m_adminRow", &ParseUserDetailsHelper::m_adminRow);
    t.Field("m_username", &ParseUserDetailsHelper::m_username);
    t.Field("m_usernameMaxWidth", &ParseUserDetailsHelper::m_usernameMaxWidth);
    t.Method("RefreshUserDetailsForCurrentUser", &ParseUserDetailsHelper::RefreshUserDetailsForCurrentUser);
    t.Method("EditUsername", &ParseUserDetailsHelper::EditUsername);
    t.Method("OnClickAdmin", &ParseUserDetailsHelper::OnClickAdmin);
}

void ParseUserManagementHelper::Describe(Type<ParseUserManagementHelper>& t) {
    t.Name("ParseUserManagementHelper").Base<Behaviour>();
    t.Field("m_onValidating", &ParseUserManagementHelper::m_onValidating);
    t.Field("m_onUserSignedIn", &ParseUserManagementHelper::m_onUserSignedIn);
    t.Field("m_onNoAccountSignedIn", &ParseUserManagementHelper::m_onNoAccountSignedIn);
    t.Field("m_onUserWasLoggedOut", &ParseUserManagementHelper::m_onUserWasLoggedOut);
    t.Method("RefreshUserLoginState", &ParseUserManagementHelper::RefreshUserLoginState);
    t.Method("SignOut", &ParseUserManagementHelper::SignOut);
}

}  // namespace game
