#include "game/multiplayer/rooms/multiplayer_spinner.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/roster.h"

namespace game {

static constexpr int kSortingOrder = 2000;  // the backdrop lies right below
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

void MultiplayerSpinner::AskToLeave() {
    DialogUtil::ShowConfirmationDialog({"leave_session", "LEAVE SESSION?"}, &LeaveSession, {"lobby_leave_btn", "LEAVE"},
                                       {"lobby_stay", "STAY"});
}

}  // namespace game
