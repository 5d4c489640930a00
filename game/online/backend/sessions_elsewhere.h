#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/core/path.h"

// What the client stores belongs to one server: the player's session, and this machine's id there. Whoever plays at a friend's server
// for an evening is still signed in at home afterwards, since all of this waits until the game is there again.
namespace game::SessionsElsewhere {

engine::Path File();  // of all that the client stores

// This server's name, for what is stored: that of Ownership::ServerHere, a blank, and its id. Servers can claim any id
std::string Here();

// Puts aside what belongs to another server, and takes up what has waited for this one. Call it when the client has started
void Arrive();

struct Session {
    std::string server, player, token;
};
std::vector<Session> All();  // also before the client has started

// They are at this server, which had another name when they were put aside. Then it also gets what else belonged to that name. Start
// the client anew afterwards.
void MoveHere(std::span<const Session>, const std::string& server);

}  // namespace game::SessionsElsewhere
