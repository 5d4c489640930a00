#pragma once

#include <optional>

#include "engine/core/maths.h"

namespace engine {
class SceneObject;
}

// The ground below events. Nothing that stands on it counts as ground: trucks, fences, houses, trees, containers.
namespace game::Ground {

struct Spot {
    engine::Vec3 point, normal;
};
// Searches downwards, from this many metres above the point
std::optional<Spot> Below(engine::Vec3, float above = 50, float reach = 120);
// What a truck would land on there, which may also be a roof or a container
std::optional<Spot> Under(engine::Vec3 truck, float above, float reach);
bool HasRoomAbove(engine::Vec3 ground);  // whether a truck fits above this place

// A place for a truck at `wanted`, or as far on the way there from `otherwise` as one fits: 1.5 m above the ground. Barriers
// between the two hold it back.
engine::Vec3 SnapToOpenGround(engine::Vec3 wanted, engine::Vec3 otherwise);

// Open ground within a circle, to which one can drive, from a few tries; none: there is hardly any.
std::optional<engine::Vec3> Random(engine::Vec3 centre, float radius);

// Moves a place away from the walls around it, so that a circle there has as much room as possible.
engine::Vec3 AwayFromWalls(engine::Vec3 centre, float radius);

// Where an event can take place: on the ground, with as much room to drive as there is within `reach` of what is wanted.
engine::Vec3 EventPlace(engine::Vec3 wanted, float radius, float reach);

// Whether something of that size can hang above the ground, in the open.
bool HasRoomFor(float radius, engine::Vec3 ground);
engine::Vec3 NearestWithRoomFor(float radius, engine::Vec3 wanted);  // returns `wanted` if there is no such place near it

// Whether a camera can stand so far off a truck in that direction. Only other trucks may come between.
bool HasFreeView(engine::Vec3 truck, engine::Vec3 direction, float distance);

}  // namespace game::Ground
