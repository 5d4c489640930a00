#include "game/framework/rendering/bump_and_scrape.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRFramework {

static constexpr float kInaudible = 0.01f;
static constexpr float kUnknownMass = 10;  // kg

// ---- What all kinds share

void BSBase::OnAwake() { Master = Find::First<SoundMaster>(); }

bool BSBase::CheckMat(const PhysicsMaterial* material) const {
    if (!Master) return true;
    const auto among = [&](const std::vector<Ref<PhysicsMaterial>>& list) {
        return std::ranges::any_of(list, [&](const Ref<PhysicsMaterial>& one) { return one.Get() == material; });
    };
    const bool soft = among(Master->SoftMaterials), hard = among(Master->HardMaterials);
    switch (MaterialType) {
        case BSMaterialType::Soft: return soft;
        case BSMaterialType::Hard: return hard;
        case BSMaterialType::NonSoft: return !soft;
        case BSMaterialType::NonHard: return !hard;
        case BSMaterialType::Other: return !soft && !hard;
        default: return true;
    }
}

bool BSBase::Meets(const Collision& collision) const { return CheckMat(collision.other.Material()); }

float BSBase::Mastered(float volume) const {
    const float mastered = Master ? volume * Master->Volume : volume;
    return mastered < kInaudible ? 0 : mastered;
}

float BSBase::Loudness::At(float size) const {
    if (size > maxSize) return aboveMaxSize ? maxVolume : 0;
    if (size <= minSize) return 0;
    return Lerp(minVolume, maxVolume, (size - minSize) / (maxSize - minSize));
}

float BSBase::SizeOf(const Collision& collision) const {
    const Body* own = Get<Body>();
    const Body* body = own ? own : collision.otherBody;
    return Length(collision.impulse) / (body ? body->Mass() : kUnknownMass);
}

bool BSBase::Slides(const Collision& collision, float minSideSpeed) {
    const Vec3 velocity = collision.relativeVelocity;
    const float straight = Dot(Normalise(collision.impulse), velocity);
    return Dot(velocity, velocity) - straight * straight > minSideSpeed * minSideSpeed;
}

// ---- Playing

void BSBase::SetAudioSettings(AudioSource& source) const {
    if (!AudioSourceSettings) return;
    source.group = Output;
    source.priority = Priority;
    source.reverbZoneMix = ReverbZoneMix;
    source.pan = StereoPan;
    source.spatialBlend = SpatialBlend;
    source.rolloff = RolloffMode;
    source.minDistance = MinDistance;
    source.maxDistance = MaxDistance;
}

AudioSource& BSBase::Source(Ref<AudioSource>& source, bool loops) {
    if (!source) {
        source = &GetObject().Add<AudioSource>();
        source->loop = loops;
        SetAudioSettings(*source);
    }
    return *source;
}

void BSBase::PlayBump(Ref<AudioSource>& where, const Ref<AudioClip>& clip, float volume, float pitchSpread) {
    AudioSource& source = Source(where, false);
    source.SetClip(clip);
    source.pitch = Random::Shared().Range(1 - pitchSpread, 1 + pitchSpread);
    source.volume = volume;
    source.Play();
}

void BSBase::KeepPlaying(Ref<AudioSource>& where, const Ref<AudioClip>& clip, float volume) {
    AudioSource& source = Source(where, true);
    source.SetClip(clip);
    source.volume = volume;
    if (!source.IsPlaying()) source.Play();
}

void BSBase::StopPlaying(const Ref<AudioSource>& source) {
    if (source && source->IsPlaying()) source->Stop();
}

// ---- Bumps

void BumpSound::OnCollisionEnter(const Collision& collision) {
    if (!Clip || !Meets(collision)) return;
    LastBumpSize = SizeOf(collision);
    const Loudness loudness{BumpMinSize, BumpMinVolume, BumpMaxSize, BumpMaxVolume, MakeSoundAboveMaxSize};
    if (const float volume = Mastered(loudness.At(LastBumpSize)); volume > 0) PlayBump(source, Clip, volume, PitchSpread);
}

