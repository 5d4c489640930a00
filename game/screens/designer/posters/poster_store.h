#pragma once

#include <map>
#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"

// Which posters the signed-in player has hung up, by slot: in the save store, and a copy in their account.
namespace game::PosterStore {

struct Record {
    std::string EventId, Url, UpdatedAt;
};
using Records = std::map<std::string, Record>;

Record Of(const std::string& slot);  // empty: nothing hangs there, or nobody is signed in
void Set(const std::string& slot, const std::string& eventId, const std::string& url);
void Remove(const std::string& slot);

// What is stored here wins over the account's copy; where nothing is, that copy is taken. Once for each player, or now.
// False: nobody is signed in, or it was done.
engine::Task<bool> Reconcile(bool force);

Records ReadProfileAssignments(const engine::Parse::Data&);
engine::Parse::Map BuildProfileAssignmentPayload(const Records&);
bool MapsEqual(const Records&, const Records&);  // whenever they were made

}  // namespace game::PosterStore
