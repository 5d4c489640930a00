#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/random.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

struct SoundClip {
    engine::Ref<engine::AudioClip> audioClip;
    std::string reference;  // the name by which Play finds it
    float volume = 1;
    engine::Ref<engine::AudioSource> audioSource;  // made when the manager wakes up; belongs to this sound alone

    static void Describe(engine::Type<SoundClip>&);
};

// Plays the short sounds of the game, and keeps the player's two volumes. The sounds stand in the template "SoundManager".
// While there is no manager, as in most tests, nothing is heard.
class SoundManager final : public engine::Behaviour {
public:
    std::vector<SoundClip> clips;
    std::vector<SoundClip> metalHitSmall, metalHitLarge, woodHit, plasticHit, rubberHit;
    SoundClip cashTick;

    static void Prewarm();  // makes the manager, unless there is one. It stays for the whole run

    // 0 to 1. A change is heard and stored at once.
    static float SoundVolume() { return soundVolume_; }
    static float MusicVolume() { return musicVolume_; }
    static void SetSoundVolume(float);
    static void SetMusicVolume(float);

    // "TAP", "UPGRADE", "coins", "slide". The delay counts samples, 44,100 a second.
    static void Play(std::string_view reference, int delay = 0);

    static void StartCashTick();  // plays the sound of cash that is being counted
    static void StopCashTick();

    // Things that hit each other: one of several sounds, drawn anew each time. Metal is not heard too often.
    static void PlayRandomMetalHitLarge(engine::Vec3 at, float speed = kCrash);  // speed: how fast the two met, in m/s
    static void PlayRandomMetalHitSmall(engine::Vec3 at);
    static void PlayRandomWoodHit(engine::Vec3 at);
    static void PlayRandomPlasticHit(engine::Vec3 at);
    static void PlayRandomRubberHit(engine::Vec3 at);

    static constexpr float kCrash = 10;  // m/s from which on a hit is as loud as they come

    void OnAwake() override;

    static void Describe(engine::Type<SoundManager>&);

private:
    static void Save();
    void LoadVolumes();
    void MakeSources();
    // A clip that isn't playing, and not the last one; -1: there is none
    int GetRandom(const std::vector<SoundClip>&, int last);
    void PlayAny(const std::vector<SoundClip>&, engine::Vec3 at);

    static inline float soundVolume_ = 1, musicVolume_ = 1;

    int lastPlayHitLarge_ = -1;
    float lastHitLargeStrength_ = 0;
    double lastPlayHitLargeTime_ = -1, lastPlayHitSmallTime_ = -1;
    engine::Random chance_{1};  // a source of its own, so that sounds don't change the chances of anything else
};

enum class SoundType { MetalLarge, MetalSmall, Wood, Plastic, Rubber };
void Describe(engine::Type<SoundType>&);

// Makes a prop of wood or heavy metal heard when something runs into it; other types stay silent. Wood cracks once, and
// clatters from then on.
class SoundSource final : public engine::Behaviour {
public:
    SoundType type = SoundType::MetalLarge;
    float enableDelay = 0;  // seconds in which it settles, and does not crack

    void OnAwake() override;
    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<SoundSource>&);

private:
    void Settle() { SetEnabled(true); }

    bool firstCollision_ = false;
};

}  // namespace game
