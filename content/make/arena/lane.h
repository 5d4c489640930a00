#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"

namespace game::make {

using engine::Vec2;

// The way that two trucks race side by side, seen from above: x, z. Its shape is scaled until its gates lie where a truck
// comes by at the given times.
class Lane {
public:
    static constexpr float kWidth = 19;    // metres
    static constexpr float kTruck = 4.5f;  // how far off the middle each truck keeps

    // Shapes: straight, j, u, s, oval, eight. `seconds`: from gate to gate. `pace` stretches it.
    Lane(std::string_view shape, const std::vector<float>& seconds, float pace);

    struct Place {
        Vec2 at, forward;
        float bend = 0;  // 1 / radius; positive to the right
        Vec2 Right() const { return {forward.y, -forward.x}; }
    };
    Place At(float metres) const;
    float Length() const { return length_; }
    const std::vector<float>& Gates() const { return gates_; }   // metres; the last is the finish
    const std::vector<Vec2>& Points() const { return points_; }  // a metre apart
    Vec2 Extent() const;                                         // from the middle

private:
    std::vector<Vec2> points_;
    std::vector<float> gates_;
    float length_ = 0;
};

}  // namespace game::make
