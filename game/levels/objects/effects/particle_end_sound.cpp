#include "game/levels/objects/effects/particle_end_sound.h"

#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

void Vary(const SceneObject& sound, const std::vector<Ref<AudioClip>>& clips, Vec2 volume, Vec2 pitch) {
    Random& random = Random::Shared();
    AudioSource& source = *sound.Get<AudioSource>();
    if (!clips.empty()) source.SetClip(clips[std::size_t(random.Range(0, int(clips.size())))]);
    source.volume = random.Range(volume.x, volume.y);
    source.pitch = random.Range(pitch.x, pitch.y);
}

}  // namespace

void HS_ParticleEndSound::OnAwake() {
    sharedInstance = this;
    for (const Pool& pool : pools)
        for (int i = 0; i < pool.size; i++) {
            SceneObject& sound = Instantiate(*pool.prefab, &GetTransform());
            sound.SetActive(false);
            if (pool.tag == "AudioExplosion")
                Vary(sound, audioExplosion, {explosionMinVolume, explosionMaxVolume},
                     {explosionPitchMin, explosionPitchMax});
            if (pool.tag == "AudioShot")
                Vary(sound, audioShot, {shootMinVolume, shootMaxVolume}, {shootPitchMin, shootPitchMax});
            poolDictionary_[pool.tag].emplace_back(&sound);
        }
}

SceneObject* HS_ParticleEndSound::SpawnFromPool(const std::string& tag, Vec3 position) {
    const auto pool = poolDictionary_.find(tag);
    if (pool == poolDictionary_.end()) return nullptr;
    const Ref<SceneObject> sound = pool->second.emplace_back(pool->second.front());
    pool->second.pop_front();
    sound->GetTransform().SetPosition(position);
    sound->SetActive(true);
    return sound.Get();
}

void HS_ParticleEndSound::OnLateUpdate() {
    ParticleSystem& system = *Get<ParticleSystem>();
    const float frame = Time::Delta();
    if (frame == 0) return;
    for (const Particle& particle : system.Particles()) {
        const Vec3 place = system.Settings().inWorld ? particle.place : GetTransform().PointToWorld(particle.place);
        if (!audioExplosion.empty() && particle.left < frame) StartRoutine(Sound("AudioExplosion", place));
        if (!audioShot.empty() && particle.left >= particle.life - frame) StartRoutine(Sound("AudioShot", place));
    }
}

Task<> HS_ParticleEndSound::Sound(std::string tag, Vec3 position) {
    const Ref<SceneObject> sound = (sharedInstance ? *sharedInstance : *this).SpawnFromPool(tag, position);
    co_await GameSeconds(poolReturnTimer);
    if (sound) sound->SetActive(false);
}

void HS_ParticleEndSound::Pool::Describe(Type<Pool>& t) {
    t.Name("HS_ParticleEndSound.Pool");
    t.Field("tag", &Pool::tag);
    t.Field("prefab", &Pool::prefab);
    t.Field("size", &Pool::size);
}

void HS_ParticleEndSound::Describe(Type<HS_ParticleEndSound>& t) {
    t.Name("HS_ParticleEndSound").Base<Behaviour>();
    t.Field("pools", &HS_ParticleEndSound::pools);
    t.Field("poolReturnTimer", &HS_ParticleEndSound::poolReturnTimer);
    t.Field("audioExplosion", &HS_ParticleEndSound::audioExplosion);
    t.Field("audioShot", &HS_ParticleEndSound::audioShot);
    t.Field("explosionMinVolume", &HS_ParticleEndSound::explosionMinVolume);
    t.Field("explosionMaxVolume", &HS_ParticleEndSound::explosionMaxVolume);
    t.Field("explosionPitchMin", &HS_ParticleEndSound::explosionPitchMin);
    t.Field("explosionPitchMax", &HS_ParticleEndSound::explosionPitchMax);
    t.Field("shootMinVolume", &HS_ParticleEndSound::shootMinVolume);
    t.Field("shootMaxVolume", &HS_ParticleEndSound::shootMaxVolume);
    t.Field("shootPitchMin", &HS_ParticleEndSound::shootPitchMin);
    t.Field("shootPitchMax", &HS_ParticleEndSound::shootPitchMax);
}

}  // namespace game
