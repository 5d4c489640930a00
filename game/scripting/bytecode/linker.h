#pragma once

#include <span>

#include "game/scripting/bytecode/chunk.h"

namespace game::scripting {

// Fills in `Linked` from code that has been verified. `depths`: of the stack before each instruction, -1 where none leads.
void Link(Chunk&, std::span<const int> depths);

}  // namespace game::scripting
