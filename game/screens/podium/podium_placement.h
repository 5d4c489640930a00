#pragma once

#include <vector>

#include "engine/core/maths.h"

// Where three trucks can stand side by side and be filmed, in a level that says nothing about it.
namespace game {

struct PodiumAnchor {
    engine::Vec3 ground;  // below the middle of the truck
    engine::Quat facing;
};

namespace PodiumPlacement {

inline constexpr engine::Vec3 TruckHalfExtents{1.8f, 1.6f, 3};

struct Stage {
    std::vector<PodiumAnchor> anchors;  // the winner's first, in the middle and ahead
    engine::Vec3 facing;                // horizontal, towards the camera
};

// Places for one to three trucks, turned a little towards the middle.
std::vector<PodiumAnchor> BuildArc(int count, engine::Vec3 centre, engine::Vec3 facing);

// The flat and open ground that is nearest to the point, with a free view from a camera that far in front of the winner,
// which sways by so many degrees to both sides. Without any it gives the flattest there is.
Stage Find(int count, engine::Vec3 near, float cameraDistance, float cameraHeight, float sway = 0);

engine::Vec3 AboveGround(engine::Vec3 camera);  // raises the camera if it stands too low

}  // namespace PodiumPlacement
}  // namespace game
