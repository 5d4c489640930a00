#pragma once

#include <array>
#include <optional>

#include "game/replay/effects/looks.h"

namespace engine {
class Material;
}

namespace game {

class ReplayPlayer;

// How strong each effect of an edit is in one frame. Effects of the lens itself are not among them: see ApplyLensEffects.
struct EffectStrengths {
    std::array<float, int(ReplayEffectType::Freeze) + 1> strengths{};
    bool any = false;
    std::optional<ReplayEffectRegion> hold;  // the freeze or shatter, whose first picture is kept
    float freezeSince = 0, shatterProgress = 0, crackStart = 0;

    float operator[](ReplayEffectType type) const { return strengths[int(type)]; }
};

EffectStrengths EvaluateEffects(const ReplayPlayer&);

// For the composite pass of Shaders/Replay/ReplayPost; its head says what each value means.
void SetPostUniforms(engine::Material&, const EffectStrengths&, const Grade&, float aspect, float playback, bool highQuality,
                     bool overlay);

}  // namespace game
