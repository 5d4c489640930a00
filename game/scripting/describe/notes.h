#pragma once

#include "game/scripting/assistant/request.h"
#include "game/scripting/host/problem.h"

// The file "ai.md", which each described script contains: the assistant's notes about it, and the last requests. It is saved
// with the level, so that other people can continue from there.
namespace game::AiNotes {

inline constexpr std::string_view kFile = "ai.md";

std::string Of(const TextMap& files);
std::vector<AiRecent> RecentOf(const TextMap& files);  // the oldest first
// Adds notes and the latest request to the files. No notes: the old ones stay
TextMap With(TextMap files, const std::optional<std::string>& notes, const AiRecent& latest);
TextMap WithoutRecent(TextMap files);  // removes the player's requests before others can see the files

}  // namespace game::AiNotes
