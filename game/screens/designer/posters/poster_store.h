#pragma once

#include <map>
#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"

// Which posters a player with an account has hung up, by slot. They belong to the account: each machine has a copy, and sends what was
// changed there.
namespace game::PosterStore {

struct Record {
    std::string EventId, Url, UpdatedAt;
};
using Records = std::map<std::string, Record>;

Record Of(const std::string& slot);  // empty: nothing hangs there, or the player has no account
void Set(const std::string& slot, const std::string& eventId, const std::string& url);
void Remove(const std::string& slot);

// Sends what was changed here, and takes all else from the account. This is done once for each player, and when they have
// just signed in. False: nobody is signed in, or it was done already.
engine::Task<bool> Reconcile(bool hasSignedIn);

Records ReadProfileAssignments(const engine::Parse::Data&);
engine::Parse::Map BuildProfileAssignmentPayload(const Records&);
bool MapsEqual(const Records&, const Records&);  // ignores when the records were made

}  // namespace game::PosterStore
