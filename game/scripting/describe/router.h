#pragma once

#include "game/scripting/describe/entry.h"

// Which work of the assistant the player's words call for.
namespace game::AiRouter {

inline constexpr std::string_view Create = "create", Tweak = "tweak", Fix = "fix", Adjust = "adjust", Style = "style",
                                  Clarify = "clarify";

// `look`: the player wants another look, whatever they write. No entry: the script is still to be made.
std::string_view Pick(std::string_view prompt, const std::optional<AiEntryInfo>&, bool look);

bool HasUi(const AiEntryInfo&);  // whether the entry has a document
// `words`: alternatives such as "move|top|left", of which one must occur as a whole word
bool Mentions(std::string_view text, std::string_view words);
// true: it is about places and not about looks, so the player could do it by hand
bool IsAboutPlace(std::string_view prompt);
ScriptProperties Adjustable(const AiEntryInfo&);  // settings that the assistant can change without writing code

}  // namespace game::AiRouter
