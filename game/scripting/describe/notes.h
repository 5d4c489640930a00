#pragma once

#include "game/scripting/assistant/request.h"
#include "game/scripting/host/problem.h"

// The file "ai.md" that each described script has among its files: what the assistant notes about it, and the last requests.
// It travels with the level, so that others can go on from there.
namespace game::AiNotes {

inline constexpr std::string_view kFile = "ai.md";

std::string Of(const TextMap& files);
std::vector<AiRecent> RecentOf(const TextMap& files);                                          // the oldest first
TextMap With(TextMap files, const std::optional<std::string>& notes, const AiRecent& latest);  // none: they stay
TextMap WithoutRecent(TextMap files);  // for others to see: the requests are as the player typed them

}  // namespace game::AiNotes
