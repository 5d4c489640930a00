#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

#include "engine/physics/query.h"

namespace game::VYRPhysics {

// A ray that begins further and further back until it meets something: it finds the ground also for what has sunk into it.
// Zones don't count, nor does the object `except`.
inline std::optional<engine::Hit> RaycastStepped(engine::Vec3 origin, engine::Vec3 direction, float maxDistance,
                                                 uint32_t layerMask, float interval, int iterations, float startOffset,
                                                 const engine::SceneObject* except = nullptr) {
    for (int i = 0; i < std::max(1, iterations); i++) {
        const engine::Ray ray{origin + direction * (startOffset - float(i) * interval), direction};
        if (const auto hit = engine::Physics::Raycast(ray, maxDistance, {.layers = layerMask, .except = except})) return hit;
    }
    return std::nullopt;
}

}  // namespace game::VYRPhysics
