#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"

// A league names its levels and its logo by ids and addresses of one server. If that is put back to an older state or set up anew, they
// mean nothing there. So the kept copy of a league (kept_uploads.h) has the logo itself, and the ids by which its maker's machines
// know the levels.
namespace game::KeptLeague {

// The ids of the player's levels in their account (`ownId`), by each id that they have had: at this server, at another one, or with an
// earlier account. Whoever keeps levels on this machine fills this in.
inline std::function<std::map<std::string, std::string>()> levelsByAnyId;

// The upload with what it still lacks of that. Nothing: it lacks nothing that can be had now.
engine::Task<std::optional<engine::Parse::Map>> Completed(engine::Parse::Map upload);

// The parameters with the ids and the address that are right at the present server. Nothing: it doesn't have all levels yet.
engine::Task<std::optional<engine::Parse::Map>> ForThisServer(engine::Parse::Map upload, engine::Parse::Map parameters);

}  // namespace game::KeptLeague
