#pragma once

#include <string>

#include "game/framework/cache/file_cache.h"
#include "game/framework/core/response.h"

// Files of pictures. Addresses may come from other players: only https is followed, and this game's own backend.
namespace game::Downloads {

engine::Task<Response<engine::Bytes>> Get(std::string url, engine::Cancel);
// Stores a copy on disk. Failures are only logged, since the game already has the picture
engine::Task<> Keep(CacheEntry, engine::Bytes);

// Has the backend make the file of an event where there is none: "ktx2" or "thumb". Empty: it cannot.
engine::Task<std::string> Ensure(std::string function, std::string eventId, std::string format, engine::Cancel,
                                 bool rebake = false);

}  // namespace game::Downloads
