#include "game/levels/objects/effects/firework_sound.h"

#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

using Sounds = FireworksParticleSoundSystem;

float Sounds::GetAdjustedVolume() {
    constexpr double soundCooldown = 0.5;
    constexpr float minVolumeFactor = 0.5f;
    static double last = -kInfinity;
    return std::abs(Time::Now() - std::exchange(last, Time::Now())) > soundCooldown ? 1 : minVolumeFactor;
}

void Sounds::PlayFireworkSound() {
    if (shouldPlayPerParticle) startPlayPerparticle = true;
    else if (ActiveAndEnabled()) PlaySoundAtPosition(m_birthSound, GetTransform().Position());
}

void Sounds::PlaySoundAtPosition(const Ref<AudioClip>& clip, Vec3 place) const {
    if (!clip || !m_audioSource) return;
    m_audioSource->volume = GetAdjustedVolume();
    m_audioSource->GetTransform().SetPosition(place);
    m_audioSource->PlayOnce(clip, m_audioSource->volume);
}

void Sounds::OnLateUpdate() {
    if (!startPlayPerparticle) return;
    ParticleSystem& system = *Get<ParticleSystem>();
    for (const Particle& particle : system.Particles()) {
        const Vec3 place = system.Settings().inWorld ? particle.place : GetTransform().PointToWorld(particle.place);
        const bool born = m_trackedParticles.insert_or_assign(particle.seed, Seen{place, Time::Frame()}).second;
        if (born) PlaySoundAtPosition(m_birthSound, place);
    }
    std::erase_if(m_trackedParticles, [this](const auto& tracked) {
        const bool died = tracked.second.frame != Time::Frame();
        if (died) PlaySoundAtPosition(m_deathSound, tracked.second.place);
        return died;
    });
    startPlayPerparticle = system.Playing();
}

void Sounds::Describe(Type<Sounds>& t) {
    t.Name("VYRGames.RuntimeEditor.FireworksParticleSoundSystem").Base<Behaviour>();
    t.Field("shouldPlayPerParticle", &Sounds::shouldPlayPerParticle);
    t.Field("m_audioSource", &Sounds::m_audioSource);
    t.Field("m_birthSound", &Sounds::m_birthSound);
    t.Field("m_deathSound", &Sounds::m_deathSound);
}

}  // namespace VYRGames::RuntimeEditor
