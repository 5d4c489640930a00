#include "game/driving/audio/truck_engine.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/maths.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/input/input_base.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"

using namespace engine;

namespace game {

static constexpr double kInputEvery = 0.3;  // seconds

// ---- Voices

void TruckEngine::Voice::Start(float volume, float pitch) const {
    source->mute = false;
    source->volume = volume;
    source->pitch = pitch;
    source->Play();
}
void TruckEngine::Voice::Stop() const { source->Stop(); }
bool TruckEngine::Voice::Playing() const { return source->IsPlaying(); }
float TruckEngine::Voice::Loudness() const { return source->IsPlaying() ? source->volume : 0; }

void TruckEngine::Voice::Follow(float modifier, float most) const {
    source->volume = MoveTowards(source->volume, target * modifier, most);
    source->mute = source->volume == 0;
}

TruckEngine::Voice TruckEngine::NewVoice(const Ref<AudioClip>& clip, bool loops) {
    auto& source = GetObject().Add<AudioSource>();
    source.SetClip(clip);
    source.loop = loops;
    source.spatialBlend = 1;
    source.rolloff = Rolloff::Linear;
    source.minDistance = 0;
    source.maxDistance = 75;
    return {&source};
}

// ---- Life

void TruckEngine::Initialise() {
    if (isInit) return;
    isInit = true;
    sourceIdle = NewVoice(idle, true);
    sourceRevUp = NewVoice(revup, false);
    sourceRevDown = NewVoice(revdown, false);
    sourceDrive = NewVoice(drive, true);
    OnUnpause();
}

void TruckEngine::Deinitialise() {
    if (!std::exchange(isInit, false)) return;
    CancelCalls();
    updating = false;
    for (const Voice& voice : {sourceIdle, sourceRevUp, sourceRevDown, sourceDrive}) Destroy(voice.source.Get());
}

void TruckEngine::SetVolume(float volume) {
    for (TruckEngine* engine : Find::All<TruckEngine>())
        if (engine->isInit) engine->maxVolume = volume;
}

void TruckEngine::OnPause() {
    if (!isInit) return;
    for (const Voice& voice : {sourceIdle, sourceRevUp, sourceRevDown, sourceDrive})
        if (voice.Playing()) voice.source->Pause();
}

void TruckEngine::OnUnpause() {
    if (!isInit) return;
    for (const Voice& voice : {sourceIdle, sourceRevUp, sourceRevDown, sourceDrive}) voice.source->Unpause();
    if (!std::exchange(updating, true)) Call(&TruckEngine::UpdateInput, kInputEvery, kInputEvery);
}

// ---- What the pedals ask for

float TruckEngine::Revs() const {
    const Drivetrain& train = *carController->drivetrain;
    return train.maxRPM == train.minRPM ? 0 : Clamp01((train.rpm - train.minRPM) / (train.maxRPM - train.minRPM));
}

void TruckEngine::UpdateInput() {
    throttle = carController->pedals.throttle;
    reverseThrottle = carController->pedals.braking;
    isInReverse = throttle == 0 && reverseThrottle > 0;
    const float revs = Clamp01(Revs() * rpmMultiplier);
    driveTargetPitch = isInReverse ? Lerp(minReversePitch, maxReversePitch, revs) : Lerp(minPitch, maxPitch, revs);
    if (!carController->isInit) return;
    if (!sourceIdle.Playing()) sourceIdle.Start(sourceIdle.source->volume, 1);

    const bool reving = sourceRevUp.Playing(), driving = sourceDrive.Playing();
    if (throttle > lastThrottle && !reving && !driving && reverseThrottle == 0) RevUp();
    else if (throttle > 0 && sourceRevUp.source->Time() >= 0.99f - load && !driving && reverseThrottle == 0) Drive();
    else if (reverseThrottle > 0 && throttle == 0) Reverse();
    else if ((throttle < lastThrottle && !sourceRevDown.Playing() && reverseThrottle == 0) ||
             (throttle == 0 && reverseThrottle == 0 && (reving || driving)))
        RevDown();

    if (sourceRevUp.source->volume == 0) sourceRevUp.Stop();
    lastThrottle = throttle;
    lastReverseThrottle = reverseThrottle;
}

void TruckEngine::RevUp() {
    lastRevVolume = revVolumeModifier * maxVolume;
    sourceRevUp.Start(lastRevVolume, 1);
    sourceRevDown.Stop();
    OnEngineRev.Raise();
    sourceRevUp.target = maxVolume;
    sourceIdle.target = 0, idleTargetVolumeSpeed = 5;
    decreaseLoad = false;
}

void TruckEngine::Drive() {
    sourceDrive.Start(driveVolumeModifier * lastRevVolume, 1);
    sourceRevDown.Stop();
    driveTargetPitchSpeed = 0.5f * load + 0.5f;
    load = 1;
    sourceRevUp.target = 0, revTargetVolumeSpeed = 3;
    sourceIdle.target = 0, idleTargetVolumeSpeed = 5;
    sourceDrive.target = maxVolume;
    decreaseLoad = isInReverse = false;
}

void TruckEngine::Reverse() {
    if (!sourceDrive.Playing()) {
        sourceDrive.Start(0, driveTargetPitch);
        sourceRevUp.Stop();
        sourceRevDown.Stop();
    }
    const float pressed = Clamp01(reverseThrottle);
    load = 0.5f * pressed + 0.3f;
    sourceDrive.target = maxVolume * driveVolumeModifier * (0.4f * pressed + 0.6f);
    driveTargetPitchSpeed = 2 * std::abs(reverseThrottle - lastReverseThrottle) + 1;
    sourceRevUp.target = 0, revTargetVolumeSpeed = 3;
    sourceIdle.target = 0, idleTargetVolumeSpeed = 5;
    decreaseLoad = false;
}

void TruckEngine::RevDown() {
    if (sourceDrive.Playing() || sourceRevUp.Playing()) {
        sourceDrive.Stop();
        sourceRevUp.Stop();
        sourceRevDown.Start(revDownVolumeModifier * maxVolume, 1);
        OnEngineRev.Raise();
    }
    sourceIdle.target = maxVolume, idleTargetVolumeSpeed = 1;
    sourceDrive.target = 0, driveTargetPitchSpeed = 0.5f;
    sourceRevUp.target = 0, revTargetVolumeSpeed = 3;
    decreaseLoad = true;
    isInReverse = false;
}

// ---- Each frame

void TruckEngine::OnUpdate() {
    const float seconds = Time::Delta();
    if (seconds == 0 || !carController || !carController->drivetrain) return;  // paused
    if (isInit) {
        sourceIdle.Follow(idleVolumeModifier, idleTargetVolumeSpeed * seconds);
        sourceRevUp.Follow(revVolumeModifier, revTargetVolumeSpeed * seconds);
        sourceDrive.Follow(driveVolumeModifier, revTargetVolumeSpeed * seconds);
        sourceRevDown.Follow(revDownVolumeModifier, revTargetVolumeSpeed * seconds);
        Smoke(seconds);
        FollowPitch(seconds);
    } else {
        SmokeSilently(seconds);
    }
    PuffOnShift(seconds);
}

void TruckEngine::FollowPitch(float seconds) {
    if (decreaseLoad) load = MoveTowards(load, 0, loadSpeed * seconds);
    const float target = !decreaseLoad ? driveTargetPitch : isInReverse ? minReversePitch : 1;
    sourceDrive.source->pitch = MoveTowards(sourceDrive.source->pitch, target, driveTargetPitchSpeed * seconds);
}

// ---- Exhaust

void TruckEngine::Smoke(float seconds) {
    _idlePulseTimer += 3 * seconds;
    const float pulse = 0.1f + 0.3f * Clamp01(Noise(_idlePulseTimer, 0));
    const float revs = Revs(), still = 1 - Clamp01(carController->drivetrain->velo / 30);
    const auto share = [&](const Voice& voice) { return voice.Loudness() / maxVolume; };
    const float i = share(sourceIdle), u = share(sourceRevUp), d = share(sourceDrive), w = share(sourceRevDown);
    const auto follow = [&](float& value, float target) { value = Lerp(value, target, 5 * seconds); };

    follow(engineIntensity, pulse * i + u * (0.4f * revs + 0.6f) + d * (0.5f * revs + 0.5f) + w * (0.4f * revs + 0.4f));
    const float a = 0.08f * revs + 0.02f;
    follow(exhaustRate, still * (a * w + (0.15f * revs + 0.25f) * u + a * i * (3 * pulse + 1)));
    follow(exhaustAlpha,
           still * ((0.1f * revs + 0.05f) * w + (0.1f * revs + 0.12f) * u + (0.2f * revs + 0.05f) * i * (2 * pulse + 1)));
}

// Trucks too far away to be heard smoke too.
void TruckEngine::SmokeSilently(float seconds) {
    _idlePulseTimer += 3 * seconds;
    const float pulse = 0.05f * (0.1f + 0.3f * Clamp01(Noise(_idlePulseTimer, 0)));
    const float revs = Revs(), still = 1 - Clamp01(carController->drivetrain->velo / 30);
    const float pressed = carController->pedals.throttle * still;
    exhaustRate = Lerp(exhaustRate, still * (0.08f * revs + 0.02f + (0.15f * revs + 0.2f) * pressed + pulse), 5 * seconds);
    exhaustAlpha = Lerp(exhaustAlpha, still * (0.15f * revs + 0.05f + (0.1f * revs + 0.12f) * pressed + pulse), 5 * seconds);
}

// A shift at a standstill puffs hardest, one at speed not at all.
void TruckEngine::PuffOnShift(float seconds) {
    Drivetrain& train = *carController->drivetrain;
    if (std::exchange(train.shiftTriggered, false)) {
        _shiftBoostStrength = 1 - Clamp01(train.velo / 20);
        _shiftBoostTimer = _shiftBoostStrength > 0 ? 0.2f : 0;
        OnGearShift.Raise();
    }
    if (_shiftBoostTimer <= 0) return;
    _shiftBoostTimer -= seconds;
    exhaustRate = std::max(exhaustRate, 0.5f * _shiftBoostStrength);
    exhaustAlpha = std::max(exhaustAlpha, 0.2f * _shiftBoostStrength);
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
    t.Field("loadSpeed", &TruckEngine::loadSpeed);
}

}  // namespace game
