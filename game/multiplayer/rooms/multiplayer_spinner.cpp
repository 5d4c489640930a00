#include "game/multiplayer/rooms/multiplayer_spinner.h"

#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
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

void MultiplayerSpinner::ShowSpinner(LanguageKey message) { ShowCancelableSpinner(std::move(message), &LeaveSession); }

void MultiplayerSpinner::CloseSpinner() {
    if (const auto gone = std::exchange(shown, nullptr)) gone->Dispose(), LoadingBackground::Hide();
}

void MultiplayerSpinner::LeaveSession() {
    CloseSpinner();
    BuildRosterReporter::LeaveIfActive(FusionUtility::Runner());
    if (FusionUtility::instance && FusionUtility::instance->fusionLauncher)
        FusionUtility::instance->fusionLauncher->LeaveSession();
}

static void Ask(LanguageKey question) {
    ConfirmDialogBuilder::CreateYesNo(std::move(question))
        .WithConfirmKey({"lobby_leave_btn", "LEAVE"})
        .WithDenyKey({"lobby_stay", "STAY"})
        .WithConfirmCallback(&MultiplayerSpinner::LeaveSession)
        .WithFocusOnBack()
        .Build();
}
void MultiplayerSpinner::AskToLeave() { Ask({"leave_session", "LEAVE SESSION?"}); }
void MultiplayerSpinner::AskToLeaveRoam() { Ask({"exit_to_menu", "EXIT TO MENU?"}); }

// A player who leads the match can also end it for everybody.
void MultiplayerSpinner::AskToLeaveMatch() {
    const std::string price = Language::GetTranslation({"leave_ongoing_match", "( YOU WILL LEAVE THE ONGOING MATCH )"});
    const LanguageKey question =
        LanguageKey::Raw(Language::Joined({Language::GetTranslation({"exit_to_menu", "EXIT TO MENU?"}),
                                           "\n<size=80%><color=#FFBF13>", price, "</color></size>"}));
    if (!MatchRunner::current || !MatchRunner::current->MayCancel()) return Ask(question);
    ThreeOptionDialogBuilder::Create({}, question)
        .WithOption2Key({"mp_cancel_match", "END MATCH"})
        .WithOption2Callback([] {
            if (MatchRunner::current) MatchRunner::current->State_Cancel();
        })
        .WithOption3Key({"lobby_leave_btn", "LEAVE"})
        .WithOption3Callback(&LeaveSession)
        .WithFocusOnBack()
        .Build();
}

}  // namespace game
