#pragma once

#include <cstdint>

namespace engine {

// Grows whenever an object changes its place among its siblings: no component hears of that. For those who keep lists in
// the order of the tree.
inline constinit uint32_t siblingOrder = 0;

}  // namespace engine
