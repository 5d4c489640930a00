#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace engine {

// Four numbers that are worked out at once, each as it would be alone.
using Four [[gnu::vector_size(16)]] = float;
using FourFlags [[gnu::vector_size(16)]] = int32_t;  // the result of comparing two Fours: 0 or -1 for each

inline bool Any(FourFlags flags) {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(flags);
    return halves[0] | halves[1];
}

// The x, the y and the z of four vectors, so that all four are handled at once.
using Vectors = std::array<Four, 3>;

// Turns four rows of four numbers into columns: all x, all y, all z and all fourth numbers. Turns them back, too.
inline std::array<Four, 4> Turned(Four a, Four b, Four c, Four d) {
    const Four xyA = __builtin_shufflevector(a, b, 0, 4, 1, 5), xyB = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const Four zwA = __builtin_shufflevector(a, b, 2, 6, 3, 7), zwB = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    return {__builtin_shufflevector(xyA, xyB, 0, 1, 4, 5), __builtin_shufflevector(xyA, xyB, 2, 3, 6, 7),
            __builtin_shufflevector(zwA, zwB, 0, 1, 4, 5), __builtin_shufflevector(zwA, zwB, 2, 3, 6, 7)};
}

// The second argument is four vectors, or one vector for all four.
inline Four Dot(const Vectors& a, const auto& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
inline Vectors Cross(const Vectors& a, const auto& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

}  // namespace engine
