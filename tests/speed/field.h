#pragma once

#include <memory>
#include <vector>

#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/vehicle/truck_root.h"

namespace game::speed {

// A field of computer-driven trucks, which race round an arena, collide, and drive over things.
class Field {
public:
    static constexpr double kStep = 0.02;

    Field(const char* arena, int trucks);

    static double Race(double seconds);  // returns the processor time that it took

    std::vector<TruckRoot*> trucks;

private:
    void Add(std::size_t number, const std::vector<engine::Vec3>& points, float power);

    std::vector<RacingLine*> lines_;
    std::vector<std::shared_ptr<InputAIStateMachine>> drivers_;
};

}  // namespace game::speed
