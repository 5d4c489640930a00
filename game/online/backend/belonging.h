#pragma once

#include <string>

// Which server an account belongs to. Only for the source files of Ownership and ParseAccountAPI: others ask
// Ownership::IsSignedIn, which is false at any other server.
namespace game::Ownership {

// A server can give its players any id: also that of an account elsewhere, or kMachine. The game would take both for one player,
// and send all that this machine keeps for the other one. False: the id is one of those.
bool BelongsHere(const std::string& account);
void NoteMove(const std::string& account);  // the player says that the account's server is this one

}  // namespace game::Ownership
