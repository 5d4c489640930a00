#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "game/framework/util/lineage.h"

// Leagues, scripts and packs of props belong to an account. A copy of what this machine has uploaded last of each stays here, and
// the account's server gets it back if it was put back to an older state or set up anew. Nothing becomes public by that, and what
// its maker has deleted stays deleted.
namespace game::KeptUploads {

// Gives what is uploaded a state, its `edition`, and says from which one of the record `id` it has gone on. If that isn't the latest
// any more, the server stores nothing, and answers with `changedSince`.
void NameEdition(engine::Parse::Map& parameters, const std::string& id, const std::string& basedOn);
// Call it when the server has taken an upload. `parameters` has the `ownId` of a new record, or the id of one that was changed.
// `state`: the edition. Older servers know packs by their names instead. `more`: what belongs to it and isn't among the parameters.
void Keep(const std::string& function, engine::Parse::Map parameters, const std::string& id, const std::string& state,
          const engine::Parse::Map& more = {});
void Rename(const std::string& id, const std::string& name, const std::string& state);  // of a pack
void Forget(const std::string& id);                                                     // the player has deleted it
// What the edition has come from, as far as this machine knows
Lineage LineageOf(const std::string& id, const std::string& edition);
engine::Task<> SendLost();  // asks the server what it lacks, at most every few minutes

}  // namespace game::KeptUploads
