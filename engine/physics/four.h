#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace engine {

// Four numbers that are worked out at once, each as it would be alone.
using Four [[gnu::vector_size(16)]] = float;
using FourFlags [[gnu::vector_size(16)]] = int32_t;  // what comparisons of them give: 0 or -1

inline bool Any(FourFlags flags) {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(flags);
    return halves[0] | halves[1];
}

}  // namespace engine
