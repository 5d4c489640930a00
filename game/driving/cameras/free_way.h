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

    // As far towards the desired place as it goes. It is asked once a frame. The camera needs so much room around it (metres).
    // `haste`: how quickly it goes out again, as a share of the usual speed.
    Vec3 Along(Vec3 from, Vec3 desired, float room, const engine::Filter& solid, float seconds, float haste);
    void Forget() { *this = {}; }  // after a cut

private:
    float SoonFree(Vec3 from, Vec3 way, float room, const engine::Filter& solid, float seconds) const;

    float share_ = 1;      // of the way, that is free
    float sinceWall_ = 0;  // seconds since that last became less
    Vec3 from_, way_;      // in the last frame; 0: there was none
};

}  // namespace game
