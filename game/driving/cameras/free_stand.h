#pragma once

#include <cstdint>
#include <optional>

#include "engine/core/maths.h"

namespace game {

// Keeps a camera out of solid things and above the ground. Cameras that film a truck ask it last, right before each picture:
// a place that was free when it was chosen needn't be any more, since trucks push cars along and lose tyres.
class FreeStand {
public:
    using Vec3 = engine::Vec3;

    enum class Trucks { Stop, Pass };  // pass: replays are planned while the trucks are elsewhere

    FreeStand(Trucks trucks = Trucks::Stop) : trucks_(trucks) {}

    // The place where the camera wants to be, or else the nearest free place from which one sees the truck. The camera goes
    // back slowly, and climbs over what stands in between.
    Vec3 Near(Vec3 wanted, Vec3 truck, float seconds);
    Vec3 Aside() const { return aside_; }  // how far it stands beside the place that it wanted
    void Forget() { aside_ = {}; }         // call it after a cut

    // The shortest way out to a free place, with the truck in sight if one is given; nothing: it is free, or there is no way out.
    std::optional<Vec3> WayOut(Vec3 place, std::optional<Vec3> truck = {}) const;
    // Whether the back of the nearest face above it is seen from there: then it lies below the ground, or within something hollow.
    static bool IsCovered(Vec3 place, uint32_t layers);

private:
    bool IsFree(Vec3 place) const;

    Trucks trucks_;
    Vec3 aside_;
};

}  // namespace game
