#pragma once

#include <string>

#include "engine/render/particles.h"

namespace game {

inline constexpr const char* FxResourcePath = "Effects/EngineFire/EngineFire";

// A copy of the engine fire's smoke, from which all smoke, steam and oil of failures are made. What it has emitted
// stays in the world. Without that template, nothing is shown.
class Plume {
public:
    Plume() = default;
    Plume(std::string name, engine::Transform& parent, float scale);

    engine::ParticleSystem* System() const { return system_.Get(); }
    // Factors for the base values below. Rate 0: nothing more is emitted
    void Set(float rate, float size = 1, float speed = 1) const;

    engine::Amount baseRate, baseSize, baseSpeed;  // the values of the template, unless somebody changes them

private:
    engine::Ref<engine::ParticleSystem> system_;
};

}  // namespace game
