#pragma once

#include <memory>

#include "engine/render/material.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/mesh.h"
#include "game/driving/racingline/path.h"
#include "game/framework/rendering/heights/height_map.h"

namespace game {

// A component of the template "Waypoint".
class WaypointRendererEntity final : public engine::Behaviour {
public:
    engine::Ref<engine::Material> arrowMaterial;

    static void Describe(engine::Type<WaypointRendererEntity>&);
};

// A ribbon on the ground along a line: all of it, or from a truck onto the line and some way ahead. The second texture place
// of each corner holds its metres along the ribbon.
class WaypointRenderer final : public engine::Behaviour {
public:
    using Path = Paths::Path;
    using HeightMap = std::shared_ptr<const IHeightMap>;

    // The caller destroys the object. `lineWidth` is measured from the middle to either side.
    static WaypointRenderer& Create(std::span<const Paths::Point>, float lineWidth, float interpDistance, HeightMap,
                                    bool loop);

    void SetAlpha(float);
    void RegenerateTrack();

    // The progresses are metres along the line: where the truck is, and how far it has ever come.
    void RegenerateGuidePath(engine::Vec3 target, float lookAheadDistance, float connectionLookAheadDistance,
                             float currentProgress, float maxProgress);
    engine::Vec3 ConnectionPoint() const { return connectionPoint_; }

    void OnDestroy() override;
    static void Describe(engine::Type<WaypointRenderer>&);

private:
    // if `last` lies before `first`, goes on round the end of the path
    void AddMeshValues(const Path&, int first, int last);
    void BeginRibbon();
    void EndRibbon();

    float lineWidth_ = 1;
    HeightMap heightMap_;
    std::optional<Path> linePath_;
    engine::Ref<engine::Mesh> mesh_;
    engine::Ref<engine::Material> material_;
    engine::Vec3 connectionPoint_;
};

}  // namespace game
