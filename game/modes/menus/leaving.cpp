#include "game/modes/menus/leaving.h"

#include "engine/app/application.h"
#include "engine/core/time.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/unsaved_work.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/levels/files/level_copies.h"

using namespace engine;

namespace game {
namespace {

using CloudSaveController::InAccount;

constexpr double kPatience = 3, kAskEvery = 5;  // seconds

InAccount CareerReached() {
    return CloudSaveController::IsAutoSaveEnabled() ? CloudSaveController::Reached() : InAccount::Now;
}
// An earlier state of the career is no reason to ask: a friend's server may be off for weeks.
bool LacksAnything() { return CareerReached() == InAccount::Never || !LevelCopies::NotInAccount().empty(); }

// Sends what the account lacks. Ends when it has all, or when `isOver`.
Task<> Send(std::function<bool()> isOver) {
    for (double askAt = 0; !isOver() && LacksAnything(); co_await RealSeconds(0.5)) {
        if (Time::Real() < askAt) continue;
        askAt = Time::Real() + kAskEvery;
        LevelCopies::Compare().Forget();
        if (CareerReached() != InAccount::Now) CloudSaveController::SaveNowAsync(false).Forget();
    }
}

Task<> WaitThenLeave() {
    const auto isCancelled = std::make_shared<bool>(false);
    const auto spinner = DialogUtil::ShowCancelableSpinner({"exit_waiting", "Your account gets what it lacks..."},
                                                           [isCancelled] { *isCancelled = true; });
    co_await Send([isCancelled] { return *isCancelled; });
    spinner->Dispose();
    if (!*isCancelled) Application::Quit();
}

LanguageKey WhatIsLacking() {
    const InAccount reached = CareerReached();
    const LanguageKey career =
        reached == InAccount::Never
            ? LanguageKey("exit_unsaved",
                          "Your account doesn't have this career yet, since its server doesn't answer. It stays on this "
                          "machine, and goes to your account when you play here again.")
            : LanguageKey("exit_career_behind",
                          "Your account doesn't have this career as it is now. It stays on this machine, and goes to your "
                          "account when you play here again.");
    const std::vector<LevelPtr> levels = LevelCopies::NotInAccount();
    if (levels.empty()) return career;
    const LanguageKey lacking =
        LanguageKey("exit_levels_unsaved",
                    "Your account doesn't have these levels yet, as they are now: {0}. They stay on this machine, and go to "
                    "your account when you play here again.")
            .With(LevelCopies::NamesOf(levels));
    return reached == InAccount::Now ? lacking : LanguageKey::Format("{0}\n\n{1}", career, lacking);
}

}  // namespace

Task<> LeaveGame() {
    if (!co_await UnsavedWork::MayLeave()) co_return;
    if (LacksAnything()) {
        const ScopedSpinner spinner({"Saving Game", "Saving Game..."});
        co_await Send([until = Time::Real() + kPatience] { return Time::Real() > until; });
    }
    if (!LacksAnything()) co_return Application::Quit();
    PopupDialog::Show(
        {.message = WhatIsLacking(),
         .buttons = {{.label = {"exit_wait", "Wait for it"}, .pressed = [] { WaitThenLeave().Forget(); }, .primary = true},
                     {.label = {"exit_stay", "Stay"}},
                     {.label = {"exit_anyway", "Exit anyway"}, .pressed = &Application::Quit}},
         .backButton = 1});
}

}  // namespace game
