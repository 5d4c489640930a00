#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "engine/core/path.h"

// Levels, pictures and replays of the player's account come to each of their machines by themselves. But a server can list as much as
// it likes, also a friend's. So each kind only grows to a limit, whichever servers it came from, and the disk keeps room for what the
// player makes. What they open themselves comes all the same.
namespace game::Growth {

// Bytes that the files of this folder take on the disk, or those whose names are counted. Not of folders in it
std::uintmax_t BytesIn(const engine::Path& folder, const std::function<bool(std::string_view name)>& isCounted = {});
bool LeavesRoom(const engine::Path& folder,
                std::uintmax_t bytes = 0);  // whether the disk has enough left after so many more

}  // namespace game::Growth