void BumpSoundMulti::OnCollisionEnter(const Collision& collision) {
    if (Clips.empty() || !Meets(collision)) return;
    LastBumpSize = SizeOf(collision);
    const Loudness loudness{BumpMinSize, BumpMinVolume, BumpMaxSize, BumpMaxVolume, MakeSoundAboveMaxSize};
    const float volume = Mastered(loudness.At(LastBumpSize));
    if (volume == 0) return;
    const ClipData& chosen = Clips[Random::Shared().Range(0, int(Clips.size()))];
    PlayBump(source, chosen.Clip, volume * chosen.Volume, PitchSpread);
}

// ---- Scrapes

void ScrapeSound::OnCollisionStay(const Collision& collision) {
    if (!Clip || !Meets(collision)) return;
    if (!Slides(collision, MinSideSpeed)) return StopPlaying(source);
    if (const float volume = Mastered(ClipVolume); volume > 0) KeepPlaying(source, Clip, volume);
}
void ScrapeSound::OnCollisionExit(const Collision&) { StopPlaying(source); }

void ScrapeSoundPlus::OnCollisionStay(const Collision& collision) {
    if (!Clip || !Meets(collision)) return;
    if (!Slides(collision, MinSideSpeed)) return StopPlaying(source);
    LastScrapeSize = SizeOf(collision);
    const Loudness loudness{ScrapeMinSize, ScrapeMinVolume, ScrapeMaxSize, ScrapeMaxVolume};
    if (const float volume = Mastered(loudness.At(LastScrapeSize)); volume > 0) KeepPlaying(source, Clip, volume);
}
void ScrapeSoundPlus::OnCollisionExit(const Collision&) { StopPlaying(source); }

// Where it touches, a thing that rolls stands still.
bool ScrapeOrRollSound::Rolls(const Collision& collision) const {
    const Body* own = Get<Body>();
    if (!own || collision.points.empty()) return false;
    const Vec3 next = collision.points[0].point + own->Velocity() * float(Time::FixedStep());
    Vec3 speed = own->VelocityAt(next);
    if (collision.otherBody) speed -= collision.otherBody->VelocityAt(next);
    return Dot(speed, speed) < 1;
}

void ScrapeOrRollSound::OnCollisionStay(const Collision& collision) {
    if (!ScrapeClip || !RollClip || !Meets(collision)) return;
    const bool slides = Slides(collision, MinSideSpeed);
    IsRolling = slides && Rolls(collision);
    IsScraping = slides && !IsRolling;
    const float volume = Mastered(IsRolling ? RollClipVolume : ScrapeClipVolume);
    if (!IsRolling) StopPlaying(roll);
    if (!IsScraping) StopPlaying(scrape);
    if (!slides || volume == 0) return;
    if (IsRolling) KeepPlaying(roll, RollClip, volume);
    else KeepPlaying(scrape, ScrapeClip, volume);
}
void ScrapeOrRollSound::OnCollisionExit(const Collision&) {
    StopPlaying(scrape);
    StopPlaying(roll);
}

// ---- Types

void Describe(Type<BSMaterialType>& t) {
    t.Name("BSMaterialType");
    t.Value("All", BSMaterialType::All).Value("Soft", BSMaterialType::Soft).Value("Hard", BSMaterialType::Hard);
    t.Value("NonSoft", BSMaterialType::NonSoft).Value("NonHard", BSMaterialType::NonHard);
    t.Value("Other", BSMaterialType::Other);
}

void SoundMaster::Describe(Type<SoundMaster>& t) {
    t.Name("SoundMaster").Base<Behaviour>();
    t.Field("Volume", &SoundMaster::Volume);
    t.Field("SoftMaterials", &SoundMaster::SoftMaterials);
    t.Field("HardMaterials", &SoundMaster::HardMaterials);
}

