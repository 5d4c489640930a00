#pragma once

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class ParticleSystem;
}

namespace game {

// What flies where metal meets the ground: dust, chips of paint, sparks. One for all scenes, made on first use.
class ScrapeFX final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    static void Emit(Vec3 point, Vec3 slideDir, float slideSpeed, engine::Colour paintTint, bool allowSparks);
    static void Prewarm() { Instance(); }
    static void Sparks(Vec3 point, Vec3 direction, float intensity);  // 1: 45 of them

    void OnAwake() override;

    static void Describe(engine::Type<ScrapeFX>&);

private:
    static ScrapeFX& Instance();

    engine::Ref<engine::ParticleSystem> _dust, _flecks, _sparks;
};

}  // namespace game
