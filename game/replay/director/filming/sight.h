#pragma once

#include <optional>
#include <span>
#include <vector>

#include "game/replay/director/footage.h"

// Questions that cameras ask about the loaded level: whether something blocks the view, and where the ground is.
namespace game::directing {

bool Blocked(Vec3 place);                                 // true: there is no room for a camera
std::optional<float> Clearance(Vec3 place, float reach);  // metres above the ground
float GroundBelow(Vec3 place);                            // height of the ground; if there is none, that of the place
std::optional<float> RoomFor(Vec3 from, Vec3 way);        // how far a camera gets; nothing: all the way
std::optional<Vec3> FirstInSight(Vec3 from, Vec3 to);     // where props or walls block the view

std::vector<Vec3> ParkedTrucks();  // places of trucks that don't drive, and of cars to crush, as if they were such trucks
// The camera's place, or one above a parked truck that it would be inside of.
Vec3 OverParked(std::span<const Vec3> parked, Vec3 camera);

}  // namespace game::directing
