#include "game/driving/hud/crowd.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/core/shared_loudness.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

// Frames in the crowd's picture, which are played forwards and backwards.
struct Animation {
    float frameStart, frameEnd, frameSpeed;
};
constexpr Animation kIdle{0, 6, 2}, kCheering{7, 9, 4};

constexpr double kCooldown = 20;  // seconds
constexpr float kVolume = 0.3f;

const Property kFrame1{"_Frame1"}, kFrame2{"_Frame2"}, kFrame1Percent{"_Frame1Percent"}, kFrame2Percent{"_Frame2Percent"};

}  // namespace

void Crowd::Applause(CrowdExcitement excitement, float seconds) {
    if (instance_ && !instance_->applauding_ && !instance_->onCooldown_) instance_->Cheer(excitement, seconds);
}

void Crowd::Cheer(CrowdExcitement excitement, float seconds) {
    applauding_ = onCooldown_ = true;
    const auto& clips = excitement == CrowdExcitement::High ? high : low;
    if (!clips.empty()) Play(clips[std::size_t(chance_.Range(0, int(clips.size()) - 1))], kVolume);
    currentFrame_ = kCheering.frameStart;
    Call(&Crowd::CalmDown, seconds);
    Call(&Crowd::Recover, kCooldown);
}

void Crowd::Play(Ref<AudioClip> clip, float volume) {
    if (!ActiveAndEnabled()) return;
    for (const Ref<AudioSource>& source : crowd) {
        source->spatialBlend = 0.5f;
        source->maxDistance = 100;
        source->SetClip(clip);
        source->volume = volume;
        source->Play();
    }
    level_ = volume;
}

void Crowd::Stop() {
    if (instance_) instance_->Call(&Crowd::FadeOut, 0.1, 0.1);
}

void Crowd::FadeOut() {
    level_ = std::max(0.f, level_ - 10 * Time::Delta());
    for (const Ref<AudioSource>& source : crowd) source->volume = level_;
    if (level_ == 0) CancelCalls(&Crowd::FadeOut);
}

void Crowd::Stir(float strength) {
    constexpr float kShocking = 0.9f;
    constexpr double kBetweenGasps = 8;  // seconds
    if (!instance_ || !instance_->murmur_) return;
    Crowd& crowd = *instance_;
    crowd.stirred_ = std::max(crowd.stirred_, Clamp01(strength));
    if (strength < kShocking || crowd.gasps.empty() || crowd.applauding_ || Time::Now() - crowd.gasped_ < kBetweenGasps)
        return;
    crowd.gasped_ = Time::Now();
    crowd.murmur_->PlayOnce(crowd.gasps[std::size_t(crowd.chance_.Range(0, int(crowd.gasps.size())))]);
}

// The murmur swells at once, and takes its time to calm down.
void Crowd::Murmur() {
    if (!murmur_) return;
    stirred_ = MoveTowards(stirred_, 0, Time::Delta() / 6);
    murmurs_ = MoveTowards(murmurs_, stirred_, 2.5f * Time::Delta());
    murmur_->volume = SharedLoudness::share * calm_ * (1 + 1.4f * murmurs_);
    murmur_->pitch = 1 + 0.06f * murmurs_;
}

void Crowd::OnAwake() {
    instance_ = this;
    murmur_ = Get<AudioSource>();
    calm_ = murmur_ ? murmur_->volume : 0;
    if (const Material* from = crowdSource ? crowdSource.Get() : Assets::Load<Material>("crowd"))
        crowdMaterial_ = &from->Copy();
}

void Crowd::OnStart() {
    if (!crowdMaterial_) return;
    for (MeshRenderer* renderer : GetTransform().Root().GetAll<MeshRenderer>(Where::Below))
        if (const Material* material = renderer->SharedMaterial(); material && material->Name().starts_with("crowd"))
            renderer->SetSharedMaterial(crowdMaterial_.Get());
}

void Crowd::OnUpdate() {
    FollowPause();
    Murmur();
    Sway();
}

void Crowd::FollowPause() {
    if (isPaused_ == UIPause::IsPaused()) return;
    isPaused_ = !isPaused_;
    for (const Ref<AudioSource>& source : crowd) {
        if (isPaused_) source->Pause();
        else source->Unpause();
    }
}

void Crowd::Sway() {
    const Animation& animation = applauding_ ? kCheering : kIdle;
    if (currentFrame_ == animation.frameEnd) direction_ = -1;
    if (currentFrame_ == animation.frameStart) direction_ = +1;
    currentFrame_ = std::clamp(currentFrame_ + animation.frameSpeed * Time::Delta() * float(direction_),
                               animation.frameStart, animation.frameEnd);
    if (!crowdMaterial_) return;
    const float frame = std::floor(currentFrame_);
    crowdMaterial_->Set(kFrame1, 1 - 0.1f * frame);
    crowdMaterial_->Set(kFrame2, 1 - 0.1f * (frame + 1));
    crowdMaterial_->Set(kFrame1Percent, frame - currentFrame_ + 1);
    crowdMaterial_->Set(kFrame2Percent, currentFrame_ - frame);
}

void Crowd::OnDestroy() {
    if (crowdMaterial_) Destroy(crowdMaterial_.Get());
}

void Crowd::Describe(Type<Crowd>& t) {
    t.Name("Crowd").Base<Behaviour>();
    t.Field("normal", &Crowd::normal);
    t.Field("high", &Crowd::high);
    t.Field("low", &Crowd::low);
    t.Field("gasps", &Crowd::gasps);
    t.Field("crowd", &Crowd::crowd);
    t.Field("crowdSource", &Crowd::crowdSource);
}

}  // namespace game
