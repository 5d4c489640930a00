#include "game/driving/audio/engine_sound.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"

using namespace engine;

namespace game {

static constexpr float kIdle = 0.1f;

void EngineSound::LoadAudioSources() {
    const auto play = [&](const Ref<AudioClip>& clip) {
        auto& source = GetObject().Add<AudioSource>();
        source.SetClip(clip);
        source.loop = true;
        source.volume = 0;
        source.rolloff = Rolloff::Linear;
        if (reach > 0) source.spatialBlend = 1, source.minDistance = reach / 10, source.maxDistance = reach;
        source.Play();
        return &source;
    };
    const size_t bands = std::min({onload.size(), offload.size(), clipX.size(), clipWidth.size(), baseVolume.size()});
    for (size_t band = 0; band < bands; band++) {
        sourceOnLoad_.push_back(play(onload[band]));
        sourceOffLoad_.push_back(play(offload[band]));
    }
}

void EngineSound::UpdateController() {
    if (!carController || !carController->drivetrain) return;
    rpmInput = Clamp01(carController->drivetrain->rpm / carController->drivetrain->maxRPM);
    throttleInput = carController->pedals.throttle;
}

void EngineSound::OnUpdate() {
    rpmInput = throttleInput = std::clamp(std::abs(PlayerActions::upDown.Value()), kIdle, 1.f);
    const bool full = rpmInput == 1, loaded = full || rpmInput >= rpm / loadScale;
    rpm = MoveTowards(rpm, rpmInput, (full ? rpmSmoothingUp : rpmSmoothingDown) * Time::Delta());
    for (size_t band = 0; band < sourceOnLoad_.size(); band++) Voice(band, loaded);
}

void EngineSound::Voice(size_t band, bool loaded) const {
    AudioSource &heard = *(loaded ? sourceOnLoad_ : sourceOffLoad_)[band],
                &other = *(loaded ? sourceOffLoad_ : sourceOnLoad_)[band];
    heard.pitch = other.pitch = std::clamp(basePitch + pitchOffset * (rpm - clipX[band]), 0.1f, 3.f);

    const bool last = band + 1 == sourceOnLoad_.size();
    const bool overlaps = !last && rpm >= clipX[band + 1] && rpm <= clipWidth[band] && clipWidth[band] > clipX[band + 1];
    const bool inside =
        last ? band == 0 || rpm >= clipWidth[band - 1] : overlaps || (rpm >= clipX[band] && rpm <= clipWidth[band]);
    const float swell = overlaps ? (rpm - clipX[band + 1]) / (clipWidth[band] - clipX[band + 1]) : 0;
    const float most = loadSmoothing * Time::Delta();
    heard.volume = MoveTowards(heard.volume, inside ? Clamp01(baseVolume[band] + swell) : 0, most);
    other.volume = inside ? 0 : MoveTowards(other.volume, 0, most);
}

void EngineSound::Describe(Type<EngineSound>& t) {
    using T = EngineSound;
    t.Name("EngineSound").Base<Behaviour>();
    t.Field("onload", &T::onload);
    t.Field("offload", &T::offload);
    t.Field("clipX", &T::clipX);
    t.Field("clipWidth", &T::clipWidth);
    t.Field("baseVolume", &T::baseVolume);
    t.Field("pitchOffset", &T::pitchOffset);
    t.Field("basePitch", &T::basePitch);
    t.Field("rpmSmoothingUp", &T::rpmSmoothingUp);
    t.Field("rpmSmoothingDown", &T::rpmSmoothingDown);
    t.Field("loadSmoothing", &T::loadSmoothing);
    t.Field("loadScale", &T::loadScale);
    t.Field("reach", &T::reach);
    t.Field("carController", &T::carController);
}

}  // namespace game
