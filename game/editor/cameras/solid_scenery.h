#pragma once

#include <cstdint>
#include <vector>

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

private:
    void Add(engine::MeshRenderer&);

    std::vector<engine::Ref<engine::SceneObject>> copies_;
};

}  // namespace game
