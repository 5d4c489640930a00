#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/render/particles.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
}

namespace game {

// A shot for each particle that is born on its object, a bang for each that dies. The sounds are objects that play when they
// are switched on, from the pools "AudioShot" and "AudioExplosion" of the newest of these components.
class HS_ParticleEndSound final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::ParticleSystem>;

    struct Pool {
        std::string tag;
        engine::Ref<engine::SceneObject> prefab;
        int size = 0;

        static void Describe(engine::Type<Pool>&);
    };

    static inline engine::Ref<HS_ParticleEndSound> sharedInstance;

    std::vector<Pool> pools;
    float poolReturnTimer = 1.5f;  // seconds after which a used object returns to the pool
    std::vector<engine::Ref<engine::AudioClip>> audioExplosion, audioShot;
    float explosionMinVolume = 0.3f, explosionMaxVolume = 0.7f, explosionPitchMin = 0.75f, explosionPitchMax = 1.25f;
    float shootMinVolume = 0.05f, shootMaxVolume = 0.1f, shootPitchMin = 0.75f, shootPitchMax = 1.25f;

    // The pool's next object in turn, even if it is still playing. nullptr: there is no such pool.
    engine::SceneObject* SpawnFromPool(const std::string& tag, engine::Vec3 position);

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<HS_ParticleEndSound>&);

private:
    engine::Task<> Sound(std::string tag, engine::Vec3 position);

    std::map<std::string, std::deque<engine::Ref<engine::SceneObject>>> poolDictionary_;
};

}  // namespace game
