#pragma once

#include "game/scripting/describe/entry.h"

// Which work of the assistant the player's words call for.
namespace game::AiRouter {

inline constexpr std::string_view Create = "create", Tweak = "tweak", Fix = "fix", Adjust = "adjust", Style = "style",
                                  Clarify = "clarify";

// Look: the player wants another look, whatever they write. No entry: it is to be made.
std::string_view Pick(std::string_view prompt, const std::optional<AiEntryInfo>&, bool look);

bool HasUi(const AiEntryInfo&);                                // it has a document
bool Mentions(std::string_view text, std::string_view words);  // one of them, as a whole word: "move|top|left"
bool IsAboutPlace(std::string_view prompt);                    // and not about looks: the player could do that by hand
ScriptProperties Adjustable(const AiEntryInfo&);               // what the assistant may set directly

}  // namespace game::AiRouter
