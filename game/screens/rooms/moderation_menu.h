#pragma once

#include <functional>
#include <string>

#include "engine/net/session/ids.h"

// The player's options against another player who is here: start a vote to kick them, or ban them.
namespace game::MultiplayerModerationMenu {

bool HasAnythingFor(engine::PlayerRef target);  // false: Open would show nothing
void Open(engine::PlayerRef target);

// Asks first, since nobody can take a vote back. `voted` is only called after a yes.
void AskToKick(engine::PlayerRef target, const std::string& name, std::function<void()> voted = {});
// Asks for how long, and why. `account` may be empty: then it ends with the session.
void PromptBan(engine::PlayerRef target, const std::string& account, const std::string& name);

}  // namespace game::MultiplayerModerationMenu
