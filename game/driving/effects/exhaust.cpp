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
    Each(_smokeParticleSystems, [](ParticleSystem& system) { system.Stop(Living::Go); });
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
    _baseSettings.clear();
    for (const Ref<ParticleSystem>& system : _smokeParticleSystems) {
        FullLook& full = _baseSettings.emplace_back();
        if (!system) continue;
        ParticleSettings& s = system->Settings();
        read(s.rate, full.maxEmissionRate);
        read(s.startSpeed, full.maxStartSpeed);
        read(s.size, full.maxStartSize);
        read(s.life, full.baseLifetime);
        full.baseColor = s.colour.high;
        s.inWorld = true;
        s.colourOverLife.alphas = {{1, 0}, {0, 1}};
        s.dampening = _velocityDampen;
    }
}

void ExhaustSmoke::OnUpdate() {
    float rate = _forcedExhaustRate, alpha = 1, burst = 1;
    if (rate < 0) {
        if (!_truckEngine) _truckEngine = Get<TruckEngine>(Where::Above);
        if (!_truckEngine) return;
        rate = _truckEngine->exhaustRate;
        alpha = Clamp01(_truckEngine->exhaustAlpha);
        if (_revBurstOnly) burst = std::max(RevBurstEnvelope(rate), _damageSmoke);
    }
    Show(Clamp01(std::max(rate, _damageSmoke)), alpha, burst);
}

void ExhaustSmoke::Show(float level, float fullAlpha, float burst) const {
    const float clean = burst * Lerp(_idleAlpha, fullAlpha, level);
    const float alpha = std::max(Lerp(clean, 1, _damageSmoke), _damageSmoke);
    for (size_t i = 0; i < _baseSettings.size(); i++) {
        if (!_smokeParticleSystems[i]) continue;
        const FullLook& full = _baseSettings[i];
        ParticleSettings& s = _smokeParticleSystems[i]->Settings();
        s.rate = burst * full.maxEmissionRate * Lerp(_idleEmissionMultiplier, 1, level);
        s.startSpeed = full.maxStartSpeed * Lerp(_idleSpeedMultiplier, 1, level);
        s.size = full.maxStartSize * Lerp(_idleSizeMultiplier, 1, level);
        s.life = full.baseLifetime * Lerp(_idleLifetimeMultiplier, _maxLifetimeMultiplier, level);
        s.colour = (full.baseColor * (1 - _damageSmoke)).WithAlpha(alpha);
    }
}

// It cannot fire again until the rate has fallen below half the threshold.
float ExhaustSmoke::RevBurstEnvelope(float rate) {
    if (rate >= _revBurstThreshold)
        _revBurstElapsed = std::exchange(_revBurstActive, true) ? _revBurstElapsed + Time::Delta() : 0;
    else if (rate < _revBurstThreshold / 2) _revBurstActive = false;
    const float left = _revBurstActive && _revBurstDuration > 0 ? 1 - Clamp01(_revBurstElapsed / _revBurstDuration) : 0;
    return left * left;
}

void ExhaustSmoke::SetTruckEngine(TruckEngine* feeding) { _truckEngine = feeding; }
void ExhaustSmoke::SetDamageSmoke(float severity) { _damageSmoke = Clamp01(severity); }

void ExhaustSmoke::EmitBoost(float rate, float duration) {
    CancelCalls(&ExhaustSmoke::EndBoost);
    _forcedExhaustRate = rate;
    Call(&ExhaustSmoke::EndBoost, duration);
}

void ExhaustSmoke::SetSmokeColor(Colour colour) {
    for (FullLook& full : _baseSettings) full.baseColor = colour;
    Each(_smokeParticleSystems, [&](ParticleSystem& system) { system.Settings().colour = colour; });
}

void ExhaustSmoke::SetEmitting(bool on) {
    SetEnabled(on);
    if (on) EmitSmoke();
    else StopSmoke();
}

void ExhaustSmoke::EmitSmoke() const {
    Each(_smokeParticleSystems, [](ParticleSystem& system) { system.Play(); });
}
void ExhaustSmoke::StopSmoke() const {
    Each(_smokeParticleSystems, [](ParticleSystem& system) { system.Stop(Living::Stay); });
}
void ExhaustSmoke::SetEmissionRate(float throttle) const {
    Each(_smokeParticleSystems, [&](ParticleSystem& system) { system.Settings().rate = Clamp01(throttle); });
}
void ExhaustSmoke::EmitBurst(int count) const {
    Each(_smokeParticleSystems, [&](ParticleSystem& system) { system.Emit(count); });
}

Transform& ExhaustSmoke::SmokeOrigin() const {
    return !_smokeParticleSystems.empty() && _smokeParticleSystems[0] ? _smokeParticleSystems[0]->GetTransform()
                                                                      : GetTransform();
}

void ExhaustSmoke::Describe(Type<ExhaustSmoke>& t) {
    using T = ExhaustSmoke;
    t.Name("ExhaustSmoke").Base<Behaviour>();
    t.Field("_smokeParticleSystems", &T::_smokeParticleSystems);
    t.Field("_idleEmissionMultiplier", &T::_idleEmissionMultiplier);
    t.Field("_idleSpeedMultiplier", &T::_idleSpeedMultiplier);
    t.Field("_idleSizeMultiplier", &T::_idleSizeMultiplier);
    t.Field("_idleAlpha", &T::_idleAlpha);
    t.Field("_idleLifetimeMultiplier", &T::_idleLifetimeMultiplier);
    t.Field("_maxLifetimeMultiplier", &T::_maxLifetimeMultiplier);
    t.Field("_velocityDampen", &T::_velocityDampen);
    t.Field("_revBurstOnly", &T::_revBurstOnly);
    t.Field("_revBurstThreshold", &T::_revBurstThreshold);
    t.Field("_revBurstDuration", &T::_revBurstDuration);
    t.Method("SetEmitting", &T::SetEmitting).Takes({"on"});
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
}

}  // namespace game
