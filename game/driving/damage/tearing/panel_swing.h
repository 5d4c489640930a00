#pragma once

#include <array>
#include <optional>

#include "engine/core/maths.h"
#include "engine/physics/joint.h"

namespace game {

// How a panel of one or two leaves swings on a truck: the second leaf hangs on the first, about the same axis. They are far too
// light to move the truck, so the physics engine needs to know nothing of them. Bodies with joints cost twenty times as much.
class PanelSwing {
public:
    using Vec3 = engine::Vec3;

    struct Leaf {
        float length = 0, mass = 0;  // metres, kg
        float fastest = 0;           // rad/s
        engine::JointAxis hinge{};   // its drive is per radian, all else in degrees. Negative angles lead inwards
        float angle = 0;             // degrees from where it was torn, and from the leaf that holds it
    };
    std::array<Leaf, 2> leaves;  // the second has no length if there is only one

    // The truck and the seam, in the world
    struct Seam {
        Vec3 axis,
            along;   // both of length 1. `along` leads from the seam over the closed panel; positive angles open it towards
                     // axis × along
        Vec3 pull;   // gravity, less what the seam itself accelerates, in m/s²
        float turn;  // the truck's spin about the axis, in rad/s
    };
    void Step(const Seam&, float seconds);
    void ForgetTurn() { turn_.reset(); }      // call it after the truck has jumped, so that its new spin swings nothing
    void Kick(std::size_t leaf, float spin);  // as a blow would that makes the leaf spin so fast if it were free, in rad/s

private:
    struct Motion {
        float speed = 0;  // rad/s about the axis, as seen from the truck
        float push = 0;   // N m s: what it was kicked with since the last step
    };
    std::array<Motion, 2> motions_;
    std::optional<float> turn_ = 0;  // of the truck in the last step
};

}  // namespace game
