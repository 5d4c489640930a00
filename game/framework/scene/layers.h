#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Which layers count as what. Bits of engine::Layers; a scene may carry its own.
class Layers final : public engine::Behaviour {
public:
    uint32_t ground = Of({0, 6, 10, 12, 13, 17, 18, 21, 25});
    uint32_t soft = Of({6}), wall = Of({19, 26}), metal = Of({11, 12, 21, 25});
    uint32_t gameCameras = ~Of({5, 9, 16, 27, 28}), uiCameras = Of({5});
    uint32_t truckBody = Of({7, 8}), wheels = Of({11});

    static Layers& Instance();  // made when the scene has none

    static void Describe(engine::Type<Layers>&);

private:
    static constexpr uint32_t Of(std::initializer_list<int> layers) {
        uint32_t mask = 0;
        for (int layer : layers) mask |= 1u << layer;
        return mask;
    }
};

}  // namespace game
