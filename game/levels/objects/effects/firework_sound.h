#pragma once

#include <unordered_map>

#include "engine/render/particles.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

// The sound of the particle system on its object: one for each firing, or one for each particle that is born or dies.
class FireworksParticleSoundSystem final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::ParticleSystem>;

    bool shouldPlayPerParticle = false;
    engine::Ref<engine::AudioSource> audioSource;  // on an object of its own, which moves to where the sound is
    engine::Ref<engine::AudioClip> birthSound, deathSound;

    void PlayFireworkSound();
    // the volume of the next sound: halved if any firework made a sound less than 0.5 s ago
    static float GetAdjustedVolume();

    void OnLateUpdate() override;
    static void Describe(engine::Type<FireworksParticleSoundSystem>&);

private:
    struct Seen {
        engine::Vec3 place;  // in the world
        int64_t frame = 0;
    };

    void PlaySoundAtPosition(const engine::Ref<engine::AudioClip>&, engine::Vec3) const;

    std::unordered_map<uint32_t, Seen> trackedParticles_;  // by the particle's seed
    bool startPlayPerparticle_ = false;
};

}  // namespace game
