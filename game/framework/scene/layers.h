#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/layers.h"

namespace game {

// Which layers count as what. Masks of engine::Layers, whose names are in content/project.json; a scene may carry its own.
class Layers final : public engine::Behaviour {
public:
    uint32_t ground =
        engine::Layers::Mask({"Default", "SoftNoDrive", "Ground", "Crushable", "GroundNoShadow", "WheelRaycastableNoAxle",
                              "Backflip", "WheelRaycastable", "DestructableIgnoreAxle"});
    uint32_t soft = engine::Layers::Mask({"SoftNoDrive"}), wall = engine::Layers::Mask({"Wall", "LevelBounds"});
    uint32_t metal = engine::Layers::Mask({"Wheel", "Crushable", "WheelRaycastable", "DestructableIgnoreAxle"});
    uint32_t gameCameras = ~engine::Layers::Mask({"UI", "UI3D", "Shadow", "Push", "Arrow"});
    uint32_t uiCameras = engine::Layers::Mask({"UI"});
    uint32_t truckBody = engine::Layers::Mask({"Truck", "TruckAction"}), wheels = engine::Layers::Mask({"Wheel"});

    static Layers& Instance();  // made when the scene has none

    static void Describe(engine::Type<Layers>&);
};

}  // namespace game
