#pragma once

#include <vector>

#include "engine/core/random.h"
#include "game/driving/input/input_base.h"

namespace game::speed {

// Drives at random, but always the same way for the same seed: over things, into them, and backwards into corners.
class ChanceDriver final : public InputBase {
public:
    ChanceDriver(int seed, std::vector<engine::Vec3> targets);

    void Press(TruckRoot&, Pedals&) override;

private:
    enum class Mood { Jumps, Rams, BacksUp, Spins, Rests };

    void Choose(TruckRoot&);
    void SteerTo(const TruckRoot&, float ahead);  // -1: drives backwards

    engine::Random dice_;
    std::vector<engine::Vec3> targets_;
    engine::Vec3 target_;
    Mood mood_ = Mood::Jumps;
    float left_ = 7;  // seconds until the next mood. It begins straight ahead, like most players
    float stuck_ = 0, side_ = 0;
};

}  // namespace game::speed
