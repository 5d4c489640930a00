#pragma once

#include "game/scripting/assistant/run.h"

// Tools that the model can call while it writes. If a call is wrong, the model gets an explanation and tries again.
namespace game::AiTools {

Json::List Schemas(const AiRun&, bool writing);

struct Result {
    std::string text;
    bool accepted = false;  // true: all files are there, and compile
};
Result Run(AiRun&, std::string_view tool, std::string_view arguments, bool writing);

}  // namespace game::AiTools
