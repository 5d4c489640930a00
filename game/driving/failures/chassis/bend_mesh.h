#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "game/driving/failures/undo.h"

namespace engine {
class Transform;
}

namespace game {

// Both functions work in the space of the truck, whichever way the part is turned or stretched on it.
std::vector<engine::Vec3> PointsOnTruck(const engine::MeshFilter&, const engine::Transform& truck);
Undo BendMesh(engine::MeshFilter&, const engine::Transform& truck, std::string_view suffix,
              const std::function<engine::Vec3(engine::Vec3)>& move);

}  // namespace game
