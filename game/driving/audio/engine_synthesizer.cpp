#include "game/driving/audio/engine_synthesizer.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/data_asset.h"
#include "engine/audio/source.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/audio/grain_player.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

void EngineSynthesizer::OnStart() {
    if (testMode) Initialise();
}

void EngineSynthesizer::Initialise() {
    if (player_ || !grainBank) return;
    auto bank = GrainBank::Decode(AsBytes(grainBank->Text()));
    if (!bank) {
        const char* const fault = bank.error() == GrainBank::Fault::Truncated ? "truncated" : "invalid";
        return Log::Error(fmt::format("[EngineSynthesizer] {} grain bank asset '{}'", fault, grainBank->Name()), this);
    }
    if (!carController) carController = Get<TruckRoot>(Where::Above);
    player_ = std::make_shared<GrainPlayer>(std::move(*bank), InstanceId());
    clip_ = &AudioClip::Streamed("EngineSynthesizer", player_->bank.rate,
                                 [held = player_](std::span<float> out) { held->Fill(out); });
    source_ = &GetObject().Add<AudioSource>();
    source_->SetClip(clip_);
    source_->loop = true;
    source_->rolloff = Rolloff::Linear;
    source_->minDistance = 0;
    source_->maxDistance = 75;
    source_->spatialBlend = spatialBlend;
    source_->volume = 0;
    source_->Play();
}

void EngineSynthesizer::Deinitialise() {
    Destroy(source_.Get());
    Destroy(clip_.Get());
    player_.reset();
}

void EngineSynthesizer::SetVolume(float volume) {
    for (EngineSynthesizer* each : Find::All<EngineSynthesizer>())
        if (each->player_) each->maxVolume = volume;
}

void EngineSynthesizer::OnPause() {
    if (player_ && source_) source_->Pause();
}
void EngineSynthesizer::OnUnpause() {
    if (player_ && source_) source_->Unpause();
}

void EngineSynthesizer::OnUpdate() {
    if (!player_ || !source_) return;
    const GrainBank& bank = player_->bank;
    if (testMode) return Follow(Lerp(bank.f0Min, bank.f0Max, testRpm01), testLoad, testRpm01);
    if (!carController || !carController->drivetrain) return;

    const Drivetrain& train = *carController->drivetrain;
    const Pedals& pedals = carController->pedals;
    const float revs =
        train.maxRPM == train.minRPM ? 0 : Clamp01((train.rpm - train.minRPM) / (train.maxRPM - train.minRPM));
    Follow(train.minRPM > 0 ? train.rpm * idleFrequency / train.minRPM : bank.f0Min,
           std::max(pedals.throttle, 0.8f * pedals.braking), revs);
}

void EngineSynthesizer::Follow(float f0, float load, float revs) {
    const float seconds = Time::Delta();
    player_->targetF0 = Lerp(player_->targetF0, std::clamp(f0, player_->bank.f0Min, player_->bank.f0Max), 8 * seconds);
    player_->load = MoveTowards(player_->load, load, 2.5f * seconds);
    const float volume = maxVolume * (0.55f + 0.45f * std::max<float>(player_->load, revs));
    source_->volume = MoveTowards(source_->volume, volume, 3 * seconds);
}

void EngineSynthesizer::Describe(Type<EngineSynthesizer>& t) {
    using T = EngineSynthesizer;
    t.Name("EngineSynthesizer").Base<Pausable>();
    t.Field("carController", &T::carController);
    t.Field("grainBank", &T::grainBank);
    t.Field("maxVolume", &T::maxVolume);
    t.Field("spatialBlend", &T::spatialBlend);
    t.Field("idleFrequency", &T::idleFrequency);
    t.Field("testMode", &T::testMode);
    t.Field("testRpm01", &T::testRpm01);
    t.Field("testLoad", &T::testLoad);
}

}  // namespace game
