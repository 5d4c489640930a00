#include "game/driving/audio/truck_engine.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/maths.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/input/input_base.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/core/shared_loudness.h"

using namespace engine;

namespace game {

static constexpr double kInputEvery = 0.3;  // seconds
static constexpr float kReach = 75;         // metres

// How all motor sounds are recorded, see content/make/motor.cpp. The drive loop turns kSpan times faster than the idle loop.
// The clips for revving up and down get from one speed to the other in these shares of their length, fast at first.
static constexpr float kSpan = 5, kRevUpShare = 0.7f, kRevDownShare = 0.9f, kCurve = 1.3f;
static float WayAfter(float share) { return 1 - std::pow(1 - Clamp01(share), kCurve); }
static float ShareFor(float way) { return 1 - std::pow(1 - way, 1 / kCurve); }

// ---- Voices

void TruckEngine::Voice::Start(float newVolume, float pitch, float share) {
    source->mute = false;
    source->volume = volume = newVolume;
    source->pitch = pitch;
    source->Stop();
    if (share > 0 && source->Clip()) source->SetTime(share * source->Clip()->Length());
    source->Play();
}
void TruckEngine::Voice::Stop() const { source->Stop(); }
bool TruckEngine::Voice::Playing() const { return source->IsPlaying(); }
float TruckEngine::Voice::Loudness() const { return source->IsPlaying() ? volume : 0; }
float TruckEngine::Voice::Share() const { return source->Clip() ? source->Time() / source->Clip()->Length() : 0; }

void TruckEngine::Voice::Follow(float modifier, float most) {
    source->volume = volume = MoveTowards(volume, target * modifier, most);
    source->mute = volume == 0;
}

TruckEngine::Voice TruckEngine::NewVoice(const Ref<AudioClip>& clip, bool loops) const {
    auto& source = GetObject().Add<AudioSource>();
    source.SetClip(clip);
    source.loop = loops;
    source.spatialBlend = 1;
    source.rolloff = Rolloff::Linear;
    source.minDistance = 0;
    source.maxDistance = kReach;
    return {&source, maxVolume, source.volume};
}

// ---- Life

void TruckEngine::Initialise() {
    if (isInit_) return;
    isInit_ = true;
    sourceIdle_ = NewVoice(idle, true);
    sourceRevUp_ = NewVoice(revup, false);
    sourceRevDown_ = NewVoice(revdown, false);
    sourceDrive_ = NewVoice(drive, true);
    chance_.Seed(int(sounding_.size()));
    // Slightly different pitches, since equal engines in unison would sound like one big one
    tune_ = sounding_.empty() ? 1 : chance_.Range(0.97f, 1.03f);
    sounding_.push_back(this);
    OnUnpause();
}

void TruckEngine::Deinitialise() {
    if (!std::exchange(isInit_, false)) return;
    std::erase(sounding_, this);
    CancelCalls();
    updating_ = false;
    for (const Voice& voice : {sourceIdle_, sourceRevUp_, sourceRevDown_, sourceDrive_}) Destroy(voice.source.Get());
}

void TruckEngine::OnDestroy() { std::erase(sounding_, this); }

void TruckEngine::SetVolume(float volume) {
    for (TruckEngine* engine : Find::All<TruckEngine>()) {
        if (!engine->isInit_) continue;
        const float change = engine->maxVolume > 0 ? volume / engine->maxVolume : 1;
        engine->maxVolume = volume;
        for (Voice* voice : {&engine->sourceIdle_, &engine->sourceRevUp_, &engine->sourceRevDown_, &engine->sourceDrive_})
            voice->target *= change;
    }
}

void TruckEngine::OnPause() {
    if (!isInit_) return;
    for (const Voice& voice : {sourceIdle_, sourceRevUp_, sourceRevDown_, sourceDrive_})
        if (voice.Playing()) voice.source->Pause();
}

void TruckEngine::OnUnpause() {
    if (!isInit_) return;
    for (const Voice& voice : {sourceIdle_, sourceRevUp_, sourceRevDown_, sourceDrive_}) voice.source->Unpause();
    if (!std::exchange(updating_, true)) Call(&TruckEngine::UpdateInput, kInputEvery, kInputEvery);
}

// ---- What the pedals ask for

float TruckEngine::Revs() const {
    const Drivetrain& train = *carController->drivetrain;
    return train.maxRPM == train.minRPM ? 0 : Clamp01((train.rpm - train.minRPM) / (train.maxRPM - train.minRPM));
}

float TruckEngine::WheelRevs() const {
    const Drivetrain& train = *carController->drivetrain;
    float turning = 0;
    for (const auto& wheel : carController->allWheels) turning += std::abs(wheel->angularVelocity) / 4;
    const float rpm = turning * std::abs(train.ratio) * 30 / std::numbers::pi_v<float>;
    return train.maxRPM == train.minRPM ? 0 : Clamp01((rpm - train.minRPM) / (train.maxRPM - train.minRPM));
}

float TruckEngine::DrivePitch() const {
    const float revs = Lerp(Clamp01(Revs() * rpmMultiplier), WheelRevs(), wheelShare);
    return isInReverse_ ? Lerp(minReversePitch, maxReversePitch, revs) : Lerp(minPitch, maxPitch, revs);
}

// Every clip takes over at the speed that is heard when it begins, or each touch of the pedal would be a jump.
float TruckEngine::HeardRevs() const {
    if (sourceDrive_.Playing()) return kSpan * drivePitch_;
    if (sourceRevUp_.Playing()) return std::pow(kSpan, WayAfter(sourceRevUp_.Share() / kRevUpShare));
    if (sourceRevDown_.Playing())
        return std::pow(kSpan, 1 - WayAfter(sourceRevDown_.Share() / kRevDownShare)) * sourceRevDown_.source->pitch / tune_;
    return 1;
}

// How far these revs are on the way from idle (0) to the speed of the drive loop (1), on a logarithmic scale, as ears hear
// it.
static float WayUp(float revs) { return Clamp01(std::log(revs) / std::log(kSpan)); }

void TruckEngine::UpdateInput() {
    constexpr float kRolls = 2;  // m/s forwards: above this the pedal for reverse only brakes, below it drives backwards
    throttle_ = carController->pedals.throttle;
    reverseThrottle_ = carController->localVelocity.z > kRolls ? 0 : carController->pedals.braking;
    isInReverse_ = throttle_ == 0 && reverseThrottle_ > 0;
    driveTargetPitch_ = DrivePitch();
    if (!carController->isInit) return;
    if (!sourceIdle_.Playing()) sourceIdle_.Start(sourceIdle_.volume, tune_);

    const bool reving = sourceRevUp_.Playing(), driving = sourceDrive_.Playing();
    if (throttle_ > lastThrottle_ && !reving && !driving && reverseThrottle_ == 0) RevUp();
    else if (throttle_ > 0 && sourceRevUp_.source->Time() >= 0.99f - load_ && !driving && reverseThrottle_ == 0) Drive();
    else if (reverseThrottle_ > 0 && throttle_ == 0) Reverse();
    else if ((throttle_ < lastThrottle_ && !sourceRevDown_.Playing() && reverseThrottle_ == 0) ||
             (throttle_ == 0 && reverseThrottle_ == 0 && (reving || driving)))
        RevDown();

    if (sourceRevUp_.source->volume == 0) sourceRevUp_.Stop();
    lastThrottle_ = throttle_;
    lastReverseThrottle_ = reverseThrottle_;
}

void TruckEngine::RevUp() {
    lastRevVolume_ = revVolumeModifier * maxVolume;
    sourceRevUp_.Start(lastRevVolume_, tune_, kRevUpShare * ShareFor(WayUp(HeardRevs())));
    sourceRevDown_.Stop();
    onEngineRev.Raise();
    sourceRevUp_.target = maxVolume;
    sourceIdle_.target = 0, idleTargetVolumeSpeed_ = 5;
    decreaseLoad_ = false;
}

void TruckEngine::Drive() {
    drivePitch_ = HeardRevs() / kSpan;
    sourceDrive_.Start(driveVolumeModifier * lastRevVolume_, drivePitch_);
    sourceRevDown_.Stop();
    load_ = 1;
    sourceRevUp_.target = 0, revTargetVolumeSpeed_ = 3;
    sourceIdle_.target = 0, idleTargetVolumeSpeed_ = 5;
    sourceDrive_.target = maxVolume;
    decreaseLoad_ = isInReverse_ = false;
}

void TruckEngine::Reverse() {
    if (!sourceDrive_.Playing()) {
        drivePitch_ = std::max(HeardRevs() / kSpan, 0.4f);  // slower than that the loop is no engine any more
        sourceDrive_.Start(0, drivePitch_);
        sourceRevUp_.Stop();
        sourceRevDown_.Stop();
    }
    const float pressed = Clamp01(reverseThrottle_);
    load_ = 0.5f * pressed + 0.3f;
    sourceDrive_.target = maxVolume * driveVolumeModifier * (0.4f * pressed + 0.6f);
    sourceRevUp_.target = 0, revTargetVolumeSpeed_ = 3;
    sourceIdle_.target = 0, idleTargetVolumeSpeed_ = 5;
    decreaseLoad_ = false;
}

void TruckEngine::RevDown() {
    if (sourceDrive_.Playing() || sourceRevUp_.Playing()) {
        const float revs = HeardRevs();
        sourceDrive_.Stop();
        sourceRevUp_.Stop();
        sourceRevDown_.Start(revDownVolumeModifier * maxVolume, tune_ * std::max(1.f, revs / kSpan),
                             kRevDownShare * ShareFor(1 - WayUp(revs)));
        onEngineRev.Raise();
    }
    sourceIdle_.target = maxVolume, idleTargetVolumeSpeed_ = 1;
    sourceDrive_.target = 0;
    sourceRevUp_.target = 0, revTargetVolumeSpeed_ = 3;
    decreaseLoad_ = true;
    isInReverse_ = false;
}

// ---- Each frame

void TruckEngine::OnUpdate() {
    const float seconds = Time::Delta();
    if (seconds == 0 || !carController || !carController->drivetrain) return;  // paused
    if (isInit_) {
        sourceIdle_.Follow(idleVolumeModifier, idleTargetVolumeSpeed_ * seconds);
        sourceRevUp_.Follow(revVolumeModifier, revTargetVolumeSpeed_ * seconds);
        sourceDrive_.Follow(driveVolumeModifier, revTargetVolumeSpeed_ * seconds);
        sourceRevDown_.Follow(revDownVolumeModifier, revTargetVolumeSpeed_ * seconds);
        Smoke(seconds);
        FollowPitch(seconds);
        Breathe(seconds);
        room_ = MoveTowards(room_, Room(), 2 * seconds);
        for (const Voice& voice : {sourceIdle_, sourceRevUp_, sourceRevDown_, sourceDrive_})
            voice.source->volume *= room_ * SharedLoudness::engines;
    } else {
        SmokeSilently(seconds);
    }
    PuffOnShift(seconds);
}

// A new speed is reached just when the next one is known, so the pitch never stands still on the way.
void TruckEngine::FollowPitch(float seconds) {
    constexpr float kFastest = 2;       // share of the pitch in a second: 35 semitones
    constexpr float kShiftDip = 0.85f;  // share of the new gear's pitch
    if (decreaseLoad_) load_ = MoveTowards(load_, 0, loadSpeed * seconds);
    shifting_ = std::max(shifting_ - seconds, 0.f);
    if (shifting_ > 0 && !decreaseLoad_) {
        driveTargetPitch_ = DrivePitch();
        drivePitch_ = MoveTowards(drivePitch_, kShiftDip * driveTargetPitch_, kFastest * drivePitch_ * seconds);
        glideTo_ = 0;
        return;
    }
    const float target = !decreaseLoad_ ? driveTargetPitch_ : isInReverse_ ? minReversePitch : 1;
    if (std::exchange(glideTo_, target) != target) glide_ = std::abs(target - drivePitch_) / float(kInputEvery);
    drivePitch_ = MoveTowards(drivePitch_, target, std::min(glide_, kFastest * drivePitch_) * seconds);
    AudioSource& down = *sourceRevDown_.source;
    down.pitch = MoveTowards(down.pitch, tune_, 0.5f * seconds);  // the clip began above the speed that was recorded
}

// For a moment the engine turns slower than its new gear wants, as if the driver had lifted their foot. Strong trucks shift
// before the engine has been heard at its limit, so without this they would hardly sound different.
void TruckEngine::DropPitch() {
    if (!isInit_ || throttle_ == 0 || carController->pedals.throttle == 0) return;  // also trucks that nobody hears shift
    if (sourceRevUp_.Playing() && !sourceDrive_.Playing() && sourceRevUp_.Share() >= kRevUpShare) Drive();
    if (sourceDrive_.Playing()) shifting_ = 0.25f;
}

// Lets the engine's speed waver, since none holds it exactly. It also works less once it has gathered speed.
void TruckEngine::Breathe(float seconds) {
    constexpr float kWaver = 0.01f, kWavers = 4;  // share of the pitch, bumps a second
    // Loudness at a steady speed; how fast it falls to that and rises again, a second
    constexpr float kSteady = 0.75f, kRests = 0.5f, kWakes = 4;
    breath_ += seconds;
    const bool gathersSpeed = driveTargetPitch_ > 1.005f * drivePitch_;
    effort_ = MoveTowards(effort_, gathersSpeed, (gathersSpeed ? kWakes : kRests) * seconds);
    const float cut = LimiterCut(seconds);
    sourceDrive_.source->pitch =
        tune_ * drivePitch_ * (1 + kWaver * (Noise(breath_ * kWavers, 0) - 0.5f)) * Lerp(0.96f, 1, cut);
    sourceDrive_.source->volume *= Lerp(kSteady, 1, effort_) * cut;
}

// At its highest speed an engine is held back by leaving out strokes, at irregular intervals. Returns the share of its
// loudness that is left.
float TruckEngine::LimiterCut(float seconds) {
    constexpr float kLimit = 0.99f;  // share of the highest speed
    if (throttle_ == 0 || drivePitch_ < kLimit * maxPitch) return 1;
    cutIn_ -= seconds;
    if (cutIn_ < -cutFor_) {
        cutIn_ = chance_.Range(0.05f, 0.2f), cutFor_ = chance_.Range(0.02f, 0.07f), cutTo_ = chance_.Range(0.5f, 0.75f);
    }
    return cutIn_ < 0 ? cutTo_ : 1;
}

// ---- Several engines at once

float TruckEngine::Nearness() const {
    return Clamp01(1 - Distance(GetTransform().Position(), AudioListener::Place()) / kReach);
}

// The nearest truck is heard at full volume, and all others together at no more than a share of it: eight engines would
// drown out the player's own.
float TruckEngine::Room() const {
    constexpr float kOthers = 0.5f;
    const float own = Nearness();
    float nearest = own, all = own * own;
    for (const TruckEngine* engine : sounding_) {
        if (engine == this) continue;
        const float near = engine->Nearness();
        nearest = std::max(nearest, near), all += near * near;
    }
    const float others = std::sqrt(std::max(all - nearest * nearest, 0.f)), most = kOthers * nearest;
    return own == nearest || others <= most ? 1 : most / others;
}

// ---- Exhaust

void TruckEngine::Smoke(float seconds) {
    idlePulseTimer_ += 3 * seconds;
    const float pulse = 0.1f + 0.3f * Clamp01(Noise(idlePulseTimer_, 0));
    const float revs = Revs(), still = 1 - Clamp01(carController->drivetrain->velo / 30);
    const auto share = [&](const Voice& voice) { return voice.Loudness() / maxVolume; };
    const float i = share(sourceIdle_), u = share(sourceRevUp_), d = share(sourceDrive_), w = share(sourceRevDown_);
    const auto follow = [&](float& value, float target) { value = Lerp(value, target, 5 * seconds); };

    follow(engineIntensity, pulse * i + u * (0.4f * revs + 0.6f) + d * (0.5f * revs + 0.5f) + w * (0.4f * revs + 0.4f));
    const float a = 0.08f * revs + 0.02f;
    follow(exhaustRate, still * (a * w + (0.15f * revs + 0.25f) * u + a * i * (3 * pulse + 1)));
    follow(exhaustAlpha,
           still * ((0.1f * revs + 0.05f) * w + (0.1f * revs + 0.12f) * u + (0.2f * revs + 0.05f) * i * (2 * pulse + 1)));
}

// Trucks too far away to be heard smoke too.
void TruckEngine::SmokeSilently(float seconds) {
    idlePulseTimer_ += 3 * seconds;
    const float pulse = 0.05f * (0.1f + 0.3f * Clamp01(Noise(idlePulseTimer_, 0)));
    const float revs = Revs(), still = 1 - Clamp01(carController->drivetrain->velo / 30);
    const float pressed = carController->pedals.throttle * still;
    exhaustRate = Lerp(exhaustRate, still * (0.08f * revs + 0.02f + (0.15f * revs + 0.2f) * pressed + pulse), 5 * seconds);
    exhaustAlpha = Lerp(exhaustAlpha, still * (0.15f * revs + 0.05f + (0.1f * revs + 0.12f) * pressed + pulse), 5 * seconds);
}

// A shift at a standstill puffs hardest, one at speed not at all.
void TruckEngine::PuffOnShift(float seconds) {
    Drivetrain& train = *carController->drivetrain;
    if (std::exchange(train.shiftTriggered, false)) {
        shiftBoostStrength_ = 1 - Clamp01(train.velo / 20);
        shiftBoostTimer_ = shiftBoostStrength_ > 0 ? 0.2f : 0;
        onGearShift.Raise();
        if (train.gear > train.first) DropPitch();
    }
    if (shiftBoostTimer_ <= 0) return;
    shiftBoostTimer_ -= seconds;
    exhaustRate = std::max(exhaustRate, 0.5f * shiftBoostStrength_);
    exhaustAlpha = std::max(exhaustAlpha, 0.2f * shiftBoostStrength_);
}

void TruckEngine::Describe(Type<TruckEngine>& t) {
    t.Name("TruckEngine").Base<Pausable>();
    t.Field("idle", &TruckEngine::idle);
    t.Field("revup", &TruckEngine::revup);
    t.Field("drive", &TruckEngine::drive);
    t.Field("revdown", &TruckEngine::revdown);
    t.Field("carController", &TruckEngine::carController);
    t.Field("maxVolume", &TruckEngine::maxVolume);
    t.Field("idleVolumeModifier", &TruckEngine::idleVolumeModifier);
    t.Field("revVolumeModifier", &TruckEngine::revVolumeModifier);
    t.Field("driveVolumeModifier", &TruckEngine::driveVolumeModifier);
    t.Field("revDownVolumeModifier", &TruckEngine::revDownVolumeModifier);
    t.Field("rpmMultiplier", &TruckEngine::rpmMultiplier);
    t.Field("minPitch", &TruckEngine::minPitch);
    t.Field("maxPitch", &TruckEngine::maxPitch);
    t.Field("minReversePitch", &TruckEngine::minReversePitch);
    t.Field("maxReversePitch", &TruckEngine::maxReversePitch);
    t.Field("wheelShare", &TruckEngine::wheelShare);
    t.Field("loadSpeed", &TruckEngine::loadSpeed);
    t.Method("HeardRevs", &TruckEngine::HeardRevs);
}

}  // namespace game
