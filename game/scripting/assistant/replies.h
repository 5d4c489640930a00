#pragma once

#include "game/scripting/assistant/run.h"

// Requests and answers as the page sends and reads them.
namespace game::AiReplies {

Json::Map ToMap(const AiRequest&);  // throws engine::FormatError for a device that is no JSON

Json::Map Success(const AiRun&);
Json::Map Failure(int status, std::string_view error, std::string_view message);
AiResult Read(const Json::Map& reply);

}  // namespace game::AiReplies
