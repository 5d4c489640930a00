#pragma once

#include <array>

#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"

namespace engine {
class SceneObject;
}

namespace game {

// Stands for the size of an object and all below it, whatever they draw.
class LocalBounds final : public engine::Behaviour {
public:
    engine::Bounds localBounds;

    static void Describe(engine::Type<LocalBounds>&);
};

// The box around all meshes of an object and below it, in its own space. The zero box: there are none.
engine::Bounds CalculateBoundsInLocalSpace(const engine::SceneObject& root, bool checkForCustomBounds = true,
                                           engine::Inactive = engine::Inactive::Skip);

// The object's box in the world. It is turned with the object.
struct UnalignedBounds {
    engine::Bounds box;
    engine::Mat4 toWorld;

    UnalignedBounds() = default;
    explicit UnalignedBounds(const engine::SceneObject*, bool checkForCustomBounds = true);  // nullptr: the zero box

    engine::Vec3 GetCenter() const { return toWorld.Point(box.centre); }
    engine::Vec3 GetBaseCenter() const { return toWorld.Point(box.centre - engine::Vec3::Up() * box.half.y); }
    std::array<engine::Vec3, 8> GetCorners() const;  // by bits of the index: 1 is the far z, 2 the far x, 4 the far y
};

// The box, along the axes of the world, around everything that an object draws, or around what it and all below it draw.
engine::Bounds GetRendererBounds(const engine::SceneObject&, engine::Where = engine::Where::Below);

}  // namespace game
