#pragma once

#include <functional>

#include "game/framework/localization/language_key.h"
#include "game/shell/pause_menu.h"

// The one notice by which players wait in online play. A second replaces the first.
namespace game::MultiplayerSpinner {

void ShowSpinner(LanguageKey message);                                         // shows a button that leaves the session
void ShowCancelableSpinner(LanguageKey message, std::function<void()> leave);  // shows a button that calls `leave`
void CloseSpinner();
void LeaveSession();    // called when the player chooses to leave
void AskToLeave();      // asks the player whether to leave the session
void AskToLeaveRoam();  // the same for free roam

// What the pause menu asks before players leave a match that is going on, or free roam. Who leads the match can also end it for
// everybody.
PauseLoss LossOfMatch();
PauseLoss LossOfRoam();

}  // namespace game::MultiplayerSpinner
