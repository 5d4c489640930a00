#include "game/screens/social/profile_tab.h"

#include "engine/types/type.h"
#include "game/data/store/career_questions.h"
#include "game/data/store/careers.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/home_server.h"
#include "game/online/backend/impersonation.h"
#include "game/online/backend/ownership.h"
#include "game/screens/rooms/moderation_overlay.h"
#include "game/screens/social/admin_panel.h"
#include "game/screens/social/load_saved_data_ui.h"

using namespace engine;

namespace game {

static constexpr std::string_view kValidating = "profile-validating", kOffline = "profile-offline",
                                  kReplaced = "profile-replaced", kSignedOut = "profile-signedout",
                                  kSignedIn = "profile-signedin";

void ProfileTab::OnWired() {
    details_ = &GetObject().GetOrAdd<ParseUserDetailsHelper>();
    named_ = details_->updateUsername.Add(
        [this](const std::string& name) { WriteText(Panel(), "profile-username", EscapeRichText(name)); });
    OnClick("profile-login-btn", [this] { SignIn([this] { RefreshState(); }); });
    OnClick("profile-other-btn", [this] { ChooseServer().Forget(); });
    for (const char* each : {"profile-logout-btn", "profile-leave-btn"}) OnClick(each, [this] { AskToLogOut(); });
    OnClick("profile-rename-btn", [this] { details_->EditUsername(); });
    OnClick("profile-delete-btn", [this] { ParseAccountAPI::OpenAccountDeletion(StepAside([this] { RefreshState(); })); });
    OnClick("profile-saves-btn", &LoadSavedDataUI::LoadData);
    OnClick("profile-banned-btn", &MultiplayerModerationOverlay::OpenMyBans);
    OnClick("profile-admin-btn", [] { AdminPanel::Open(); });
    loggedIn_ = ParseAccountAPI::OnLogin.Add([this] { PopulateSignedIn(); });
    loggedOut_ = ParseAccountAPI::OnLogout.Add([this] { RefreshState(); });
    if (!ParseUtil::IsInitialized())  // a server may answer while the player reads that there is none
        ParseUtil::RegisterInitializationCallback([self = Ref(this)] {
            if (self) self->RefreshState();
        });
    Menu().TrackUnwireInternal(
        [this] { loggedIn_.End(), loggedOut_.End(), named_.End(); });  // the panel goes at the same time
}

void ProfileTab::RefreshState() {
    if (checking_.Done()) checking_ = CheckSession();
}

Task<> ProfileTab::CheckSession() {
    SetState(kValidating);
    const bool valid = co_await HasAccount();
    if (IsDestroyed()) co_return;
    // Even without a server, a visitor must be able to sign out and leave the machine to its owner.
    const std::string player = Ownership::Player();
    const bool isLeft = !valid && player != Ownership::kMachine;
    ShowElement(Panel(), "profile-leave-btn", isLeft);
    ShowElement(Panel(), "profile-elsewhere", isLeft);
    if (isLeft)
        WriteText(Panel(), "profile-elsewhere",
                  Language::GetTranslation(
                      LanguageKey("profile_elsewhere",
                                  "You play as {0}, who isn't signed in at this server. If you sign out, that career "
                                  "waits here.")
                          .With(EscapeRichText(Ownership::NameOf(player)))));
    if (!valid && HomeServer::IsReplaced()) co_return SetState(kReplaced);
    if (!valid) co_return SetState(ParseUtil::IsInitialized() && !ParseAccountAPI::User() ? kSignedOut : kOffline);
    PopulateSignedIn();
    SetState(kSignedIn);
    if (saved_.Done()) saved_ = ShowWhatIsSaved();
}

Task<> ProfileTab::ChooseServer() {
    co_await HomeServer::AskAboutOther();
    if (!IsDestroyed()) RefreshState();
}

void ProfileTab::PopulateSignedIn() {
    details_->RefreshUserDetailsForCurrentUser();
    WriteText(Panel(), "profile-mail", EscapeRichText(ParseAccountAPI::UserEmail()));
    // Administrators who act as another player must still reach the panel that ends it.
    ShowElement(Panel(), "profile-admin-btn",
                ParseAccountAPI::UserHasAdminPrivileges() || ParseAccountAPI::IsImpersonating());
}

void ProfileTab::SetState(std::string_view shown) const {
    for (const std::string_view each : {kValidating, kOffline, kReplaced, kSignedOut, kSignedIn})
        ShowElement(Panel(), each, each == shown);
}

// Tells whether the player's career is saved in their account, so that they have it elsewhere.
Task<> ProfileTab::ShowWhatIsSaved() {
    using enum CloudSaveController::InAccount;
    constexpr double kSecond = 1;  // seconds between two looks, until the career is saved
    constexpr int kUsual = 15;     // looks that saving may take after a login; before that, there is no warning
    bool isSaved = false;
    for (int look = 0; !isSaved; look++, co_await RealSeconds(kSecond, Life())) {
        const auto reached = CloudSaveController::Reached();
        isSaved = reached == Now;
        const LanguageKey text =
            isSaved ? LanguageKey("career_saved", "Your career is saved in your account.")
            : !CloudSaveController::IsAutoSaveEnabled()
                ? LanguageKey("career_saving_off",
                              "Automatic saving is off, so your account doesn't have your career as it is now.")
            : reached == Earlier || look < kUsual
                ? LanguageKey("career_saving", "Your career is being saved in your account...")
                : LanguageKey("career_unsaved", "Your account doesn't have your career yet...");
        WriteText(Panel(), "profile-saved", Language::GetTranslation(text));
    }
}

// Names the career that comes next: whoever has played here for months under a friend's account would be surprised by
// another one.
void ProfileTab::AskToLogOut() {
    const std::string player = Ownership::Next();
    const auto next = Careers::WaitingOf(player);
    const std::string career = next && next->IsPlayed() ? CareerQuestions::Describe(*next)
                                                        : Language::GetTranslation({"sign_out_new", "A new career"});
    const auto leave = [self = Ref(this)](bool withCopy) {
        if (self) self->Logout(withCopy).Forget();
    };
    if (player != Ownership::kMachine) {
        ConfirmDialogBuilder::Create(
            LanguageKey("sign_out_back",
                        "Your career, painted trucks, replays and films wait here until you sign in again.\n\n{0} played "
                        "here before you, and hasn't signed out. That career comes next:\n{1}")
                .With(EscapeRichText(Ownership::NameOf(player)), career))
            .WithConfirmKey({"SIGN OUT", "SIGN OUT"})
            .WithConfirmCallback([leave] { leave(false); })
            .WithDenyKey(CommonKeys::Cancel)
            .Build();
        return;
    }
    ThreeOptionDialogBuilder::Create(
        {"SIGN OUT", "SIGN OUT"},
        LanguageKey("sign_out_machine",
                    "Your career, painted trucks, replays and films wait here until you sign in again.\n\nThe career of "
                    "whoever plays here without an account comes next:\n{0}\n\nYou can also go on with a copy of yours. It "
                    "takes the place of that one, which you then find among the saved games.")
            .With(career))
        .WithOption1Key({"SIGN OUT", "SIGN OUT"})
        .WithOption1Callback([leave] { leave(false); })
        .WithOption2Key({"sign_out_copy", "GO ON WITH A COPY"})
        .WithOption2Callback([leave] { leave(true); })
        .WithOption3Key(CommonKeys::Cancel)
        .Build();
}

Task<> ProfileTab::Logout(bool withCopy) {
    SetState(kValidating);
    const std::string open = Careers::Owner();
    // finishes even if the dialog is closed meanwhile
    const bool isOut = (co_await ParseAccountAPI::LogoutAsync()).Success();
    if (isOut && withCopy) co_await CloudSaveController::GoOnWithCopyOf(open);
    if (!IsDestroyed()) RefreshState();
}

void ProfileTab::Describe(Type<ProfileTab>& t) { t.Name("ProfileTab").Base<ProfileMenuTab>(); }

}  // namespace game
