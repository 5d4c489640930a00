#pragma once

#include <string>

#include "engine/net/session/ids.h"

// What the player may do about one other who is here: vote to kick them, or ban them.
namespace game::MultiplayerModerationMenu {

bool HasAnythingFor(engine::PlayerRef target);  // else Open shows nothing
void Open(engine::PlayerRef target);

// Asks for how long, and why. `account` may be empty: then it ends with the session.
void PromptBan(engine::PlayerRef target, const std::string& account, const std::string& name);

}  // namespace game::MultiplayerModerationMenu
