#include "game/screens/social/profile_menu.h"

#include "engine/core/lifecycle.h"
#include "engine/types/type.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/impersonation.h"
#include "game/screens/rooms/moderation_overlay.h"
#include "game/screens/social/admin_panel.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr std::string_view kValidating = "profile-validating", kOffline = "profile-offline",
                                  kSignedOut = "profile-signedout", kSignedIn = "profile-signedin";

bool ProfileMenu::WireUI(doc::Element& root) {
    if (!root.Find("dialog")) return false;
    LocalizeTree(root);
    const auto wire = [&](const char* button, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(button), [call] { SoundManager::Play("TAP"), call(); });
    };
    wire("close-btn", [this] { Close(); });
    wire("profile-login-btn", [this] { OpenLogin(); });
    wire("profile-logout-btn", [this] { Logout().Forget(); });
    wire("profile-banned-btn", &MultiplayerModerationOverlay::OpenMyBans);
    wire("profile-admin-btn", [] { AdminPanel::Open(); });
    loggedIn_ = ParseAccountAPI::OnLogin.Add([this] { PopulateSignedIn(); });
    loggedOut_ = ParseAccountAPI::OnLogout.Add([this] { PopulateSignedIn(); });
    return true;
}

void ProfileMenu::OnWired() {
    UXMLDialog::OnWired();
    RefreshState();
}

void ProfileMenu::OnUnwire() {
    loggedIn_.End(), loggedOut_.End();
    checking_.Stop();
    UXMLDialog::OnUnwire();
}

void ProfileMenu::RefreshState() {
    if (checking_.Done()) checking_ = CheckSession();
}

Task<> ProfileMenu::CheckSession() {
    SetState(kValidating, "close-btn");
    co_await ParseUtil::InitializeParse();
    if (!ParseUtil::IsInitialized()) co_return SetState(kOffline, "close-btn");
    co_await NextFrame();
    const bool valid = co_await ParseAccountAPI::ValidateUserSessionAsync(UserValidationOptions::DisplaySpinner);
    if (!valid) co_return SetState(kSignedOut, "profile-login-btn");
    PopulateSignedIn();
    SetState(kSignedIn, "close-btn");
}

void ProfileMenu::PopulateSignedIn() {
    WriteText(*Root(), "profile-username", EscapeRichText(ParseAccountAPI::Username()));
    // Whoever acts as a player must still reach the panel that ends it.
    ShowElement(*Root(), "profile-admin-btn",
                ParseAccountAPI::UserHasAdminPrivileges() || ParseAccountAPI::IsImpersonating());
}

void ProfileMenu::SetState(std::string_view panel, std::string_view focused) {
    for (const std::string_view each : {kValidating, kOffline, kSignedOut, kSignedIn})
        ShowElement(*Root(), each, each == panel);
    Root()->Find(focused)->Focus();
}

void ProfileMenu::OpenLogin() {
    Hide();  // or it would keep the keys
    const auto comeBack = [self = Ref(this)] {
        if (!self || self->IsClosing() || !Lifecycle::Playing()) return;
        self->Show();
        self->RefreshState();
    };
    ParseAccountAPI::OpenLoginMenu({}, comeBack, true);
}

Task<> ProfileMenu::Logout() {
    SetState(kValidating, "close-btn");
    const Ref self = this;
    co_await ParseAccountAPI::LogoutAsync(false);  // to its end, also when the dialog is closed meanwhile
    if (self && !IsClosing()) RefreshState();
}

void ProfileMenu::Describe(Type<ProfileMenu>& t) { t.Name("ProfileMenu").Base<UXMLDialog>(); }

}  // namespace game
