#pragma once

#include <functional>
#include <string_view>

namespace game::ReplayLibrary {

// Takes a replay's star away. If nothing else keeps the replay, the player is asked first, since it goes for good.
// `done` isn't called if the star stays.
void RemoveStar(std::string_view replayId, std::function<void()> done);

}  // namespace game::ReplayLibrary
