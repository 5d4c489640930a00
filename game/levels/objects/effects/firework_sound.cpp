#include "game/levels/objects/effects/firework_sound.h"

#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

using Sounds = FireworksParticleSoundSystem;

float Sounds::GetAdjustedVolume() {
    constexpr double soundCooldown = 0.5;
    constexpr float minVolumeFactor = 0.5f;
    static double last = -kInfinity;
    return std::abs(Time::Now() - std::exchange(last, Time::Now())) > soundCooldown ? 1 : minVolumeFactor;
}

void Sounds::PlayFireworkSound() {
    if (shouldPlayPerParticle) startPlayPerparticle_ = true;
    else if (ActiveAndEnabled()) PlaySoundAtPosition(birthSound, GetTransform().Position());
}

void Sounds::PlaySoundAtPosition(const Ref<AudioClip>& clip, Vec3 place) const {
    if (!clip || !audioSource) return;
    audioSource->volume = GetAdjustedVolume();
    audioSource->GetTransform().SetPosition(place);
    audioSource->PlayOnce(clip, audioSource->volume);
}

void Sounds::OnLateUpdate() {
    if (!startPlayPerparticle_) return;
    ParticleSystem& system = *Get<ParticleSystem>();
    for (const Particle& particle : system.Particles()) {
        const Vec3 place = system.Settings().inWorld ? particle.place : GetTransform().PointToWorld(particle.place);
        const bool born = trackedParticles_.insert_or_assign(particle.seed, Seen{place, Time::Frame()}).second;
        if (born) PlaySoundAtPosition(birthSound, place);
    }
    std::erase_if(trackedParticles_, [this](const auto& tracked) {
        const bool died = tracked.second.frame != Time::Frame();
        if (died) PlaySoundAtPosition(deathSound, tracked.second.place);
        return died;
    });
    startPlayPerparticle_ = system.Playing();
}

void Sounds::Describe(Type<Sounds>& t) {
    t.Name("VYRGames.RuntimeEditor.FireworksParticleSoundSystem").Base<Behaviour>();
    t.Field("shouldPlayPerParticle", &Sounds::shouldPlayPerParticle);
    t.Field("m_audioSource", &Sounds::audioSource);
    t.Field("m_birthSound", &Sounds::birthSound);
    t.Field("m_deathSound", &Sounds::deathSound);
}

}  // namespace game
