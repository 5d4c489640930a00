#pragma once

#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/net/parse/data.h"

namespace game {

// The changes to a world's frame, or to a plot, since it was stored as a whole. The backend keeps them one after the other in
// a file that grows.
struct BuildAdditions {
    std::string url;       // empty: there are none
    int bytes = 0;         // so much of the file counts
    bool areTaken = true;  // older backends only take whole states

    static BuildAdditions Read(const engine::Parse::Data& state);  // from the backend's answer
    std::vector<engine::Bytes> Split(engine::Span file) const;  // oldest first. One that isn't there completely is left out
};

}  // namespace game
