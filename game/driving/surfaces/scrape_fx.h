#pragma once

#include "engine/core/colour.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioSource;
class ParticleSystem;
}  // namespace engine

namespace game {

// Dust, chips, flecks of paint and sparks where metal and tyres scrape along, with the sound of it. One for the whole run,
// made when it is first needed.
class ScrapeFX final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;
    using Colour = engine::Colour;

    // Something slides over the ground, at m/s. Paint without opacity gives no flecks; a dustScale above 1 gives thick dust.
    static void Emit(Vec3 point, Vec3 slideDir, float slideSpeed, Colour paintTint, bool allowSparks = true,
                     float dustScale = 1);
    // Something runs into a wall or a car, at m/s: dust and broken pieces come back along the normal.
    static void Crash(Vec3 point, Vec3 normal, float speed);
    static void Sparks(Vec3 point, Vec3 dir, float intensity, float sizeScale = 1);
    static void LocalPuff(Vec3 point, Vec3 slideDir, float slideSpeed, Colour tint, float sizeScale = 1);
    static void Blowout(Vec3 center, float tyreRadius);
    static void Prewarm() { Instance(); }  // loads everything, so that the first scrape doesn't stall

    static ScrapeFX& Instance();

    void OnAwake() override;
    void OnUpdate() override;

    static void Describe(engine::Type<ScrapeFX>&);

private:
    struct Slide {
        Vec3 point, dir;
        float speed;
    };
    void BuildSystems();
    void EmitDust(const Slide&, int tier, float dustScale);
    void EmitChips(const Slide&, int count);
    void EmitPaint(const Slide&, int count, Colour paint);
    void Sound(const Slide&, int tier);

    engine::Ref<engine::ParticleSystem> dust_, flecks_, sparks_, blowout_;
    engine::Ref<engine::AudioSource> scrapeAudio_;  // none if its recording is missing
    float scrapeTargetVol_ = 0;
    double lastAudioEmitTime_ = 0;
};

}  // namespace game
