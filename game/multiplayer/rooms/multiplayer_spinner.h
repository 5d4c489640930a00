#pragma once

#include <functional>

#include "game/framework/localization/language_key.h"

// The one notice by which players wait in online play. A second replaces the first.
namespace game::MultiplayerSpinner {

void ShowSpinner(LanguageKey message);                                         // with a button that leaves the session
void ShowCancelableSpinner(LanguageKey message, std::function<void()> leave);  // with a button that calls `leave`
void CloseSpinner();
void LeaveSession();     // called when the player chooses to leave
void AskToLeave();       // a room
void AskToLeaveMatch();  // and says that the match goes on without the player

}  // namespace game::MultiplayerSpinner
