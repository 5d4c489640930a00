#pragma once

#include "game/scripting/assistant/run.h"

// Requests that need one reply of the model and write no files.
namespace game::AiQuestions {

void Clarify(AiRun&);  // asks the player about an idea, if need be
void Adjust(AiRun&);   // gives the script's settings new values
void Explain(AiRun&, const std::vector<std::pair<std::string, std::string>>& files);

}  // namespace game::AiQuestions
