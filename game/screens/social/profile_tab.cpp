#include "game/screens/social/profile_tab.h"

#include "engine/types/type.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/impersonation.h"
#include "game/online/backend/ownership.h"
#include "game/screens/rooms/moderation_overlay.h"
#include "game/screens/social/admin_panel.h"
#include "game/screens/social/load_saved_data_ui.h"

using namespace engine;

namespace game {

static constexpr std::string_view kValidating = "profile-validating", kOffline = "profile-offline",
                                  kSignedOut = "profile-signedout", kSignedIn = "profile-signedin";

void ProfileTab::OnWired() {
    details_ = &GetObject().GetOrAdd<ParseUserDetailsHelper>();
    named_ = details_->updateUsername.Add(
        [this](const std::string& name) { WriteText(Panel(), "profile-username", EscapeRichText(name)); });
    OnClick("profile-login-btn", [this] { SignIn([this] { RefreshState(); }); });
    for (const char* each : {"profile-logout-btn", "profile-leave-btn"}) OnClick(each, [this] { AskToLogOut(); });
    OnClick("profile-rename-btn", [this] { details_->EditUsername(); });
    OnClick("profile-delete-btn", [this] { ParseAccountAPI::OpenAccountDeletion(StepAside([this] { RefreshState(); })); });
    OnClick("profile-saves-btn", &LoadSavedDataUI::LoadData);
    OnClick("profile-banned-btn", &MultiplayerModerationOverlay::OpenMyBans);
    OnClick("profile-admin-btn", [] { AdminPanel::Open(); });
    loggedIn_ = ParseAccountAPI::OnLogin.Add([this] { PopulateSignedIn(); });
    loggedOut_ = ParseAccountAPI::OnLogout.Add([this] { RefreshState(); });
    Menu().TrackUnwireInternal(
        [this] { loggedIn_.End(), loggedOut_.End(), named_.End(); });  // the panel goes with the hooks
}

void ProfileTab::RefreshState() {
    if (checking_.Done()) checking_ = CheckSession();
}

Task<> ProfileTab::CheckSession() {
    SetState(kValidating);
    const bool valid = co_await HasAccount();
    if (IsDestroyed()) co_return;
    // Without a server, too, a visitor must be able to give the machine back to its owner.
    ShowElement(Panel(), "profile-leave-btn", !valid && Ownership::Player() != Ownership::kMachine);
    if (!valid) co_return SetState(ParseUtil::IsInitialized() && !ParseAccountAPI::User() ? kSignedOut : kOffline);
    PopulateSignedIn();
    SetState(kSignedIn);
}

void ProfileTab::PopulateSignedIn() {
    details_->RefreshUserDetailsForCurrentUser();
    WriteText(Panel(), "profile-mail", EscapeRichText(ParseAccountAPI::UserEmail()));
    // Whoever acts as a player must still reach the panel that ends it.
    ShowElement(Panel(), "profile-admin-btn",
                ParseAccountAPI::UserHasAdminPrivileges() || ParseAccountAPI::IsImpersonating());
}

void ProfileTab::SetState(std::string_view shown) const {
    for (const std::string_view each : {kValidating, kOffline, kSignedOut, kSignedIn})
        ShowElement(Panel(), each, each == shown);
}

void ProfileTab::AskToLogOut() {
    DialogUtil::ShowConfirmationDialog({"sign_out_confirm",
                                        "Sign out? Your career, painted trucks, replays and films wait here until you sign "
                                        "in again. Meanwhile, this machine's "
                                        "own career is played."},
                                       [self = Ref(this)] {
                                           if (self) self->Logout().Forget();
                                       },
                                       {"SIGN OUT", "SIGN OUT"}, {"Cancel", "Cancel"});
}

Task<> ProfileTab::Logout() {
    SetState(kValidating);
    co_await ParseAccountAPI::LogoutAsync(true);  // to its end, also when the dialog is closed meanwhile
    if (!IsDestroyed()) RefreshState();
}

void ProfileTab::Describe(Type<ProfileTab>& t) { t.Name("ProfileTab").Base<ProfileMenuTab>(); }

}  // namespace game
