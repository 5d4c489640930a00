#include "game/driving/effects/exhaust.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/render/particles.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/audio/truck_engine.h"

using namespace engine;

namespace game {

template <class F> static void Each(const std::vector<Ref<ParticleSystem>>& systems, F act) {
    for (const Ref<ParticleSystem>& system : systems)
        if (system) act(*system);
}

// ---- Smoke

void ExhaustSmoke::OnAwake() {
    Each(smokeParticleSystems, [](ParticleSystem& system) { system.Stop(Living::Go); });
}

void ExhaustSmoke::OnStart() {
    CacheBaseValues();
    Show(0, 0, 1);
    EmitSmoke();
}

void ExhaustSmoke::CacheBaseValues() {
    const auto read = [](const Amount& given, float& value) {
        if (const float most = std::max(given.low, given.high); most > 0) value = most;
    };
    baseSettings_.clear();
    for (const Ref<ParticleSystem>& system : smokeParticleSystems) {
        FullLook& full = baseSettings_.emplace_back();
        if (!system) continue;
        ParticleSettings& s = system->Settings();
        read(s.rate, full.maxEmissionRate);
        read(s.startSpeed, full.maxStartSpeed);
        read(s.size, full.maxStartSize);
        read(s.life, full.baseLifetime);
        full.baseColor = s.colour.high;
        s.inWorld = true;
        s.colourOverLife.alphas = {{1, 0}, {0, 1}};
        s.dampening = velocityDampen;
    }
}

void ExhaustSmoke::OnUpdate() {
    float rate = forcedExhaustRate_, alpha = 1, burst = 1;
    if (rate < 0) {
        if (!truckEngine_) truckEngine_ = Get<TruckEngine>(Where::Above);
        if (!truckEngine_) return;
        rate = truckEngine_->exhaustRate;
        alpha = Clamp01(truckEngine_->exhaustAlpha);
        if (revBurstOnly) burst = std::max(RevBurstEnvelope(rate), damageSmoke_);
    }
    Show(Clamp01(std::max(rate, damageSmoke_)), alpha, burst);
}

void ExhaustSmoke::Show(float level, float fullAlpha, float burst) const {
    const float clean = burst * Lerp(idleAlpha, fullAlpha, level);
    const float alpha = std::max(Lerp(clean, 1, damageSmoke_), damageSmoke_);
    for (size_t i = 0; i < baseSettings_.size(); i++) {
        if (!smokeParticleSystems[i]) continue;
        const FullLook& full = baseSettings_[i];
        ParticleSettings& s = smokeParticleSystems[i]->Settings();
        s.rate = burst * full.maxEmissionRate * Lerp(idleEmissionMultiplier, 1, level);
        s.startSpeed = full.maxStartSpeed * Lerp(idleSpeedMultiplier, 1, level);
        s.size = full.maxStartSize * Lerp(idleSizeMultiplier, 1, level);
        s.life = full.baseLifetime * Lerp(idleLifetimeMultiplier, maxLifetimeMultiplier, level);
        s.colour = (full.baseColor * (1 - damageSmoke_)).WithAlpha(alpha);
    }
}

// A burst can't begin again until the rate has fallen below half the threshold.
float ExhaustSmoke::RevBurstEnvelope(float rate) {
    if (rate >= revBurstThreshold)
        revBurstElapsed_ = std::exchange(revBurstActive_, true) ? revBurstElapsed_ + Time::Delta() : 0;
    else if (rate < revBurstThreshold / 2) revBurstActive_ = false;
    const float left = revBurstActive_ && revBurstDuration > 0 ? 1 - Clamp01(revBurstElapsed_ / revBurstDuration) : 0;
    return left * left;
}

void ExhaustSmoke::SetTruckEngine(TruckEngine* feeding) { truckEngine_ = feeding; }
void ExhaustSmoke::SetDamageSmoke(float severity) { damageSmoke_ = Clamp01(severity); }

void ExhaustSmoke::EmitBoost(float rate, float duration) {
    CancelCalls(&ExhaustSmoke::EndBoost);
    forcedExhaustRate_ = rate;
    Call(&ExhaustSmoke::EndBoost, duration);
}

void ExhaustSmoke::SetSmokeColor(Colour colour) {
    for (FullLook& full : baseSettings_) full.baseColor = colour;
    Each(smokeParticleSystems, [&](ParticleSystem& system) { system.Settings().colour = colour; });
}

void ExhaustSmoke::SetEmitting(bool on) {
    SetEnabled(on);
    if (on) EmitSmoke();
    else StopSmoke();
}

void ExhaustSmoke::EmitSmoke() const {
    Each(smokeParticleSystems, [](ParticleSystem& system) { system.Play(); });
}
void ExhaustSmoke::StopSmoke() const {
    Each(smokeParticleSystems, [](ParticleSystem& system) { system.Stop(Living::Stay); });
}
void ExhaustSmoke::SetEmissionRate(float throttle) const {
    Each(smokeParticleSystems, [&](ParticleSystem& system) { system.Settings().rate = Clamp01(throttle); });
}
void ExhaustSmoke::EmitBurst(int count) const {
    Each(smokeParticleSystems, [&](ParticleSystem& system) { system.Emit(count); });
}

Transform& ExhaustSmoke::SmokeOrigin() const {
    return !smokeParticleSystems.empty() && smokeParticleSystems[0] ? smokeParticleSystems[0]->GetTransform()
                                                                    : GetTransform();
}

void ExhaustSmoke::Describe(Type<ExhaustSmoke>& t) {
    using T = ExhaustSmoke;
    t.Name("ExhaustSmoke").Base<Behaviour>();
    t.Field("_smokeParticleSystems", &T::smokeParticleSystems);
    t.Field("_idleEmissionMultiplier", &T::idleEmissionMultiplier);
    t.Field("_idleSpeedMultiplier", &T::idleSpeedMultiplier);
    t.Field("_idleSizeMultiplier", &T::idleSizeMultiplier);
    t.Field("_idleAlpha", &T::idleAlpha);
    t.Field("_idleLifetimeMultiplier", &T::idleLifetimeMultiplier);
    t.Field("_maxLifetimeMultiplier", &T::maxLifetimeMultiplier);
    t.Field("_velocityDampen", &T::velocityDampen);
    t.Field("_revBurstOnly", &T::revBurstOnly);
    t.Field("_revBurstThreshold", &T::revBurstThreshold);
    t.Field("_revBurstDuration", &T::revBurstDuration);
    t.Method("SetEmitting", &T::SetEmitting).Takes({"on"});
    t.Method("SetDamageSmoke", &T::SetDamageSmoke).Takes({"severity"});
    t.Method("EmitBoost", &T::EmitBoost).Takes({"rate", "duration"});
    t.Method("EmitBurst", &T::EmitBurst).Takes({"count"});
    t.Method("SetSmokeColor", &T::SetSmokeColor).Takes({"colour"});
}

// ---- Flame

void ExhaustFlame::SetFlameColors(Colour base, Colour outer) const {
    if (baseFlame) baseFlame->Settings().colour = base;
    if (outerFlame) outerFlame->Settings().colour = outer;
}

void ExhaustFlame::FireVFX() const {
    if (baseFlame) baseFlame->Play();
    if (outerFlame) outerFlame->Play();
}

void ExhaustFlame::Describe(Type<ExhaustFlame>& t) {
    t.Name("ExhaustFlame").Base<Behaviour>();
    t.Field("baseFlame", &ExhaustFlame::baseFlame);
    t.Field("outerFlame", &ExhaustFlame::outerFlame);
    t.Method("FireVFX", &ExhaustFlame::FireVFX);
    t.Method("SetFlameColors", &ExhaustFlame::SetFlameColors).Takes({"base", "outer"});
}

}  // namespace game
