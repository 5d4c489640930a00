#pragma once

#include "game/scripting/assistant/run.h"

// Data about a script that is kept from one request to the next: notes on its design, which the model writes anew each time,
// and the player's last requests.
namespace game::AiHistory {

bool NotesOn(const AiRun&);              // whether the model shall write notes
int NotesAllowance(const AiRun&);        // how many tokens the notes may take
std::string Instructions(const AiRun&);  // text for the model's rules
std::string Blocks(const AiRun&);        // text for the user's message
std::optional<std::string> NotesFromReply(const AiRun&, const Json::Map& reply);

}  // namespace game::AiHistory
