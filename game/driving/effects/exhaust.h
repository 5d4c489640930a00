#pragma once

#include <vector>

#include "engine/core/colour.h"
#include "engine/scene/behaviour.h"

namespace engine {
class ParticleSystem;
}

namespace game {

class TruckEngine;

// The smoke of a truck's pipes: a haze at idle, thicker and faster with the engine's work, black when it is hurt.
// What the template gives its systems is the look at full rate.
class ExhaustSmoke final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    std::vector<Ref<engine::ParticleSystem>> smokeParticleSystems;
    float idleEmissionMultiplier = 0.05f, idleSpeedMultiplier = 0.15f, idleSizeMultiplier = 0.4f, idleAlpha = 0.15f;
    float idleLifetimeMultiplier = 3, maxLifetimeMultiplier = 1.5f, velocityDampen = 0.8f;

    // True: there is only one puff each time the rate rises through the threshold.
    bool revBurstOnly = false;
    float revBurstThreshold = 0.2f, revBurstDuration = 1.2f;

    void SetTruckEngine(TruckEngine*);  // nullptr: the engine of the truck that this object belongs to
    void SetDamageSmoke(float severity);
    void EmitBoost(float rate, float duration);  // emits a burst, whatever the engine does
    void SetSmokeColor(engine::Colour);
    void SetEmitting(bool);
    void EmitSmoke() const;
    void StopSmoke() const;  // smoke that is in the air already stays
    void SetEmissionRate(float throttle) const;
    void EmitBurst(int count) const;
    engine::Transform& SmokeOrigin() const;

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;

    static void Describe(engine::Type<ExhaustSmoke>&);

private:
    struct FullLook {
        float maxEmissionRate = 50, maxStartSpeed = 5, maxStartSize = 1, baseLifetime = 2;
        engine::Colour baseColor = engine::Colour::White();
    };

    void CacheBaseValues();
    void Show(float level, float alpha, float burst) const;
    float RevBurstEnvelope(float rate);
    void EndBoost() { forcedExhaustRate_ = -1; }

    Ref<TruckEngine> truckEngine_;
    std::vector<FullLook> baseSettings_;  // the look of each particle system as the template made it
    float forcedExhaustRate_ = -1, damageSmoke_ = 0;
    bool revBurstActive_ = false;
    float revBurstElapsed_ = 0;
};

// A flame out of a pipe: a bright core in a wider one.
class ExhaustFlame final : public engine::Behaviour {
public:
    engine::Ref<engine::ParticleSystem> baseFlame, outerFlame;

    void SetFlameColors(engine::Colour base, engine::Colour outer) const;
    void FireVFX() const;

    static void Describe(engine::Type<ExhaustFlame>&);
};

}  // namespace game
