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
#include "game/framework/core/shared_loudness.h"

using namespace engine;

namespace game {

static constexpr float kInaudible = 0.01f;
static constexpr float kUnknownMass = 10;  // kg

// ---- What all sounds share

void BSBase::OnAwake() { master = Find::First<SoundMaster>(); }

bool BSBase::CheckMat(const PhysicsMaterial* material) const {
    if (!master) return true;
    const auto among = [&](const std::vector<Ref<PhysicsMaterial>>& list) {
        return std::ranges::any_of(list, [&](const Ref<PhysicsMaterial>& one) { return one.Get() == material; });
    };
    const bool soft = among(master->softMaterials), hard = among(master->hardMaterials);
    switch (materialType) {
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
    const float mastered = SharedLoudness::share * (master ? volume * master->volume : volume);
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
    if (!audioSourceSettings) return;
    source.group = output;
    source.priority = priority;
    source.reverbZoneMix = reverbZoneMix;
    source.pan = stereoPan;
    source.spatialBlend = spatialBlend;
    source.rolloff = rolloffMode;
    source.minDistance = minDistance;
    source.maxDistance = maxDistance;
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
    if (!clip || !Meets(collision)) return;
    lastBumpSize = SizeOf(collision);
    const Loudness loudness{bumpMinSize, bumpMinVolume, bumpMaxSize, bumpMaxVolume, makeSoundAboveMaxSize};
    if (const float volume = Mastered(loudness.At(lastBumpSize)); volume > 0) PlayBump(source_, clip, volume, pitchSpread);
}

void BumpSoundMulti::OnCollisionEnter(const Collision& collision) {
    if (clips.empty() || !Meets(collision)) return;
    lastBumpSize = SizeOf(collision);
    const Loudness loudness{bumpMinSize, bumpMinVolume, bumpMaxSize, bumpMaxVolume, makeSoundAboveMaxSize};
    const float volume = Mastered(loudness.At(lastBumpSize));
    if (volume == 0) return;
    const ClipData& chosen = clips[Random::Shared().Range(0, int(clips.size()))];
    PlayBump(source_, chosen.clip, volume * chosen.volume, pitchSpread);
}

// ---- Scrapes

void ScrapeSound::OnCollisionStay(const Collision& collision) {
    if (!clip || !Meets(collision)) return;
    if (!Slides(collision, minSideSpeed)) return StopPlaying(source_);
    if (const float volume = Mastered(clipVolume); volume > 0) KeepPlaying(source_, clip, volume);
}
void ScrapeSound::OnCollisionExit(const Collision&) { StopPlaying(source_); }

void ScrapeSoundPlus::OnCollisionStay(const Collision& collision) {
    if (!clip || !Meets(collision)) return;
    if (!Slides(collision, minSideSpeed)) return StopPlaying(source_);
    lastScrapeSize = SizeOf(collision);
    const Loudness loudness{scrapeMinSize, scrapeMinVolume, scrapeMaxSize, scrapeMaxVolume};
    if (const float volume = Mastered(loudness.At(lastScrapeSize)); volume > 0) KeepPlaying(source_, clip, volume);
}
void ScrapeSoundPlus::OnCollisionExit(const Collision&) { StopPlaying(source_); }

// A thing that rolls stands still at the point where it touches the ground.
bool ScrapeOrRollSound::Rolls(const Collision& collision) const {
    const Body* own = Get<Body>();
    if (!own || collision.points.empty()) return false;
    const Vec3 next = collision.points[0].point + own->Velocity() * float(Time::FixedStep());
    Vec3 speed = own->VelocityAt(next);
    if (collision.otherBody) speed -= collision.otherBody->VelocityAt(next);
    return Dot(speed, speed) < 1;
}

void ScrapeOrRollSound::OnCollisionStay(const Collision& collision) {
    if (!scrapeClip || !rollClip || !Meets(collision)) return;
    const bool slides = Slides(collision, minSideSpeed);
    isRolling = slides && Rolls(collision);
    isScraping = slides && !isRolling;
    const float volume = Mastered(isRolling ? rollClipVolume : scrapeClipVolume);
    if (!isRolling) StopPlaying(roll_);
    if (!isScraping) StopPlaying(scrape_);
    if (!slides || volume == 0) return;
    if (isRolling) KeepPlaying(roll_, rollClip, volume);
    else KeepPlaying(scrape_, scrapeClip, volume);
}
void ScrapeOrRollSound::OnCollisionExit(const Collision&) {
    StopPlaying(scrape_);
    StopPlaying(roll_);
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
    t.Field("Volume", &SoundMaster::volume);
    t.Field("SoftMaterials", &SoundMaster::softMaterials);
    t.Field("HardMaterials", &SoundMaster::hardMaterials);
}

void BSBase::Describe(Type<BSBase>& t) {
    t.Name("BSBase").Base<Behaviour>();
    t.Field("MaterialType", &BSBase::materialType);
    t.Field("AudioSourceSettings", &BSBase::audioSourceSettings);
    t.Field("Output", &BSBase::output);
    t.Field("Priority", &BSBase::priority);
    t.Field("StereoPan", &BSBase::stereoPan);
    t.Field("SpatialBlend", &BSBase::spatialBlend);
    t.Field("ReverbZoneMix", &BSBase::reverbZoneMix);
    t.Field("RolloffMode", &BSBase::rolloffMode);
    t.Field("MinDistance", &BSBase::minDistance);
    t.Field("MaxDistance", &BSBase::maxDistance);
}

template <class T> static void DescribeBump(Type<T>& t) {
    t.Field("BumpMinSize", &T::bumpMinSize);
    t.Field("BumpMinVolume", &T::bumpMinVolume);
    t.Field("BumpMaxSize", &T::bumpMaxSize);
    t.Field("BumpMaxVolume", &T::bumpMaxVolume);
    t.Field("MakeSoundAboveMaxSize", &T::makeSoundAboveMaxSize);
    t.Field("PitchSpread", &T::pitchSpread);
}

void BumpSound::Describe(Type<BumpSound>& t) {
    t.Name("BumpSound").Base<BSBase>();
    t.Field("Clip", &BumpSound::clip);
    DescribeBump(t);
}

void BumpSoundMulti::ClipData::Describe(Type<ClipData>& t) {
    t.Name("BumpSoundMulti+ClipData");
    t.Field("Clip", &ClipData::clip);
    t.Field("Volume", &ClipData::volume);
}

void BumpSoundMulti::Describe(Type<BumpSoundMulti>& t) {
    t.Name("BumpSoundMulti").Base<BSBase>();
    t.Field("Clips", &BumpSoundMulti::clips);
    DescribeBump(t);
}

void ScrapeSound::Describe(Type<ScrapeSound>& t) {
    t.Name("ScrapeSound").Base<BSBase>();
    t.Field("Clip", &ScrapeSound::clip);
    t.Field("ClipVolume", &ScrapeSound::clipVolume);
    t.Field("MinSideSpeed", &ScrapeSound::minSideSpeed);
}

void ScrapeSoundPlus::Describe(Type<ScrapeSoundPlus>& t) {
    t.Name("ScrapeSoundPlus").Base<BSBase>();
    t.Field("Clip", &ScrapeSoundPlus::clip);
    t.Field("ScrapeMinSize", &ScrapeSoundPlus::scrapeMinSize);
    t.Field("ScrapeMinVolume", &ScrapeSoundPlus::scrapeMinVolume);
    t.Field("ScrapeMaxSize", &ScrapeSoundPlus::scrapeMaxSize);
    t.Field("ScrapeMaxVolume", &ScrapeSoundPlus::scrapeMaxVolume);
    t.Field("MinSideSpeed", &ScrapeSoundPlus::minSideSpeed);
}

void ScrapeOrRollSound::Describe(Type<ScrapeOrRollSound>& t) {
    t.Name("ScrapeOrRollSound").Base<BSBase>();
    t.Field("ScrapeClip", &ScrapeOrRollSound::scrapeClip);
    t.Field("ScrapeClipVolume", &ScrapeOrRollSound::scrapeClipVolume);
    t.Field("RollClip", &ScrapeOrRollSound::rollClip);
    t.Field("RollClipVolume", &ScrapeOrRollSound::rollClipVolume);
    t.Field("MinSideSpeed", &ScrapeOrRollSound::minSideSpeed);
}

}  // namespace game
