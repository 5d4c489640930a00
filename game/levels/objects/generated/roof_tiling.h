#pragma once

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace engine {
class Renderer;
}

namespace game {

// Keeps the beams, lights and texture repeats of a roof at the same distances in the world, however the roof is scaled. At
// scale 1 the roof is 10 m wide. When it is built anew, all its children are destroyed, except the templates and
// `deleteImmune`.
class RoofTiling final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> childPrefab, childPrefabZ;  // beams: copied along x, and along z
    engine::Ref<engine::SceneObject> lightPrefab, deleteImmune;
    engine::Ref<engine::Renderer> childRenderer, childRendererZ, roofRenderer, roofRendererTop;
    float initialRendererTiling = 7;  // texture repeats of a beam, for each unit of scale
    float centreOffset = -5;          // where the beams begin, in metres for each unit of scale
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
