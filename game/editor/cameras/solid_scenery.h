#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class MeshRenderer;
class SceneObject;
}  // namespace engine

namespace game {

// Stands, treetops and the land beyond them have no colliders. While a SolidScenery exists, they have some on layers of
// their own, which only queries with Layers() meet.
class SolidScenery {
public:
    SolidScenery();
    ~SolidScenery();
    SolidScenery(const SolidScenery&) = delete;

    static uint32_t Layers();
    static bool Covers(engine::Vec3 place);  // whether it lies in the ground, or inside a hollow stand

private:
    void Add(engine::MeshRenderer&);

    std::vector<engine::Ref<engine::SceneObject>> copies_;
};

}  // namespace game
