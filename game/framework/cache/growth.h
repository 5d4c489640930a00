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

struct Limits {
    std::uintmax_t most;                              // bytes of this kind
    std::uintmax_t left = std::uintmax_t(512) << 20;  // bytes that stay free on the disk
};
// Whether `bytes` more may come into this folder, where `there` bytes of that kind are. If it's the disk that has no room, the
// player reads so, once. So ask only for what is lacking.
bool MayCome(const engine::Path& folder, std::uintmax_t there, std::uintmax_t bytes, const Limits&);

}  // namespace game::Growth
