#include "game/multiplayer/rooms/multiplayer_spinner.h"

#include "engine/core/time.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/roster.h"

namespace game {

static constexpr int kSortingOrder = 32300;  // above all lists and their pages. The backdrop lies right below
static DialogUtil::Spinner shown;

void MultiplayerSpinner::ShowCancelableSpinner(LanguageKey message, std::function<void()> leave) {
    if (shown) shown->Dispose();
    LoadingBackground::Show(nullptr, kSortingOrder);
    shown = DialogUtil::ShowCancelableSpinner(
        std::move(message), std::move(leave), {"lobby_leave_btn", "LEAVE"},
        {.opacity = SpinnerDialogOpacityOption::Invisible, .canvasSortingOrder = kSortingOrder});
}

// The notice comes unasked, and the back key presses LEAVE. Somebody may just have meant to pause, or to close a page. So it
// counts only after a moment.
static void ShowSince(double begun, LanguageKey message) {
    constexpr double kTooEarly = 2;  // seconds
    MultiplayerSpinner::ShowCancelableSpinner(message, [=] {
        if (engine::Time::Unscaled() - begun > kTooEarly) MultiplayerSpinner::LeaveSession();
        else if (shown) ShowSince(begun, message);  // the press has closed it
    });
}
void MultiplayerSpinner::ShowSpinner(LanguageKey message) { ShowSince(engine::Time::Unscaled(), std::move(message)); }

void MultiplayerSpinner::CloseSpinner() {
    if (const auto gone = std::exchange(shown, nullptr)) gone->Dispose(), LoadingBackground::Hide();
}

void MultiplayerSpinner::LeaveSession() {
    CloseSpinner();
    BuildDirector::TellWhatIsKept();
    BuildRosterReporter::LeaveIfActive(FusionUtility::Runner());
    if (FusionUtility::instance && FusionUtility::instance->fusionLauncher)
        FusionUtility::instance->fusionLauncher->LeaveSession();
}

static const LanguageKey kLeave("lobby_leave_btn", "LEAVE"), kStay("lobby_stay", "STAY"),
    kToMenu("exit_to_menu", "EXIT TO MENU?");

static void Ask(LanguageKey question) {
    ConfirmDialogBuilder::CreateYesNo(std::move(question))
        .WithConfirmKey(kLeave)
        .WithDenyKey(kStay)
        .WithConfirmCallback(&MultiplayerSpinner::LeaveSession)
        .WithFocusOnBack()
        .Build();
}
void MultiplayerSpinner::AskToLeave() { Ask({"leave_session", "LEAVE SESSION?"}); }
void MultiplayerSpinner::AskToLeaveRoam() { Ask(kToMenu); }

PauseLoss MultiplayerSpinner::LossOfRoam() { return {.question = kToMenu, .lose = kLeave, .keep = kStay}; }

PauseLoss MultiplayerSpinner::LossOfMatch() {
    const std::string price = Language::GetTranslation({"leave_ongoing_match", "( YOU WILL LEAVE THE ONGOING MATCH )"});
    PauseLoss loss = LossOfRoam();
    loss.question = LanguageKey::Raw(
        Language::Joined({Language::GetTranslation(kToMenu), "\n<size=80%><color=#FFBF13>", price, "</color></size>"}));
    if (!MatchRunner::current || !MatchRunner::current->MayCancel()) return loss;
    loss.instead = {"mp_cancel_match", "END MATCH"};
    loss.takeInstead = [] {
        if (MatchRunner::current) MatchRunner::current->State_Cancel();
    };
    return loss;
}

}  // namespace game
