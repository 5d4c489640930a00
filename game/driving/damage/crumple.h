#pragma once

#include <cstdint>

#include "engine/core/maths.h"

// How sheet metal gives way: not smoothly, but in folds that depend on the place alone. So two hits at one spot deepen the
// same folds, and corners that lie at one place stay together.
namespace game {

float BuckleHash(int32_t x, int32_t y, int32_t z);  // -1 to 1
float Buckle(engine::Vec3);                         // -1 to 1, smooth, with folds a unit apart

// How low a corner can be pressed that lies above a floor. Layers of metal take room: roof and bonnet don't become one plane.
float CrushedHeight(engine::Vec3 rest, float floor);

// Settings that all dents share, for tuning.
struct Crumple {
    static inline bool buckles = true;
    static inline float depth = 0.55f, lateral = 0.35f;  // shares of the dent
    static inline float frequency = 2.4f;                // folds a unit
    static inline float twist = 0.18f, twistJitter = 1;
};

// A single dent and its folds.
class CrumpledDent {
public:
    CrumpledDent(engine::Vec3 centre, engine::Vec3 direction, float radius);

    // How far a corner at `rest` moves when the dent is this deep. `fold` is FoldAt(rest): callers keep it, since it never changes
    // and takes most of the time.
    engine::Vec3 Offset(engine::Vec3 rest, float depth, float fold) const;
    static float FoldAt(engine::Vec3 rest) { return Buckle(rest * Crumple::frequency); }

private:
    engine::Vec3 centre_, direction_, tangent_, twistAxis_;
    float radius_;
};

}  // namespace game
