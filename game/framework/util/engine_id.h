#pragma once

#include <string>
#include <string_view>

// Who this machine is, in reports and towards people. The same at every start. Any thread.
namespace game::EngineID {

const std::string& ID();
std::string ShortID();  // "SteepCrimsonSnail07"

std::string ShortIdOf(std::string_view id);

// What a player without a name is called: the short id, less words that would insult somebody.
std::string PlayerName();
std::string PlayerNameOf(std::string_view id);

}  // namespace game::EngineID
