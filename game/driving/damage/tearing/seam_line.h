#pragma once

#include <optional>
#include <span>

#include "game/driving/damage/tearing/torn_piece.h"

namespace game {

// The straight line by which a torn piece still hangs on the body.
struct SeamLine {
    engine::Vec3 a, b;
    engine::Vec3 normal = engine::Vec3::Up();  // normal of the piece's border as a whole

    engine::Vec3 Centre() const { return (a + b) / 2; }
    engine::Vec3 Direction() const { return Normalise(b - a); }
};

// The longest nearly straight run of a border, where it meets the body if it does anywhere. One that ends near the
// `factoryTrim`, the border that the body was made with, counts less: nothing holds it there.
std::optional<SeamLine> FindSeam(std::span<const TornPiece::Edge> border, std::span<const engine::Vec3> factoryTrim);

}  // namespace game
