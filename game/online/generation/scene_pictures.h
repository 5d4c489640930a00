#pragma once

#include <set>
#include <string>

// The pictures from the backend that the scene has asked for since its level was built: on walls, stands, flags and tyres. By their keys
// in the file cache, where they lie once they have come. Replays keep copies of them.
namespace game::ScenePictures {

inline std::set<std::string> keys;

// The account of whoever has built the level: a server that had lost its textures has got them back from there. Empty: the player.
inline std::string maker;

}  // namespace game::ScenePictures
