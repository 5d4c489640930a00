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

// Stands, treetops and the land beyond them are only drawn. While this lives, they are solid for whoever asks with its layers,
// and for nobody else.
class SolidScenery {
public:
    SolidScenery();
    ~SolidScenery();
    SolidScenery(const SolidScenery&) = delete;

    static uint32_t Layers();
    static bool Covers(engine::Vec3 place);  // it is in the ground, or in a stand that is hollow and open behind

private:
    void Add(engine::MeshRenderer&);

    std::vector<engine::Ref<engine::SceneObject>> copies_;
};

}  // namespace game
