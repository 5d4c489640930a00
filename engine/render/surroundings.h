#pragma once

#include "engine/render/light.h"

namespace engine {

// The sky, shade and fog of a scene: counts for all cameras from when it is enabled until another one is.
class Surroundings final : public Behaviour {
public:
    Ref<Material> sky;
    Ambient shade;
    Fog fog;

    Surroundings();  // as Lighting has them at the moment
    void OnEnable() override;

    static void Describe(Type<Surroundings>&);
};

}  // namespace engine
