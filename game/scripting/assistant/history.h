#pragma once

#include "game/scripting/assistant/run.h"

// What is kept about a script from one request to the next: notes on its design, which the model rewrites each time, and the
// player's last requests.
namespace game::AiHistory {

bool NotesOn(const AiRun&);              // the model shall write notes
int NotesAllowance(const AiRun&);        // tokens that they may take
std::string Instructions(const AiRun&);  // for the rules
std::string Blocks(const AiRun&);        // for the user's message
std::optional<std::string> NotesFromReply(const AiRun&, const Json::Map& reply);

}  // namespace game::AiHistory
