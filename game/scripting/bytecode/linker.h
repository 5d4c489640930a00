#pragma once

#include <span>

#include "game/scripting/bytecode/chunk.h"

namespace game::scripting {

// Fills in `linked` from code that has been verified. `depths`: how deep the stack is before each instruction; -1: it is
// never reached.
void Link(Chunk&, std::span<const int> depths);

}  // namespace game::scripting
