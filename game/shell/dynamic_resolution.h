#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Draws the world with fewer pixels while the graphics card takes too long for it, down to half the width and height. All
// that lies over the world keeps its pixels. It stays out of tours and photographs, and of machines that can't tell how long
// their card takes.
class DynamicResolution final : public engine::Behaviour {
public:
    static void Enable();
    static void Disable();  // back to full size
    static bool IsEnabled();
    static bool IsSupportedOnPlatform();

    static void SetTargetFramerate(double);  // pictures a second; at first 40
    static double GetTargetFramerate();

    static void Follow(double frameTime);  // milliseconds that the card took for the latest picture

    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<DynamicResolution>&);
};

}  // namespace game
