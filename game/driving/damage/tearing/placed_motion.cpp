#include "game/driving/damage/tearing/placed_motion.h"

#include <utility>

#include "engine/scene/transform.h"

using namespace engine;

namespace game {

// No truck changes its speed by more in a frame, not even at a wall: it was put elsewhere.
static constexpr float kJump = 20;      // m/s
static constexpr float kJumpTurn = 10;  // rad/s

PlacedMotion::PlacedMotion(const Transform& truck) : position_(truck.Position()), rotation_(truck.Rotation()) {}

bool PlacedMotion::Follow(const Transform& truck, float seconds) {
    const Vec3 moved = truck.Position() - std::exchange(position_, truck.Position());
    const Quat turned = truck.Rotation() * Inverse(std::exchange(rotation_, truck.Rotation()));
    if (seconds <= 0) return moves_ = false;  // in a pause, somebody may look for another moment

    const Vec3 velocity = std::exchange(velocity_, moved / seconds), spin = spin_;
    spin_ = Vec3{turned.x, turned.y, turned.z} * ((turned.w < 0 ? -2 : 2) / seconds);  // nearly, for less than 30 degrees
    if (Length(spin_) > kJumpTurn) spin_ = {};
    return std::exchange(moves_, true) && Distance(velocity_, velocity) < kJump && Distance(spin_, spin) < kJumpTurn;
}

}  // namespace game
