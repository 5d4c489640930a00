#include "game/shell/sound_manager.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/audio/audio.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/physics/contact.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/settings.h"
#include "game/framework/core/shared_loudness.h"
#include "game/framework/ui/menu_sounds.h"
#include "game/shell/jukebox.h"

using namespace engine;

namespace game {
namespace {

using Setting = Database::SystemPropertyEnum;

constexpr double kLargeHitPause = 0.7, kSmallHitPause = 0.5;  // seconds
constexpr double kDelayRate = 44'100;
constexpr int kDraws = 11;

Ref<SoundManager> instance;
Subscription steps, taps;  // what the framework's menus let players hear

float Stored(Setting setting, float otherwise) {
    const auto property = Database::GetSystemProperty(setting);
    return property ? property->valFloat : otherwise;
}

AudioSource* AddSource(SoundClip& sound, Transform& parent) {
    if (sound.audioSource || !sound.audioClip) return nullptr;
    sound.audioSource = &SceneObject::Create(sound.audioClip->Name(), &parent).Add<AudioSource>();
    sound.audioSource->SetClip(sound.audioClip);
    return sound.audioSource.Get();
}

bool Rests(const SoundClip& sound) { return sound.audioSource && !sound.audioSource->IsPlaying(); }

void PlayAt(const SoundClip& sound, Vec3 at, float volume) {
    sound.audioSource->GetTransform().SetPosition(at);
    sound.audioSource->volume = volume;  // the player's own volume is that of the listener
    sound.audioSource->Play();
}

}  // namespace

void SoundManager::Prewarm() {
    if (instance) return;
    if (const auto* original = Assets::Load<SceneObject>("SoundManager")) Instantiate(*original).KeepAcrossLoads();
}

void SoundManager::OnAwake() {
    instance = this;
    LoadVolumes();
    MakeSources();
    steps = MenuSounds::OnStep.Add([] { Play("STEP"); });
    taps = MenuSounds::OnTap.Add([] { Play("TAP"); });
}

void SoundManager::MakeSources() {
    for (SoundClip& sound : clips) AddSource(sound, GetTransform());
    for (auto* hits : {&metalHitLarge, &metalHitSmall, &woodHit, &rubberHit, &plasticHit})
        for (SoundClip& sound : *hits) {
            AudioSource* const source = AddSource(sound, GetTransform());
            if (!source) continue;
            source->spatialBlend = 1;
            source->rolloff = Rolloff::Linear;
            source->minDistance = 0;
            source->maxDistance = 250;
        }
    if (AudioSource* source = AddSource(cashTick, GetTransform())) source->loop = true;
}

// ---- Volumes

void SoundManager::LoadVolumes() {
    musicVolume_ = Stored(Setting::MusicVolume, 0.5f);
    soundVolume_ = Stored(Setting::SoundVolume, 1);
    Audio::SetVolume(soundVolume_);
    Jukebox::SetVolume();
}

void SoundManager::SetSoundVolume(float volume) {
    soundVolume_ = volume;
    Audio::SetVolume(volume);
    Save();
}

void SoundManager::SetMusicVolume(float volume) {
    musicVolume_ = volume;
    Jukebox::SetVolume();
    Save();
}

void SoundManager::Save() {
    Database::SetSystemProperty(Setting::MusicVolume, musicVolume_);
    Database::SetSystemProperty(Setting::SoundVolume, soundVolume_);
}

// ---- Menus

void SoundManager::Play(std::string_view reference, int delay) {
    if (!instance) return;
    for (const SoundClip& sound : instance->clips) {
        if (sound.reference != reference || !sound.audioSource) continue;
        sound.audioSource->volume = sound.volume;
        sound.audioSource->Play(delay / kDelayRate);
    }
}

void SoundManager::StartCashTick() {
    if (instance && Rests(instance->cashTick)) PlayAt(instance->cashTick, {}, instance->cashTick.volume);
}

void SoundManager::StopCashTick() {
    if (instance && instance->cashTick.audioSource) instance->cashTick.audioSource->Stop();
}

// ---- Hits

int SoundManager::GetRandom(const std::vector<SoundClip>& sounds, int last) {
    if (sounds.size() == 1) return sounds[0].audioSource ? 0 : -1;
    for (int draw = 0; draw < kDraws && !sounds.empty(); draw++) {
        const int drawn = chance_.Range(0, int(sounds.size()));
        if (drawn != last && Rests(sounds[std::size_t(drawn)])) return drawn;
    }
    return -1;
}

void SoundManager::PlayAny(const std::vector<SoundClip>& sounds, Vec3 at) {
    if (sounds.empty()) return;
    const SoundClip& sound = sounds[std::size_t(chance_.Range(0, int(sounds.size())))];
    if (Rests(sound)) PlayAt(sound, at, SharedLoudness::share * sound.volume);
}

void SoundManager::PlayRandomMetalHitLarge(Vec3 at, float speed) {
    // kTouch: m/s below which a hit isn't heard. kSoftest: the least share of the volume.
    constexpr float kTouch = 0.5f, kSoftest = 0.08f;
    if (!instance || speed < kTouch) return;
    SoundManager& manager = *instance;
    const float strength = std::clamp(speed / kCrash, kSoftest, 1.f);
    const bool isSoon = Time::Now() - manager.lastPlayHitLargeTime_ <= kLargeHitPause;
    if (isSoon && strength < 2 * manager.lastHitLargeStrength_) return;  // a touch must not hide the crash after it
    const int drawn = manager.GetRandom(manager.metalHitLarge, manager.lastPlayHitLarge_);
    if (drawn < 0) return;
    manager.lastPlayHitLarge_ = drawn;
    manager.lastPlayHitLargeTime_ = Time::Now();
    manager.lastHitLargeStrength_ = strength;
    const SoundClip& sound = manager.metalHitLarge[std::size_t(drawn)];
    sound.audioSource->pitch = manager.chance_.Range(0.9f, 1.f);
    const float volume = strength * (sound.volume * 0.9f + manager.chance_.Range(0.f, 0.1f));
    PlayAt(sound, at, SharedLoudness::share * volume);
}

void SoundManager::PlayRandomMetalHitSmall(Vec3 at) {
    if (!instance || Time::Now() - instance->lastPlayHitSmallTime_ <= kSmallHitPause) return;
    instance->lastPlayHitSmallTime_ = Time::Now();
    instance->PlayAny(instance->metalHitSmall, at);
}

void SoundManager::PlayRandomWoodHit(Vec3 at) {
    if (instance) instance->PlayAny(instance->woodHit, at);
}
void SoundManager::PlayRandomPlasticHit(Vec3 at) {
    if (instance) instance->PlayAny(instance->plasticHit, at);
}
void SoundManager::PlayRandomRubberHit(Vec3 at) {
    if (instance) instance->PlayAny(instance->rubberHit, at);
}

// ---- Props

void SoundSource::OnAwake() {
    SetEnabled(false);
    Call(&SoundSource::Settle, enableDelay);
}

void SoundSource::OnCollisionEnter(const Collision& collision) {
    if (engine::Layers::Mask({"Ground", "LevelBounds", "Wall"}) >> collision.OtherObject().Layer() & 1) return;
    const Vec3 here = GetTransform().Position();
    if (type == SoundType::MetalLarge && !collision.points.empty())
        SoundManager::PlayRandomMetalHitLarge(here, std::abs(Dot(collision.relativeVelocity, collision.points[0].normal)));
    if (type != SoundType::Wood) return;
    if (Enabled() && !std::exchange(firstCollision_, true)) SoundManager::PlayRandomWoodHit(here);
    else SoundManager::PlayRandomMetalHitSmall(here);
}

void SoundClip::Describe(Type<SoundClip>& t) {
    t.Name("SoundClip");
    t.Field("audioClip", &SoundClip::audioClip);
    t.Field("reference", &SoundClip::reference);
    t.Field("volume", &SoundClip::volume);
}

void SoundManager::Describe(Type<SoundManager>& t) {
    t.Name("SoundManager").Base<Behaviour>();
    t.Field("clips", &SoundManager::clips);
    t.Field("metalHitSmall", &SoundManager::metalHitSmall);
    t.Field("metalHitLarge", &SoundManager::metalHitLarge);
    t.Field("woodHit", &SoundManager::woodHit);
    t.Field("plasticHit", &SoundManager::plasticHit);
    t.Field("rubberHit", &SoundManager::rubberHit);
    t.Field("cashTick", &SoundManager::cashTick);
}

void Describe(Type<SoundType>& t) {
    t.Name("SoundType");
    t.Value("MetalLarge", SoundType::MetalLarge).Value("MetalSmall", SoundType::MetalSmall);
    t.Value("Wood", SoundType::Wood).Value("Plastic", SoundType::Plastic).Value("Rubber", SoundType::Rubber);
}

void SoundSource::Describe(Type<SoundSource>& t) {
    t.Name("SoundSource").Base<Behaviour>();
    t.Field("type", &SoundSource::type);
    t.Field("enableDelay", &SoundSource::enableDelay);
}

}  // namespace game
