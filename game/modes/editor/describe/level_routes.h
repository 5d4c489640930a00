#pragma once

#include "game/scripting/assistant/level_context.h"

// What the assistant can ask about the open level. Answers are short, since all of them go to a language model: names are cut,
// and lists end with the way to the rest.
namespace game::AiLevelRoutes {

inline constexpr int kMaxAnswer = 1500;  // letters of JSON

Json::Map Overview(const AiLevelSnapshot&);
// By "type", "text", and "near" a point or an object, within a "radius". For the next page, "after" takes the "next" of the
// last answer.
Json::Map FindObjects(const AiLevelSnapshot&, const TextMap& asked);
Json::Map ObjectOf(const AiLevelSnapshot&, const AiLevelObject&, const Json::Map& details, std::string_view fields);
Json::Map EntryOf(const AiLevelEntry&);

// Answers the tools "find_objects", "get_object" and "get_entry".
Json::Map Answer(IAiLevelContext&, std::string_view tool, const TextMap& asked);

}  // namespace game::AiLevelRoutes
