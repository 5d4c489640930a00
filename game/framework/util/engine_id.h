#pragma once

#include <string>
#include <string_view>

// An id for this machine, and a name made from it for other people to read. They are the same at every start. Any thread.
namespace game::EngineID {

const std::string& ID();
std::string ShortID();  // "SteepCrimsonSnail07"

std::string ShortIdOf(std::string_view id);

// The name of players who haven't chosen one: the short id without words that could insult somebody.
std::string PlayerName();
std::string PlayerNameOf(std::string_view id);

}  // namespace game::EngineID
