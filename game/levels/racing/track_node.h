#pragma once

namespace game {

// A point of a racing line. So far only what the displays of a race ask of one.
struct TrackNode {
    bool isSplit = false, isFinishLine = false;
};

}  // namespace game
