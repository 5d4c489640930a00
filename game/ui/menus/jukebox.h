#pragma once

#include <string_view>

// The music of the game. There is none yet, so nothing is heard.
namespace game::Jukebox {

inline void Play(std::string_view title) {}  // a song of the playlist
inline void NextTrack() {}
inline void SetVolume(float percent) {}

}  // namespace game::Jukebox
