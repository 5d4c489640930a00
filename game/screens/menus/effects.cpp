#include "game/screens/menus/effects.h"

#include <cmath>
#include <numbers>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/part.h"
#include "game/driving/hud/signs.h"

using namespace engine;

namespace game {

// ---- FadePulse

void FadePulse::Setup(Colour from, Colour to, float smallScale, float largeScale) {
    fromColor = from;
    toColor = to;
    fromScale = smallScale;
    toScale = largeScale;
}

void FadePulse::OnEnable() {
    fadeIn_ = false;
    fadeOut_ = true;
}

void FadePulse::OnUpdate() {
    if (std::exchange(fadeIn_, false)) StartHalf(true);
    else if (std::exchange(fadeOut_, false)) StartHalf(false);
}

void FadePulse::StartHalf(bool bright) {
    if (!root_) root_ = GetObject().Get<ui::sprite::Part>(Where::Below);
    if (!root_) return;
    const ui::TweenOptions to{.seconds = durationTo, .ease = ui::Ease::Linear, .delay = delayTo};
    const ui::TweenOptions from{.seconds = durationFrom, .ease = ui::Ease::Linear, .delay = delayFrom};
    ui::Animate(
        *this, bright ? fromColor : root_->GetColour(), bright ? toColor : fromColor, bright ? to : from,
        [this](Colour colour) {
            if (root_) root_->SetColour(colour);
        },
        [this, bright] { (bright ? fadeOut_ : fadeIn_) = true; });
    ui::ScaleTo(GetTransform(), Vec3::One() * (bright ? toScale : fromScale), to);
}

void FadePulse::OnDisable() {
    fadeIn_ = fadeOut_ = false;
    ui::StopTweens(*this);
    if (root_) root_->SetColour(fromColor);
    GetTransform().SetLocalScale(Vec3::One() * fromScale);
}

void FadePulse::Describe(Type<FadePulse>& t) {
    t.Name("FadePulse").Base<Behaviour>();
    t.Field("fromColor", &FadePulse::fromColor);
    t.Field("toColor", &FadePulse::toColor);
    t.Field("durationFrom", &FadePulse::durationFrom);
    t.Field("durationTo", &FadePulse::durationTo);
    t.Field("delayFrom", &FadePulse::delayFrom);
    t.Field("delayTo", &FadePulse::delayTo);
    t.Field("fromScale", &FadePulse::fromScale);
    t.Field("toScale", &FadePulse::toScale);
}

// ---- FadeInOut

void FadeInOut::FadeInThenOut() {
    const auto setAlpha = [this](float alpha) { SetAlpha(alpha); };
    fade_.Stop();
    fade_ = ui::Animate(*this, 0.f, 1.f, {.seconds = fadeInDuration, .ease = ui::Ease::Linear}, setAlpha, [this, setAlpha] {
        fade_ = ui::Animate(*this, 1.f, 0.f,
                            {.seconds = fadeOutDuration, .ease = ui::Ease::Linear, .delay = delayBetweenFades}, setAlpha);
    });
}

void FadeInOut::SetAlpha(float alpha) {
    if (tmpText) tmpText->colour.a = alpha;
}

void FadeInOut::Describe(Type<FadeInOut>& t) {
    t.Name("FadeInOut").Base<Behaviour>();
    t.Field("tmpText", &FadeInOut::tmpText);
    t.Field("fadeInDuration", &FadeInOut::fadeInDuration);
    t.Field("fadeOutDuration", &FadeInOut::fadeOutDuration);
    t.Field("delayBetweenFades", &FadeInOut::delayBetweenFades);
    t.Method("FadeInThenOut", &FadeInOut::FadeInThenOut);
}

// ---- ScaleInOut

static constexpr ui::TweenOptions kSpring{.seconds = 0.5f, .ease = ui::Ease::InOutElastic, .delay = 0.5f};

Task<> ScaleInOut::Begin() {
    co_await GameSeconds(1);
    ScaleOut();
}

// The tween lives on the object, which may outlast this component, so it holds that weakly.
void ScaleInOut::ScaleIn() {
    ui::ScaleTo(GetTransform(), Vec3::One() * scaleInSize, kSpring, [self = Ref<ScaleInOut>(this)] {
        if (self) self->ScaleOut();
    });
}

void ScaleInOut::ScaleOut() {
    ui::ScaleTo(GetTransform(), Vec3::One() * scaleOutSize, kSpring, [self = Ref<ScaleInOut>(this)] {
        if (self) self->ScaleIn();
    });
}

void ScaleInOut::Describe(Type<ScaleInOut>& t) {
    t.Name("ScaleInOut").Base<Behaviour>();
    t.Field("scaleInSize", &ScaleInOut::scaleInSize);
    t.Field("scaleOutSize", &ScaleInOut::scaleOutSize);
}

// ---- FillScreen

void FillScreen::OnStart() {
    const Camera* camera = UICameraOrtho::Instance().GetObject().Get<Camera>();
    if (!camera) return;
    const float distance = camera->Near() + 0.01f;
    const float height = 2 * distance * std::tan(camera->FieldOfView() * std::numbers::pi_v<float> / 360);
    GetTransform().SetPosition(camera->GetTransform().Position() + camera->GetTransform().Forward() * distance);
    GetTransform().SetLocalScale({height * camera->Aspect(), height, 0});
}

void FillScreen::Describe(Type<FillScreen>& t) { t.Name("FillScreen").Base<Behaviour>(); }

}  // namespace game
