#pragma once

#include <functional>

#include "game/framework/localization/language_key.h"

// The one notice by which players wait in online play. A second replaces the first.
namespace game::MultiplayerSpinner {

void ShowSpinner(LanguageKey message);                                         // its button leaves the session
void ShowCancelableSpinner(LanguageKey message, std::function<void()> leave);  // its button calls
void CloseSpinner();
void LeaveSession();     // the player's own choice
void AskToLeave();       // a room
void AskToLeaveMatch();  // and says that the match goes on without the player

}  // namespace game::MultiplayerSpinner
