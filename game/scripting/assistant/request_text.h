#pragma once

#include "game/scripting/assistant/run.h"

// The user's message to the model: what the player wants, with all data in tags.
namespace game::AiRequestText {

using Files = std::vector<std::pair<std::string, std::string>>;  // path and text

struct Budget {
    int chars, outputTokens, sampleChars = 0;  // `chars`: limit for the rules and the message together
};
Budget BudgetOf(const AiCheckedRequest&);

std::string Head(const AiRun&);  // "<request ...>"
std::string Tail(const AiRun&);  // what was asked before, the player's words, and the closing tag

std::string ForWriting(const AiRun&, bool writing);  // the message for writing with tools
// The message for writing in one turn: with all that fits, since the model can't ask for more
std::string ForSinglePass(const AiRun&, const Files& given, int maxLength);

}  // namespace game::AiRequestText
