#pragma once

namespace game {

// Passed from one check to the next, each of which may object.
struct ValidationArgs {
    bool isInvalid = false;
    void Invalidate() { isInvalid = true; }
};

}  // namespace game
