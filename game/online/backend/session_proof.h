#pragma once

#include <functional>
#include <string>

#include "engine/core/task.h"

// Whoever has a player's session is in their account, and what a server says of itself anybody can say: an address may lead to
// another machine than yesterday, and a friend's server may claim to be the one at home. So nothing at all goes to a server that
// may be another one until it has proved that it knows the session. It never sees the session for that.
namespace game::SessionProof {

// Stored: this server can give a proof. Older ones can't, and are believed at the address where they gave the session.
inline constexpr const char* kProves = "ServerProves";

struct Session {
    std::string player, token;
    std::string address;    // such as "192.168.0.12:7461": the proof holds only for a server there; empty: for any
    bool hasMoved = false;  // it isn't where it was when it gave the session
};

// The session was kept from an earlier start. `decided` hears whether the server knows it.
void Need(Session, std::function<void(bool isKnown)> decided);
bool IsNeeded();  // the server hasn't answered yet

// Every request awaits this before it goes out. Throws BackendFault if the server can't be asked now, or if it is another one
// than that which gave this session. Empty: the request has no session.
engine::Task<> Settled(std::string session);

}  // namespace game::SessionProof
