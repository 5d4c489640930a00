#pragma once

#include <string>

#include "game/framework/cache/file_cache.h"
#include "game/framework/core/response.h"

// Files of pictures. Addresses may come from other players: only https is followed, and this game's own backend.
namespace game::Downloads {

engine::Task<Response<engine::Bytes>> Get(std::string url, engine::Cancel);
engine::Task<> Keep(CacheEntry, engine::Bytes);  // a failure is only logged: the picture is there all the same

// Has the backend make the file of an event where there is none: "ktx2" or "thumb". Empty: it cannot.
engine::Task<std::string> Ensure(std::string function, std::string eventId, std::string format, engine::Cancel,
                                 bool rebake = false);

}  // namespace game::Downloads
