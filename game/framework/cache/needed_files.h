#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

// Which files of the cache the players' things need: a truck its paint, a level its textures. These lie with the player's data and
// never expire. What nothing needs any more is kept for a while, like all others. Main thread only.
//     NeededFiles::Note("truck 2001", {.owner = player, .keys = {CacheKeys::LiverySkinKtx2(id)}});
namespace game::NeededFiles {

// The names of trucks begin like this. What they wear comes before all else.
inline constexpr const char* kTruck = "truck ";

struct Needs {
    std::string owner = {};  // the thing's, see Ownership
    std::string state = {};  // tells whoever must read the thing to know its needs whether it has changed since
    std::set<std::string> keys = {};
    bool operator==(const Needs&) const = default;
};
using Things = std::map<std::string, Needs>;

void Note(const std::string& thing, Needs);  // in place of what it needed before
void Forget(const std::string& thing);
// Forgets all things whose names begin like this, unless they are among those that are still there
void ForgetOthers(std::string_view prefix, const std::set<std::string>& there);

const Things& All();
bool Has(std::string_view key);
std::set<std::string> OwnersOf(std::string_view key);

}  // namespace game::NeededFiles
