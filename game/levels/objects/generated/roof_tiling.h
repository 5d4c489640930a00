#pragma once

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace engine {
class Renderer;
}

namespace game {

// Keeps the beams, lights and textures of a roof as far apart in the world, however it is scaled. At scale 1 the roof is 10 m
// wide. Its children are its own: all but the templates and `deleteImmune` go when it is built anew.
class RoofTiling final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> childPrefab, childPrefabZ;  // beams: copied along x, and along z
    engine::Ref<engine::SceneObject> lightPrefab, deleteImmune;
    engine::Ref<engine::Renderer> childRenderer, childRendererZ, roofRenderer, roofRendererTop;
    float initialRendererTiling = 7;  // texture repeats of a beam, for each unit of scale
    float centreOffset = -5;          // where the beams begin, in the same units
    float beamSpacing = 5;            // metres
    bool hasLights = false;
    int lightsEveryXBeam = 1;
    engine::WiredEvent<> onAutoAssignData;  // raised after the roof was built

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override { copiesOfAll_ -= copies_; }
    static void Describe(engine::Type<RoofTiling>&);

private:
    void Rebuild();
    void Scatter(engine::SceneObject& original, engine::Vec3 from, engine::Vec3 spacing, engine::Vec3 scale);
    engine::Task<> Announce();

    engine::Vec3 previousScale_;
    int copies_ = 0;
    static inline int copiesOfAll_ = 0;
};

}  // namespace game
