#pragma once

#include "game/scripting/assistant/run.h"

// What the model can call while it writes. Bad calls are answered in words, and it tries again.
namespace game::AiTools {

Json::List Schemas(const AiRun&, bool writing);

struct Result {
    std::string text;
    bool accepted = false;  // all files are there, and compile
};
Result Run(AiRun&, std::string_view tool, std::string_view arguments, bool writing);

}  // namespace game::AiTools
