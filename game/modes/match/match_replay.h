#pragma once

#include <span>
#include <string>

namespace game {
class Level;
class NetworkTruck;

// A match is recorded while it is played, and lies among the replays of a player who is signed in.
namespace MatchReplay {

// arena: nullptr for a level that a player has built
void Begin(std::string gameMode, const Level* arena, std::span<NetworkTruck* const>);

}  // namespace MatchReplay
}  // namespace game
