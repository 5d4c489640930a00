#pragma once

#include <vector>

#include "engine/audio/source.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
class PhysicsMaterial;
}  // namespace engine

// Sounds of things that hit or slide on something. They stand on the object that has the collider, and are set up in
// templates.
namespace game {

enum class BSMaterialType { All, Soft, Hard, NonSoft, NonHard, Other };
void Describe(engine::Type<BSMaterialType>&);

// At most one in a scene: how loud all of them are, and which materials count as soft and hard.
class SoundMaster final : public engine::Behaviour {
public:
    float volume = 1;
    std::vector<engine::Ref<engine::PhysicsMaterial>> softMaterials, hardMaterials;

    static void Describe(engine::Type<SoundMaster>&);
};

// The base of all kinds of bump and scrape sounds.
class BSBase : public engine::Behaviour {
public:
    BSMaterialType materialType = BSMaterialType::All;  // the material that the other object must have
    engine::Ref<SoundMaster> master;

    bool audioSourceSettings = false;  // the settings below only count if this is true
    engine::Ref<engine::AudioGroup> output;
    int priority = 128;
    float stereoPan = 0, spatialBlend = 0, reverbZoneMix = 1;
    engine::Rolloff rolloffMode = engine::Rolloff::Logarithmic;
    float minDistance = 1, maxDistance = 500;

    void OnAwake() override;

    static void Describe(engine::Type<BSBase>&);

protected:
    // How loud something of a size is: nothing up to the least, then from the least to the greatest volume.
    struct Loudness {
        float minSize = 0, minVolume = 1, maxSize = 0, maxVolume = 1;
        bool aboveMaxSize = true;

        float At(float size) const;
    };

    bool CheckMat(const engine::PhysicsMaterial*) const;
    bool Meets(const engine::Collision&) const;
    float Mastered(float volume) const;  // the volume with the shared settings; 0 if nobody would hear it
    void SetAudioSettings(engine::AudioSource&) const;
    float SizeOf(const engine::Collision&) const;  // the strength of an impact: its change of speed in m/s

    void PlayBump(engine::Ref<engine::AudioSource>&, const engine::Ref<engine::AudioClip>&, float volume, float pitchSpread);
    void KeepPlaying(engine::Ref<engine::AudioSource>&, const engine::Ref<engine::AudioClip>&, float volume);
    static void StopPlaying(const engine::Ref<engine::AudioSource>&);
    static bool Slides(const engine::Collision&, float minSideSpeed);

private:
    engine::AudioSource& Source(engine::Ref<engine::AudioSource>&, bool loops);
};

class BumpSound final : public BSBase {
public:
    engine::Ref<engine::AudioClip> clip;
    float bumpMinSize = 0, bumpMinVolume = 1, bumpMaxSize = 0, bumpMaxVolume = 1, pitchSpread = 0;
    bool makeSoundAboveMaxSize = true;

    float lastBumpSize = 0;

    void OnCollisionEnter(const engine::Collision&) override;
    static void Describe(engine::Type<BumpSound>&);

private:
    engine::Ref<engine::AudioSource> source_;
};

// Like BumpSound, but with several recordings.
class BumpSoundMulti final : public BSBase {
public:
    struct ClipData {
        engine::Ref<engine::AudioClip> clip;
        float volume = 1;
        static void Describe(engine::Type<ClipData>&);
    };
    std::vector<ClipData> clips;
    float bumpMinSize = 0, bumpMinVolume = 1, bumpMaxSize = 0, bumpMaxVolume = 1, pitchSpread = 0;
    bool makeSoundAboveMaxSize = true;

    float lastBumpSize = 0;

    void OnCollisionEnter(const engine::Collision&) override;
    static void Describe(engine::Type<BumpSoundMulti>&);

private:
    engine::Ref<engine::AudioSource> source_;
};

class ScrapeSound final : public BSBase {
public:
    engine::Ref<engine::AudioClip> clip;
    float clipVolume = 1, minSideSpeed = 0.1f;  // m/s

    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;
    static void Describe(engine::Type<ScrapeSound>&);

private:
    engine::Ref<engine::AudioSource> source_;
};

// The sound of something that scrapes: louder the harder it presses.
class ScrapeSoundPlus final : public BSBase {
public:
    engine::Ref<engine::AudioClip> clip;
    float scrapeMinSize = 0, scrapeMinVolume = 1, scrapeMaxSize = 0, scrapeMaxVolume = 1, minSideSpeed = 0.1f;

    float lastScrapeSize = 0;

    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;
    static void Describe(engine::Type<ScrapeSoundPlus>&);

private:
    engine::Ref<engine::AudioSource> source_;
};

// Sounds different for a thing that rolls and one that is dragged.
class ScrapeOrRollSound final : public BSBase {
public:
    engine::Ref<engine::AudioClip> scrapeClip, rollClip;
    float scrapeClipVolume = 1, rollClipVolume = 1, minSideSpeed = 0.1f;

    bool isScraping = false, isRolling = false;

    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;
    static void Describe(engine::Type<ScrapeOrRollSound>&);

private:
    bool Rolls(const engine::Collision&) const;

    engine::Ref<engine::AudioSource> scrape_, roll_;
};

}  // namespace game