void BSBase::Describe(Type<BSBase>& t) {
    t.Name("BSBase").Base<Behaviour>();
    t.Field("MaterialType", &BSBase::MaterialType);
    t.Field("AudioSourceSettings", &BSBase::AudioSourceSettings);
    t.Field("Output", &BSBase::Output);
    t.Field("Priority", &BSBase::Priority);
    t.Field("StereoPan", &BSBase::StereoPan);
    t.Field("SpatialBlend", &BSBase::SpatialBlend);
    t.Field("ReverbZoneMix", &BSBase::ReverbZoneMix);
    t.Field("RolloffMode", &BSBase::RolloffMode);
    t.Field("MinDistance", &BSBase::MinDistance);
    t.Field("MaxDistance", &BSBase::MaxDistance);
}

template <class T> static void DescribeBump(Type<T>& t) {
    t.Field("BumpMinSize", &T::BumpMinSize);
    t.Field("BumpMinVolume", &T::BumpMinVolume);
    t.Field("BumpMaxSize", &T::BumpMaxSize);
    t.Field("BumpMaxVolume", &T::BumpMaxVolume);
    t.Field("MakeSoundAboveMaxSize", &T::MakeSoundAboveMaxSize);
    t.Field("PitchSpread", &T::PitchSpread);
}

void BumpSound::Describe(Type<BumpSound>& t) {
    t.Name("BumpSound").Base<BSBase>();
    t.Field("Clip", &BumpSound::Clip);
    DescribeBump(t);
}

void BumpSoundMulti::ClipData::Describe(Type<ClipData>& t) {
    t.Name("BumpSoundMulti+ClipData");
    t.Field("Clip", &ClipData::Clip);
    t.Field("Volume", &ClipData::Volume);
}

void BumpSoundMulti::Describe(Type<BumpSoundMulti>& t) {
    t.Name("BumpSoundMulti").Base<BSBase>();
    t.Field("Clips", &BumpSoundMulti::Clips);
    DescribeBump(t);
}

void ScrapeSound::Describe(Type<ScrapeSound>& t) {
    t.Name("ScrapeSound").Base<BSBase>();
    t.Field("Clip", &ScrapeSound::Clip);
    t.Field("ClipVolume", &ScrapeSound::ClipVolume);
    t.Field("MinSideSpeed", &ScrapeSound::MinSideSpeed);
}

void ScrapeSoundPlus::Describe(Type<ScrapeSoundPlus>& t) {
    t.Name("ScrapeSoundPlus").Base<BSBase>();
    t.Field("Clip", &ScrapeSoundPlus::Clip);
    t.Field("ScrapeMinSize", &ScrapeSoundPlus::ScrapeMinSize);
    t.Field("ScrapeMinVolume", &ScrapeSoundPlus::ScrapeMinVolume);
    t.Field("ScrapeMaxSize", &ScrapeSoundPlus::ScrapeMaxSize);
    t.Field("ScrapeMaxVolume", &ScrapeSoundPlus::ScrapeMaxVolume);
    t.Field("MinSideSpeed", &ScrapeSoundPlus::MinSideSpeed);
}

void ScrapeOrRollSound::Describe(Type<ScrapeOrRollSound>& t) {
    t.Name("ScrapeOrRollSound").Base<BSBase>();
    t.Field("ScrapeClip", &ScrapeOrRollSound::ScrapeClip);
    t.Field("ScrapeClipVolume", &ScrapeOrRollSound::ScrapeClipVolume);
    t.Field("RollClip", &ScrapeOrRollSound::RollClip);
    t.Field("RollClipVolume", &ScrapeOrRollSound::RollClipVolume);
    t.Field("MinSideSpeed", &ScrapeOrRollSound::MinSideSpeed);
}

}  // namespace VYRFramework
