#pragma once

namespace game {

// Goes from one to the next; each may object.
struct ValidationArgs {
    bool isInvalid = false;
    void Invalidate() { isInvalid = true; }
};

}  // namespace game
