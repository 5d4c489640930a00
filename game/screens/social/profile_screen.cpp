#include "game/screens/social/profile_screen.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/widgets/gauges.h"
#include "game/framework/ui/widgets/text_field.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/password_forms.h"
#include "game/online/backend/registration.h"
#include "game/screens/rooms/moderation_overlay.h"

using namespace engine;

namespace game {

// Whatever goes wrong, the form must open again.
template <class T> static Task<Response<>> OutcomeOf(Task<Response<T>> request) {
    try {
        co_return co_await std::move(request);
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

void ProfileMenuUI::OnSetActive(bool active) {
    UI::OnSetActive(active);
    if (!active) passwordInput->Set("");
    ParseUtil::InitializeParse().Forget();
    InitAsync().Forget();
}

Task<> ProfileMenuUI::InitAsync() {
    const Cancel cancel = Begin();
    const bool valid = co_await ParseAccountAPI::ValidateUserSessionAsync();
    if (IsDestroyed() || cancel.Requested()) co_return;
    valid ? ShowAccount() : ShowForm(false);
    spinner->GetObject().SetActive(false);
}

// ---- What the buttons do

void ProfileMenuUI::OnClickBack() {
    request_.Request();
    SetActive(false);
}

Task<> ProfileMenuUI::LogIn() {
    const Cancel cancel = Begin();
    const Response<> answer =
        co_await OutcomeOf(ParseAccountAPI::LogInAsync(emailInput->Text(), passwordInput->Text(), false, cancel));
    if (IsDestroyed() || cancel.Requested()) co_return;
    spinner->GetObject().SetActive(false);
    if (answer.Success()) co_return ShowAccount();
    if (answer.Exception()) DialogUtil::ShowInfoDialog(LanguageKey::FromData(MessageOf(answer.Exception())));
    ShowForm(false);
}

void ProfileMenuUI::OnClickSignup() {
    if (!usernameInput->interactable || !usernameInput->GetObject().ActiveSelf()) return ShowForm(true);
    if (usernameInput->Text().empty()) return DialogUtil::ShowInfoDialog({"enter_username", "Enter username"});
    SignUp().Forget();
}

Task<> ProfileMenuUI::SignUp() {
    if (!co_await OnlineChat::MayPublish() || IsDestroyed()) co_return;  // strangers will read the name
    Begin();
    const Response<> answer = co_await OutcomeOf(
        ParseAccountAPI::RegisterNewUserAsync(emailInput->Text(), usernameInput->Text(), passwordInput->Text(), false));
    if (IsDestroyed()) co_return;
    spinner->GetObject().SetActive(false);
    if (answer.Success()) co_return ShowAccount();
    DialogUtil::ShowErrorDialog(answer);
    ShowForm(true);
}

void ProfileMenuUI::OnClickLogout() {
    BlockInput();
    ParseAccountAPI::LogoutAsync().Forget();
}

void ProfileMenuUI::OnClickBannedPlayers() { MultiplayerModerationOverlay::OpenMyBans(); }

// ---- What is shown

Cancel ProfileMenuUI::Begin() {
    spinner->GetObject().SetActive(true);
    request_.Request();
    request_ = CancelSource();
    BlockInput();
    return request_.Token();
}

void ProfileMenuUI::BlockInput() {
    for (canvas::Selectable* each :
         std::initializer_list<canvas::Selectable*>{loginButton.Get(), logoutButton.Get(), signUpButton.Get(),
                                                    emailInput.Get(), passwordInput.Get(), usernameInput.Get()})
        each->interactable = false;
}

void ProfileMenuUI::ShowAccount() {
    BlockInput();
    logoutButton->GetObject().SetActive(true);
    logoutButton->interactable = true;
    loginFields->SetActive(false);
    profileFields->SetActive(true);
    profileUsername->text = ParseAccountAPI::Username();
    profileEmail->text = ParseAccountAPI::UserEmail();
}

void ProfileMenuUI::ShowForm(bool withName) {
    profileFields->SetActive(false);
    loginFields->SetActive(true);
    readers->text = WhoReadsPasswords();
    for (canvas::Selectable* each : std::initializer_list<canvas::Selectable*>{loginButton.Get(), signUpButton.Get(),
                                                                               emailInput.Get(), passwordInput.Get()})
        each->interactable = true;
    usernameInput->GetObject().SetActive(withName);
    usernameInput->interactable = withName;
}

void ProfileMenuUI::Describe(Type<ProfileMenuUI>& t) {
    using T = ProfileMenuUI;
    t.Name("ProfileMenuUI").Base<UI>();
    t.Field("backButton", &T::backButton);
    t.Field("loginButton", &T::loginButton);
    t.Field("logoutButton", &T::logoutButton);
    t.Field("signUpButton", &T::signUpButton);
    t.Field("bannedPlayersButton", &T::bannedPlayersButton);
    t.Field("spinner", &T::spinner);
    t.Field("emailInput", &T::emailInput);
    t.Field("passwordInput", &T::passwordInput);
    t.Field("usernameInput", &T::usernameInput);
    t.Field("profileEmail", &T::profileEmail);
    t.Field("profileUsername", &T::profileUsername);
    t.Field("readers", &T::readers);
    t.Field("loginFields", &T::loginFields);
    t.Field("profileFields", &T::profileFields);
    t.Method("OnClickBack", &T::OnClickBack);
    t.Method("OnClickLogin", &T::OnClickLogin);
    t.Method("OnClickSignup", &T::OnClickSignup);
    t.Method("OnClickLogout", &T::OnClickLogout);
    t.Method("OnClickBannedPlayers", &T::OnClickBannedPlayers);
}

}  // namespace game
