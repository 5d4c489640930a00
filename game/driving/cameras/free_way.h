#pragma once

#include "engine/core/maths.h"

namespace engine {
struct Filter;
}  // namespace engine

namespace game {

// How far from its truck a camera may stand. What gets in between pulls it in at once, or gently if that comes from the side,
// and lets it out slowly.
class FreeWay {
public:
    using Vec3 = engine::Vec3;

    // How far the camera can go towards the desired place. Call it once a frame. `room`: metres that must be free around the
    // camera. `haste`: how quickly it moves out again, as a share of the usual speed.
    Vec3 Along(Vec3 from, Vec3 desired, float room, const engine::Filter& solid, float seconds, float haste);
    void Forget() { *this = {}; }  // call it after a cut

private:
    float SoonFree(Vec3 from, Vec3 way, float room, const engine::Filter& solid, float seconds) const;

    float share_ = 1;      // how much of the way is free, 0 to 1
    float sinceWall_ = 0;  // seconds since share_ last became less
    Vec3 from_, way_;      // the last frame's start and way; zero: there was no last frame
};

}  // namespace game
