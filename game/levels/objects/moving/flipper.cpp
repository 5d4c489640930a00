#include "game/levels/objects/moving/flipper.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/levels/objects/data_component.h"

namespace game {

using Flipper = ObstacleFlipperController;

void Flipper::OnStart() {
    CaptureRest();
    afterRun_.Do([this] { Reset(); });
}

void Flipper::CaptureRest() {
    if (!flipperObject) {
        Log::Warning("[ObstacleFlipperController] No flipper object assigned, using self", this);
        flipperObject = &GetTransform();
    }
    if (!rest_) rest_ = {flipperObject->LocalPosition(), flipperObject->LocalScale(), flipperObject->LocalRotation()};
}

void Flipper::Reset() {
    CaptureRest();
    PoseAt(0);
    previousNormalizedTime_ = 0;
}

float Flipper::Share() const {
    const float cycles = animationDuration > 0 ? currentTime_ / animationDuration : 0;
    return Clamp01(loopAnimation ? cycles - std::floor(cycles) : cycles);
}

void Flipper::PoseAt(float clock) {
    if (!rest_) return;
    currentTime_ = clock;
    const float value = animationCurve.At(Share()) * animationYScale;
    const auto sign = [](float of) { return float((of > 0) - (of < 0)); };
    const Vec3 offset = Vec3{sign(animationAxis.x), sign(animationAxis.y), sign(animationAxis.z)} * value;
    switch (curveApplicationMode) {
        using enum CurveApplicationMode;
        case Position: return flipperObject->SetLocalPosition(rest_->position + offset);
        case Rotation: return flipperObject->SetLocalRotation(rest_->rotation * Quat::AngleAxis(value, animationAxis));
        case Scale: return flipperObject->SetLocalScale(rest_->scale + offset);
    }
}

void Flipper::PreviewUpdate() { PoseAt(currentTime_ + Time::UnscaledDelta()); }

void Flipper::OnUpdate() {
    if (Time::Delta() == 0) return;
    PoseAt(currentTime_ + Time::Delta());
    const float now = Share(), before = std::exchange(previousNormalizedTime_, now);
    if ((now < before || before < impulseTiming) && now >= impulseTiming) Throw();
}

void Flipper::OnTriggerEnter(Collider& other) {
    if (Body* body = other.AttachedBody()) collidingBodies_.Enter(*body, other);
}

void Flipper::Throw() {
    if (flipperCollider) {
        flipperCollider->SetEnabled(false);
        Call(&Flipper::SolidAgain, 0.2);
    }
    const Vec3 impulse = Normalise(impulseDirection) * impulseForce;
    collidingBodies_.ForEach([&](Body& body) { body.AddForce(impulse, Push::Impulse); });
}

void Flipper::SolidAgain() {
    if (flipperCollider) flipperCollider->SetEnabled(true);
}

void Describe(Type<CurveApplicationMode>& t) {
    using enum CurveApplicationMode;
    t.Name("CurveApplicationMode").Value("Position", Position).Value("Rotation", Rotation).Value("Scale", Scale);
}

void Flipper::Describe(Type<Flipper>& t) {
    t.Name("ObstacleFlipperController").Base<Behaviour>();
    t.Field("flipperObject", &Flipper::flipperObject);
    t.Field("flipperCollider", &Flipper::flipperCollider);
    t.Field("curveApplicationMode", &Flipper::curveApplicationMode);
    t.Field("animationCurve", &Flipper::animationCurve);
    t.Field("animationDuration", &Flipper::animationDuration);
    t.Field("animationAxis", &Flipper::animationAxis);
    t.Field("animationYScale", &Flipper::animationYScale);
    t.Field("loopAnimation", &Flipper::loopAnimation);
    t.Field("impulseForce", &Flipper::impulseForce);
    t.Field("impulseDirection", &Flipper::impulseDirection);
    t.Field("impulseTiming", &Flipper::impulseTiming);
}

void ObstacleFlipperData::ApplyPropertyChanges() {
    if (!CheckArgument(flipper, "m_flipper", this)) return;
    flipper->animationDuration = interval;
    flipper->impulseForce = flipForce * 1000;
    flipper->Reset();
}

void ObstacleFlipperData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Flip Force", "m_flipForce", 10, 50, parent);
    RangeProperty(*this, "Interval", "m_interval", 1, 10, parent);
    AddPreviewButtons(parent);
}

void ObstacleFlipperData::Describe(Type<ObstacleFlipperData>& t) {
    t.Name("VYRGames.RuntimeEditor.ObstacleFlipperData")
        .Base<PreviewedData>()
        .With(InspectableGroupingAttribute{"Obstacle"});
    t.Field("m_flipForce", &ObstacleFlipperData::flipForce).With(Saveable{"flipForce"});
    t.Field("m_interval", &ObstacleFlipperData::interval).With(Saveable{"delay"});
    t.Field("m_flipper", &ObstacleFlipperData::flipper);
}

}  // namespace game
