#pragma once

#include <memory>
#include <vector>

#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/vehicle/truck_root.h"

namespace game::speed {

// Trucks that computers drive round an arena, into each other and over what stands there.
class Field {
public:
    static constexpr double kStep = 0.02;

    Field(const char* arena, int trucks);

    static double Race(double seconds);  // gives what it took of the processor

    std::vector<TruckRoot*> trucks;

private:
    void Add(std::size_t number, const std::vector<engine::Vec3>& points, float power);

    std::vector<RacingLine*> lines_;
    std::vector<std::shared_ptr<InputAIStateMachine>> drivers_;
};

}  // namespace game::speed
