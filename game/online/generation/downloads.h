#pragma once

#include <string>

#include "game/framework/cache/file_cache.h"
#include "game/framework/core/response.h"

// Files of pictures. Addresses may come from other players: only https is followed, and this game's own backend.
namespace game::Downloads {

engine::Task<Response<engine::Bytes>> Get(std::string url, engine::Cancel);
// Servers give out ids by themselves, and a lying one can name any that it knows. So what something of an account elsewhere needs is
// that server's, and stays when this one has another picture under its id.
bool IsNeededElsewhere(std::string_view key);
bool MayReplace(const CacheEntry&);
// Stores a copy on disk, if it may. Failures are only logged, since the game already has the picture
engine::Task<> Keep(CacheEntry, engine::Bytes);

// Another server may have given its own picture the id of one from the player's. So where they are at their own server, what another
// one had under this id is only shown if theirs has none. True also if there is no such entry.
bool IsSure(const CacheEntry&);
// How long to wait for the right picture while there is a doubtful one, in seconds
inline constexpr double kPatience = 10;

// Has the backend make the file of an event where there is none: "ktx2" or "thumb". Empty: it cannot.
engine::Task<std::string> Ensure(std::string function, std::string eventId, std::string format, engine::Cancel,
                                 bool rebake = false);

}  // namespace game::Downloads
