#pragma once

#include "engine/core/maths.h"

namespace engine {
struct Filter;
}  // namespace engine

namespace game {

// Lets a chase camera look over what is a few metres high behind a truck, such as one or two containers or the side of a table,
// from above and behind.
class SteepView {
public:
    using Vec3 = engine::Vec3;

    // The way from right above a truck to its camera: to where that would like to be, or as steeply as it takes to see past what
    // stands there. It changes slowly, and is asked once a frame. A camera needs so much room around it (metres).
    Vec3 Way(Vec3 from, Vec3 desired, float room, const engine::Filter& solid, float seconds);
    void Forget() { pitch_ = velocity_ = 0; }  // call it after a cut

private:
    float pitch_ = 0, velocity_ = 0;  // degrees, and a second
    float sinceNeeded_ = 0;           // seconds since that pitch was last needed
    Vec3 from_;                       // the position in the last frame
};

}  // namespace game
