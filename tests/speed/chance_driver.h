#pragma once

#include <vector>

#include "engine/core/random.h"
#include "game/driving/input/input_base.h"

namespace game::speed {

// Drives by chance, the same way for the same seed: over what lies ahead, into things, backwards into corners.
class ChanceDriver final : public InputBase {
public:
    ChanceDriver(int seed, std::vector<engine::Vec3> targets);

    void Press(TruckRoot&, Pedals&) override;

private:
    enum class Mood { Jumps, Rams, BacksUp, Spins, Rests };

    void Choose(TruckRoot&);
    void SteerTo(const TruckRoot&, float ahead);  // -1: tail first

    engine::Random dice_;
    std::vector<engine::Vec3> targets_;
    engine::Vec3 target_;
    Mood mood_ = Mood::Jumps;
    float left_ = 7;  // seconds of this mood: at first straight on, as most players do
    float stuck_ = 0, side_ = 0;
};

}  // namespace game::speed
