#pragma once

#include <vector>

#include "engine/assets/node.h"
#include "engine/core/maths.h"

namespace game::make {

using engine::Vec2;

// The way that two trucks race side by side, seen from above: x, z. Its shape is scaled until its gates lie where a truck
// comes by at the given times.
class Lane {
public:
    static constexpr float kWidth = 19;    // metres
    static constexpr float kStart = 6;     // metres along the lane to where trucks stand
    static constexpr float kTruck = 4.5f;  // how far off the middle each truck keeps

    // Of a level's line `lane u 7 7 4 pace=1,0.96,0.9`: its shape, which is straight, j, u, s, oval or eight, and the
    // seconds from gate to gate. The pace moves each gate from where a truck would be on a flat straight.
    explicit Lane(const engine::Node& line);

    struct Place {
        Vec2 at, forward;
        float bend = 0;  // 1 / radius; positive to the right
        Vec2 Right() const { return {forward.y, -forward.x}; }
    };
    Place At(float metres) const;
    float Length() const { return length_; }
    const std::vector<float>& Gates() const { return gates_; }   // metres; the last is the finish
    const std::vector<Vec2>& Points() const { return points_; }  // a metre apart
    Vec2 Extent() const;                                         // how far it reaches from the middle, in metres

private:
    std::vector<Vec2> points_;
    std::vector<float> gates_;
    float length_ = 0;
};

}  // namespace game::make
