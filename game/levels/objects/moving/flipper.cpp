#include "game/levels/objects/moving/flipper.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/editor/inspector/help.h"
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
    if (rest_) return;
    rest_ = {flipperObject->LocalPosition(), flipperObject->LocalScale(), flipperObject->LocalRotation()};
    Body* const body = flipperObject->Get<Body>();
    pushing_ = body && body->Kinematic() ? body : nullptr;
}

void Flipper::Reset() {
    CaptureRest();
    PoseAt(start * animationDuration);
    previousNormalizedTime_ = start;
}

float Flipper::ShareAt(float clock) const {
    const float cycles = animationDuration > 0 ? clock / animationDuration : 0;
    return Clamp01(loopAnimation ? cycles - std::floor(cycles) : cycles);
}

Flipper::Place Flipper::PlaceAt(float clock) const {
    const float value = animationCurve.At(ShareAt(clock)) * animationYScale;
    const auto sign = [](float of) { return float((of > 0) - (of < 0)); };
    const Vec3 offset = Vec3{sign(animationAxis.x), sign(animationAxis.y), sign(animationAxis.z)} * value;
    Place now = *rest_;
    switch (curveApplicationMode) {
        using enum CurveApplicationMode;
        case Position: now.position += offset; break;
        case Rotation: now.rotation = now.rotation * Quat::AngleAxis(value, animationAxis); break;
        case Scale: now.scale += offset; break;
    }
    return now;
}

void Flipper::PoseAt(float clock) {
    if (!rest_) return;
    currentTime_ = clock;
    const Place now = PlaceAt(clock);
    flipperObject->SetLocalPose(now.position, now.rotation);
    flipperObject->SetLocalScale(now.scale);
}

// Moves the part in physics steps and not in frames, or things on it would be jerked whenever a frame is late.
void Flipper::OnPhysics() {
    if (!pushing_ || !rest_) return;
    currentTime_ += float(Time::FixedStep());
    const Place next = PlaceAt(currentTime_);
    const Transform* const parent = flipperObject->Parent();
    if (!parent) return pushing_->MoveTo(next.position, next.rotation);
    pushing_->MoveTo(parent->PointToWorld(next.position), parent->Rotation() * next.rotation);
}

void Flipper::PreviewUpdate() { PoseAt(currentTime_ + Time::UnscaledDelta()); }

void Flipper::OnUpdate() {
    if (Time::Delta() == 0) return;
    if (!pushing_) PoseAt(currentTime_ + Time::Delta());
    const float now = ShareAt(currentTime_), before = std::exchange(previousNormalizedTime_, now);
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
    t.Field("start", &Flipper::start);
}

void MachineData::ApplyPropertyChanges() {
    if (!CheckArgument(machine, "m_machine", this)) return;
    machine->animationDuration = interval;
    machine->start = start;
    machine->Reset();
}

void MachineData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Interval", "m_interval", 1, 20, parent);
    RangeProperty(*this, "Start", "m_start", 0, 1, parent);
    AddPreviewButtons(parent);
}

void MachineData::Describe(Type<MachineData>& t) {
    t.Name("MachineData").Base<PreviewedData>().With(InspectableGroupingAttribute{"Obstacle"});
    t.Field("m_interval", &MachineData::interval).With(Saveable{"interval"});
    t.Field("m_start", &MachineData::start)
        .With(Saveable{"start"}, InspectableHelpAttribute{"How far it is on its way when a run begins"});
    t.Field("m_machine", &MachineData::machine);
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
