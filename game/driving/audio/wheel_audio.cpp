#include "game/driving/audio/wheel_audio.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engine/assets/assets.h"
#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/surfaces/surface.h"

using namespace engine;

namespace game {
namespace {

constexpr float SurfaceVolume = 0.16f, SkidVolume = 0.17f;
constexpr float MinAudibleSpeed = 0.6f, FullVolumeSpeed = 14;             // m/s
constexpr float VolumeAttack = 9, VolumeRelease = 5, PitchSmoothing = 7;  // a second
constexpr float kSilence = 0.001f;
constexpr float kFlight = 0.15f, kSoftLanding = 1.2f, kHardLanding = 14;  // seconds, m/s into the ground
constexpr float kLandingVolume = 0.5f;  // volume of each wheel, since four often land at once

// A sound in the world, whose volume falls linearly with the distance.
AudioSource& CreateSource(SceneObject& owner) {
    auto& source = owner.Add<AudioSource>();
    source.loop = true;
    source.volume = 0;
    source.spatialBlend = 1;
    source.rolloff = Rolloff::Linear;
    source.minDistance = 5;
    source.maxDistance = 45;
    source.dopplerLevel = 0;
    return source;
}

void Chase(AudioSource* source, float target, float seconds) {
    if (!source) return;
    source->volume = MoveTowards(source->volume, target, (source->volume < target ? VolumeAttack : VolumeRelease) * seconds);
    if (source->volume <= kSilence) {
        if (source->IsPlaying()) source->Pause();
    } else if (!source->IsPlaying() && source->Clip() && !source->Unpause()) {
        source->Play();
    }
}

}  // namespace

// ---- Recordings

struct WheelAudio::Bank {
    using Voices = std::vector<Voice>;

    static Voices Load(std::initializer_list<std::pair<const char*, float>> names) {
        Voices voices;
        for (const auto& [name, gain] : names)
            voices.push_back({Assets::Load<AudioClip>(std::string("Sounds/WheelAudio/") + name), gain});
        return voices;
    }

    // Surfaces without a recording are silent.
    const Voices& Surface(int type) const {
        using enum SurfaceType;
        switch (SurfaceType(type)) {
            case Mud: return mud;
            case Gravel: return gravel;
            case Sand: return sand;
            case Snow: return snow;
            case Metal: return metal;
            case Wood: return wood;
            case Water: return water;
            case Grass:
            case Concrete:
            case Asphalt:
            case Plastic: return silent;
            default: return dirt;
        }
    }

    // Neighbouring wheels take different recordings.
    static const Voice& Pick(const Voices& voices, int variant) { return voices[variant % int(voices.size())]; }

