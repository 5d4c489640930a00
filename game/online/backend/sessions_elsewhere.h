#pragma once

#include <string>

// Whoever plays at a friend's server for an evening is still signed in at home afterwards. A session that can't be used here waits
// until the game is at its server again, which then has to prove that it knows it.
namespace game::SessionsElsewhere {

// Servers here and in other houses may have the same address, and any of them can claim another one's id.
std::string NameOf(const std::string& address, const std::string& id);
std::string Here();

// The session that is stored; whoever is signed in stays so until they are forgotten
void PutAside(const std::string& server);
bool TakeUp();  // false: none waits for this server, or somebody is signed in

}  // namespace game::SessionsElsewhere
