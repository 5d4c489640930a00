#pragma once

#include "engine/render/light.h"

namespace engine {

// The sky, shade and fog of a scene: of those that are enabled, the latest counts for all cameras. When the last one goes,
// all stays as it is.
class Surroundings final : public Behaviour {
public:
    Ref<Material> sky;
    Ambient shade;
    Fog fog;
    // The player looks at things from near by. Shaders that know _CLOSE_UP then take more time for each pixel
    bool closeUps = false;

    Surroundings();  // takes the present values of Lighting
    void OnEnable() override;
    void OnDisable() override;

    static void Describe(Type<Surroundings>&);

private:
    void Apply() const;
};

}  // namespace engine
