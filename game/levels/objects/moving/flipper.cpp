#include "game/levels/objects/moving/flipper.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/levels/objects/data_component.h"

namespace game {

using Flipper = ObstacleFlipperController;

void Flipper::OnStart() {
    CaptureRest();
    afterRun.Do([this] { Reset(); });
}

void Flipper::CaptureRest() {
    if (!flipperObject) {
        Log::Warning("[ObstacleFlipperController] No flipper object assigned, using self", this);
        flipperObject = &GetTransform();
    }
    if (!_rest) _rest = {flipperObject->LocalPosition(), flipperObject->LocalScale(), flipperObject->LocalRotation()};
}

void Flipper::Reset() {
    CaptureRest();
    PoseAt(0);
    _previousNormalizedTime = 0;
}

float Flipper::Share() const {
    const float cycles = animationDuration > 0 ? _currentTime / animationDuration : 0;
    return Clamp01(loopAnimation ? cycles - std::floor(cycles) : cycles);
}

void Flipper::PoseAt(float clock) {
    if (!_rest) return;
    _currentTime = clock;
    const float value = animationCurve.At(Share()) * animationYScale;
    const auto sign = [](float of) { return float((of > 0) - (of < 0)); };
    const Vec3 offset = Vec3{sign(animationAxis.x), sign(animationAxis.y), sign(animationAxis.z)} * value;
    switch (curveApplicationMode) {
        using enum CurveApplicationMode;
        case Position: return flipperObject->SetLocalPosition(_rest->position + offset);
        case Rotation: return flipperObject->SetLocalRotation(_rest->rotation * Quat::AngleAxis(value, animationAxis));
        case Scale: return flipperObject->SetLocalScale(_rest->scale + offset);
    }
}

void Flipper::PreviewUpdate() { PoseAt(_currentTime + Time::UnscaledDelta()); }

void Flipper::OnUpdate() {
    if (Time::Delta() == 0) return;
    PoseAt(_currentTime + Time::Delta());
    const float now = Share(), before = std::exchange(_previousNormalizedTime, now);
    if ((now < before || before < impulseTiming) && now >= impulseTiming) Throw();
}

void Flipper::OnTriggerEnter(Collider& other) {
    if (Body* body = other.AttachedBody()) _collidingBodies.Enter(*body, other);
}

void Flipper::Throw() {
    if (flipperCollider) {
        flipperCollider->SetEnabled(false);
        Call(&Flipper::SolidAgain, 0.2);
    }
    const Vec3 impulse = Normalise(impulseDirection) * impulseForce;
    _collidingBodies.ForEach([&](Body& body) { body.AddForce(impulse, Push::Impulse); });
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

}  // namespace game

namespace VYRGames::RuntimeEditor {

void ObstacleFlipperData::ApplyPropertyChanges() {
    if (!CheckArgument(m_flipper, "m_flipper", this)) return;
    m_flipper->animationDuration = m_interval;
    m_flipper->impulseForce = m_flipForce * 1000;
    m_flipper->Reset();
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
    t.Field("m_flipForce", &ObstacleFlipperData::m_flipForce).With(Saveable{"flipForce"});
    t.Field("m_interval", &ObstacleFlipperData::m_interval).With(Saveable{"delay"});
    t.Field("m_flipper", &ObstacleFlipperData::m_flipper);
}

}  // namespace VYRGames::RuntimeEditor
