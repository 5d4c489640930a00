#pragma once

#include <vector>

#include "engine/core/task.h"
#include "game/online/backend/known_servers.h"
#include "game/online/backend/sessions_elsewhere.h"

// The game may have met a server before it knew keys, or the server has lost its key. It then proves itself with a session that it
// once gave: that signs its present key. An address proves nothing, and neither does the server's id, which it tells everybody.
namespace game::ServerProof {

// The sessions from elsewhere that this server has proved to know. Nobody learns one from the question. Whoever passes it on gets a proof
// that isn't for their own key.
engine::Task<std::vector<SessionsElsewhere::Session>> SessionsAt(KnownServer);

bool HasSessionOf(const KnownServer&);  // whether a server with this id could prove itself

}  // namespace game::ServerProof
