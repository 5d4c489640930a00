#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"

// Leagues, scripts and packs of props belong to an account. A copy of what this machine has uploaded last of each stays here, and
// the account's server gets it back if it was put back to an older state or set up anew. Nothing becomes public by that, and what
// its maker has deleted stays deleted.
namespace game::KeptUploads {

// Call it when the server has taken an upload. `parameters` has the `ownId` of a new record, or the id of one that was changed.
// `state`: an id that changes with each upload; of a pack, its name. A count won't do: a server that was put back to an older state
// counts anew.
void Keep(const std::string& function, engine::Parse::Map parameters, const std::string& id, const std::string& state);
void Rename(const std::string& id, const std::string& name);  // of a pack, whose state is its name
void Forget(const std::string& id);                           // the player has deleted it
engine::Task<> SendLost();                                    // asks the server what it lacks, at most every few minutes

}  // namespace game::KeptUploads
