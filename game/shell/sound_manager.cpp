#include "game/shell/sound_manager.h"

#include <string_view>

#include "engine/assets/assets.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

struct Kind {
    std::string_view clips;  // what their names begin with
    double interval;         // seconds from one to the next
};
constexpr Kind kKinds[] = {{"metal_large", 0.7}, {"metal_small", 0.5}, {"wood", 0}, {"plastic", 0}, {"rubber", 0}};

Ref<SoundManager> instance;

}  // namespace

void SoundManager::OnAwake() {
    instance = this;
    for (AudioClip* clip : Assets::LoadAll<AudioClip>("Sounds/Hits"))
        for (std::size_t kind = 0; kind < hits.size(); kind++) {
            if (!clip->Name().starts_with(kKinds[kind].clips)) continue;
            auto& source = SceneObject::Create(clip->Name(), &GetTransform()).Add<AudioSource>();
            source.SetClip(clip);
            source.spatialBlend = 1;
            source.rolloff = Rolloff::Linear;
            source.minDistance = 0;
            source.maxDistance = 250;
            hits[kind].sources.push_back(&source);
        }
}

void SoundManager::Prewarm() {
    if (instance) return;
    SceneObject& object = SceneObject::Create("SoundManager");
    object.KeepAcrossLoads();
    object.Add<SoundManager>();
}

void SoundManager::Play(Hit kind, Vec3 at) {
    Prewarm();
    Sounds& sounds = instance->hits[kind];
    if (sounds.sources.empty() || !Time::Reached(sounds.next)) return;
    Random& chance = instance->chance;
    const int drawn = chance.Range(0, int(sounds.sources.size()));
    AudioSource* source = sounds.sources[std::size_t(drawn)].Get();
    if (!source || source->IsPlaying() || (drawn == sounds.last && sounds.sources.size() > 1)) return;
    sounds.last = drawn;
    sounds.next = Time::Now() + kKinds[kind].interval;
    source->GetTransform().SetPosition(at);
    source->pitch = chance.Range(0.9f, 1.f);
    source->volume = chance.Range(0.9f, 1.f);
    source->Play();
}

void SoundManager::PlayRandomMetalHitLarge(Vec3 at) { Play(MetalLarge, at); }
void SoundManager::PlayRandomMetalHitSmall(Vec3 at) { Play(MetalSmall, at); }
void SoundManager::PlayRandomWoodHit(Vec3 at) { Play(Wood, at); }
void SoundManager::PlayRandomPlasticHit(Vec3 at) { Play(Plastic, at); }
void SoundManager::PlayRandomRubberHit(Vec3 at) { Play(Rubber, at); }

void SoundManager::Describe(Type<SoundManager>& t) { t.Name("SoundManager").Base<Behaviour>(); }

}  // namespace game