    const Voices silent{{}};
    const Voices dirt = Load({{"Surface_Dirt", 0.96f}}), mud = Load({{"Surface_Mud", 1.05f}}),
                 gravel = Load({{"Surface_Gravel", 1.73f}, {"Surface_Gravel_B", 1.68f}, {"Surface_Gravel_C", 1.25f}}),
                 sand = Load({{"Surface_Sand", 1.02f}}), snow = Load({{"Surface_Snow", 1.02f}, {"Surface_Snow_B", 1.0f}}),
                 metal = Load({{"Surface_Metal", 0.78f}}), wood = Load({{"Surface_Wood", 0.87f}}),
                 water = Load({{"Surface_Water", 0.88f}, {"Surface_Water_B", 1.04f}});
    const Ref<AudioClip> landing = Assets::Load<AudioClip>("Sounds/WheelAudio/Landing");
    const Voices slides = Load({{"Skid_Squeal", 0.95f}, {"Skid_Rough", 0.79f}}),
                 burnouts = Load({{"Skid_Stutter", 1.0f}, {"Skid_RoughStutter", 1.05f}});
};

// ---- Life

WheelAudio::WheelAudio(int wheelCount, Transform* parent) : bank_(std::make_unique<Bank>()) {
    root_ = &SceneObject::Create("WheelAudio", parent);
    truck_ = parent ? parent->Get<Body>() : nullptr;
    for (int i = 0; i < std::max(wheelCount, 1); i++) {
        SceneObject& place = SceneObject::Create("Wheel" + std::to_string(i), &root_->GetTransform());
        Sound& sound = wheels_.emplace_back();
        sound.place = &place;
        sound.surface = &CreateSource(place);
        sound.skid = &CreateSource(place);
        sound.thump = &CreateSource(place);
        sound.thump->loop = false;
        sound.thump->SetClip(bank_->landing);
    }
}

WheelAudio::~WheelAudio() { Destroy(root_.Get()); }

// ---- What the ground asks for

void WheelAudio::Contact(int wheel, const Skidmarks::WheelContact& contact, float rollSpeed) {
    if (muted || wheel < 0 || wheel >= int(wheels_.size())) return;
    Sound& sound = wheels_[wheel];
    if (!sound.place || !sound.surface || !sound.skid) return;
    sound.place->GetTransform().SetPosition(contact.point);
    if (std::exchange(sound.inAir, 0) > kFlight) Land(sound, contact.normal, wheel);
    if (sound.playing != int(contact.surface)) {
        sound.playing = int(contact.surface);
        Switch(sound, Bank::Pick(bank_->Surface(sound.playing), wheel));
    }

    const float smoothing = Clamp01(Time::Delta() * PitchSmoothing);
    const float rolling = Clamp01((std::abs(rollSpeed) - MinAudibleSpeed) / (FullVolumeSpeed - MinAudibleSpeed));
    sound.surfaceTarget = rolling * rolling * SurfaceVolume * sound.surfaceGain;
    sound.surface->pitch = Lerp(sound.surface->pitch, 0.72f + 0.6f * rolling, smoothing);
    if (contact.hardGround) return Skid(sound, contact, wheel, smoothing);

    // On loose ground, slipping only makes the sound of rolling louder.
    const auto [slide, spin] = Skidmarks::SlipAmounts(contact.lateralSlide, contact.slip, false);
    sound.surfaceTarget += std::max(slide, spin) * SurfaceVolume * 0.9f * sound.surfaceGain;
    sound.skidTarget = 0;
}

void WheelAudio::Land(Sound& sound, Vec3 normal, int wheel) const {
    const float hit = Clamp01((-Dot(falling_, normal) - kSoftLanding) / (kHardLanding - kSoftLanding));
    if (hit <= 0 || !bank_->landing) return;
    AudioSource& source = *sound.thump;
    source.volume = kLandingVolume * std::pow(hit, 0.7f);
    // A little different for each wheel, since four equal sounds would ring
    source.pitch = 1.15f - 0.3f * hit + 0.04f * float(wheel);
    source.Play();
    Crowd::Stir(0.8f * hit);
}

// Changes to another recording at the same point in it. Each wheel begins at a different point, since in unison they would
// roar.
void WheelAudio::Switch(Sound& sound, const Voice& voice) {
    static int begun = 0;
    AudioSource& source = *sound.surface;
    const bool goesOn = source.IsPlaying();
    const float time = goesOn ? source.Time() : 0;
    sound.surfaceGain = voice.gain;
    source.SetClip(voice.clip);
    if (!voice.clip) return;
    const float length = voice.clip->Length();
    source.SetTime(goesOn ? std::min(time, length - 0.01f) : std::fmod(0.618f * float(++begun % 100), 1.f) * length);
    source.Play();
}

void WheelAudio::Skid(Sound& sound, const Skidmarks::WheelContact& contact, int wheel, float smoothing) const {
    const auto [slide, spin] = Skidmarks::FxSlipAmounts(contact.lateralSlide, contact.slip);
    const bool burnout = spin > slide;
    const Voice& voice = Bank::Pick(burnout ? bank_->burnouts : bank_->slides, wheel);
    if (sound.skid->Clip() != voice.clip) {
        sound.skid->SetClip(voice.clip);
        if (voice.clip) sound.skid->Play();
    }
    const float most = std::max(slide, spin);
    sound.skidTarget = most * most * SkidVolume * voice.gain;
    sound.skid->pitch = Lerp(sound.skid->pitch, burnout ? 0.78f + 0.4f * spin : 1.18f - 0.4f * slide, smoothing);
}

void WheelAudio::Lift(int wheel) {
    if (wheel < 0 || wheel >= int(wheels_.size())) return;
    wheels_[wheel].surfaceTarget = wheels_[wheel].skidTarget = 0;
    wheels_[wheel].inAir += float(Time::FixedStep());
    if (truck_) falling_ = truck_->Velocity();
}

void WheelAudio::Update() {
    for (const Sound& sound : wheels_) {
        Chase(sound.surface.Get(), sound.surfaceTarget, Time::Delta());
        Chase(sound.skid.Get(), sound.skidTarget, Time::Delta());
    }
}

}  // namespace game
