#pragma once

#include <set>
#include <string>

// The pictures from the backend that the scene has asked for since its level was built: on walls, stands, flags and tyres. By their keys
// in the file cache, where they lie once they have come. Replays keep copies of them.
namespace game::ScenePictures {

inline std::set<std::string> keys;

}  // namespace game::ScenePictures
