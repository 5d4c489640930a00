#pragma once

#include "game/framework/names.h"

namespace VYRGames {

// Goes from one to the next; each may object.
struct ValidationArgs {
    bool IsInvalid = false;
    void Invalidate() { IsInvalid = true; }
};

}  // namespace VYRGames
