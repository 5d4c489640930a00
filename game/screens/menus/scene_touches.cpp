#include "game/screens/menus/scene_touches.h"

#include <algorithm>

#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/scene/animation.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

// ---- Pictures

void AnimateUV::OnStart() {
    if (playOnStart) Play(0);
}

void AnimateUV::Play(int animation) {
    if (!target || animation < 0 || animation >= std::ssize(animations)) return;
    current_ = animations[std::size_t(animation)];
    current_.frameTime.resize(current_.frame.size());
    if (!current_.frame.empty()) Show(0);
}

void AnimateUV::OnUpdate() {
    if (!target || current_.frame.empty() || Time::Now() - lastChange_ < current_.frameTime[currentFrame_]) return;
    Show((currentFrame_ + 1) % current_.frame.size());
}

void AnimateUV::Show(std::size_t frame) {
    static const Property _MainTex_ST{"_MainTex_ST"};
    const Vec4 place = target->Get(_MainTex_ST, Vec4{1, 1, 0, 0});
    target->Set(_MainTex_ST, Vec4{place.x, place.y, 0, current_.frame[frame]});
    currentFrame_ = frame;
    lastChange_ = Time::Now();
}

void RepalcementShader::OnAwake() {
    if (Camera* camera = Get<Camera>()) camera->SetReplacement(shader.Get(), replacementTag);
}

// ---- Sounds

void AudioStartLoopEnd::OnAwake() {
    const auto sourceOf = [this](const Ref<AudioClip>& clip) {
        AudioSource& source = GetObject().Add<AudioSource>();
        source.SetClip(clip);
        return &source;
    };
    audioSourceStart_ = sourceOf(start);
    audioSourceLoop_ = sourceOf(loop);
    audioSourceEnd_ = sourceOf(end);
    audioSourceLoop_->loop = true;
}

void AudioStartLoopEnd::Play() {
    if (audioSourceLoop_->IsPlaying()) return;
    audioSourceEnd_->Stop();
    if (!audioSourceStart_->IsPlaying()) audioSourceStart_->Play();
}

void AudioStartLoopEnd::OnUpdate() {
    constexpr float kHandOver = 0.95f;  // the share of the first sound after which the loop begins
    if (!audioSourceStart_->IsPlaying() || audioSourceLoop_->IsPlaying()) return;
    if (audioSourceStart_->Time() >= kHandOver * start->Length()) audioSourceLoop_->Play();
}

void AudioStartLoopEnd::Stop() {
    if (audioSourceEnd_->IsPlaying() || !(audioSourceStart_->IsPlaying() || audioSourceLoop_->IsPlaying())) return;
    audioSourceEnd_->Play();
    audioSourceStart_->Stop();
    audioSourceLoop_->Stop();
}

// ---- Clips

void AnimationRandomizer::OnStart() {
    Animation* const animation = Get<Animation>();
    if (!animation) return;
    const auto strongest = std::ranges::max_element(animation->clips, {},
                                                    [](const auto& each) { return std::pair(each.playing, each.weight); });
    if (strongest == animation->clips.end() || !strongest->playing || !strongest->clip) return;
    strongest->time = strongest->clip->Length() * (forcedOffset ? normalizedTimeOffset : Random::Shared().Range(0.f, 1.f));
}

void AnimatorRandomizer::OnStart() {
    Animator* const animator = Get<Animator>();
    if (animator && animator->HasStates()) animator->Play(animator->Current(), Random::Shared().Range(0.f, 1.f));
}

void AnimateUV::AnimateUVAnimation::Describe(Type<AnimateUVAnimation>& t) {
    t.Name("AnimateUVAnimation");
    t.Field("frame", &AnimateUVAnimation::frame);
    t.Field("frameTime", &AnimateUVAnimation::frameTime);
}

void AnimateUV::Describe(Type<AnimateUV>& t) {
    t.Name("AnimateUV").Base<Behaviour>();
    t.Field("playOnStart", &AnimateUV::playOnStart);
    t.Field("animations", &AnimateUV::animations);
    t.Field("target", &AnimateUV::target);
}

void AudioStartLoopEnd::Describe(Type<AudioStartLoopEnd>& t) {
    t.Name("AudioStartLoopEnd").Base<Behaviour>();
    t.Field("start", &AudioStartLoopEnd::start);
    t.Field("loop", &AudioStartLoopEnd::loop);
    t.Field("end", &AudioStartLoopEnd::end);
    t.Method("Play", &AudioStartLoopEnd::Play);
    t.Method("Stop", &AudioStartLoopEnd::Stop);
}

void AnimationRandomizer::Describe(Type<AnimationRandomizer>& t) {
    t.Name("AnimationRandomizer").Base<Behaviour>();
    t.Field("forcedOffset", &AnimationRandomizer::forcedOffset);
    t.Field("normalizedTimeOffset", &AnimationRandomizer::normalizedTimeOffset);
}

void AnimatorRandomizer::Describe(Type<AnimatorRandomizer>& t) { t.Name("AnimatorRandomizer").Base<Behaviour>(); }

void RepalcementShader::Describe(Type<RepalcementShader>& t) {
    t.Name("RepalcementShader").Base<Behaviour>();
    t.Field("shader", &RepalcementShader::shader);
    t.Field("replacementTag", &RepalcementShader::replacementTag);
}

}  // namespace game
