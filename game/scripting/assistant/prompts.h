#pragma once

#include "game/scripting/assistant/run.h"

// The rules that the model writes by. Texts are English and fixed; data stands in the user's message alone.
namespace game::AiPrompts {

std::string WritingSystemPrompt(const AiRun&, bool writing, int steps);  // rules for writing with tools, in several steps
std::string SinglePassSystemPrompt(const AiRun&);
std::string StyleSystemPrompt(const AiRun&);

std::string PlaceAndName(std::string_view path);  // tells where a new script goes, beginning with its folder

// Follows an answer that is not good enough. It quotes what the documentation says of the names in the problems.
std::string RepairPrompt(const AiRun&, const NameList& problems);

}  // namespace game::AiPrompts
