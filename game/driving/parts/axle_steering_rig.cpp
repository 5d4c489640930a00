#include "game/driving/parts/axle_steering_rig.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"
#include "game/driving/parts/axis.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void AxleSteeringRig::OnAwake() {
    WireWheels(leftWheel.Get(), rightWheel.Get());
    static const Property _AxleSlot{"_AxleSlot"};
    for (const auto& [target, slot] : colorSlots) {
        if (!target) continue;
        Values own = target->Overrides(0);
        own.Set(_AxleSlot, float(slot));
        target->SetOverrides(own, 0);
    }
}

void AxleSteeringRig::WireWheels(Wheel* left, Wheel* right) {
    leftWheel = left;
    rightWheel = right;
    if (!left || !right) return;
    for (SteeredPart& part : parts) {
        if (!part.target) continue;
        const auto away = [&](const Wheel* wheel) {
            return Distance(part.target->Position(), wheel->GetTransform().Position());
        };
        part.side = away(right) < away(left) ? SteerSide::Right : SteerSide::Left;
    }
}

Transform* AxleSteeringRig::RearAxle(const Transform& truck) {
    const auto rigs = truck.GetAll<AxleSteeringRig>(Where::Below);
    const auto last = std::ranges::min_element(
        rigs, {}, [&](const AxleSteeringRig* rig) { return truck.PointToLocal(rig->GetTransform().Position()).z; });
    return last == rigs.end() ? nullptr : &(*last)->GetTransform();
}

// ---- Width

Vec3 AxleSteeringRig::Widened(Vec3 position) const {
    const Vec3 along = AxisOr(widthAxis, Vec3::Right());
    return position + along * ((widthMultiplier_ - 1) * Dot(along, position));
}

void AxleSteeringRig::SetWidth(float multiplier) {
    if (!std::exchange(widthRestCaptured_, true)) {
        const auto rest = [](const Ref<Transform>& part) {
            return part ? Rest{part->LocalPosition(), part->LocalScale()} : Rest{};
        };
        for (const auto& part : housingParts) housingRest_.push_back(rest(part));
        for (const auto& part : widthParts) widthRest_.push_back(rest(part));
        CaptureSteeredRest();
    }
    widthMultiplier_ = multiplier;
    const Vec3 along = AxisOr(widthAxis, Vec3::Right());
    const Vec3 stretch = Vec3::One() + Vec3{std::abs(along.x), std::abs(along.y), std::abs(along.z)} * (multiplier - 1);
    for (size_t i = 0; i < housingRest_.size(); i++) {
        if (!housingParts[i]) continue;
        housingParts[i]->SetLocalPosition(Widened(housingRest_[i].position));
        housingParts[i]->SetLocalScale(housingRest_[i].scale * stretch);
    }
    for (size_t i = 0; i < widthRest_.size(); i++)
        if (widthParts[i]) widthParts[i]->SetLocalPosition(Widened(widthRest_[i].position));
}

// ---- Steering

void AxleSteeringRig::CaptureSteeredRest() {
    for (SteeredPart& part : parts) {
        if (!part.target || std::exchange(part.restCaptured, true)) continue;
        part.restRotation = part.target->LocalRotation();
        part.restPosition = part.target->LocalPosition();
    }
}

void AxleSteeringRig::OnLateUpdate() {
    const auto follow = [&](float& shown, const Wheel* wheel) {
        const float angle =
            wheel ? wheel->maxSteeringAngle * std::clamp(wheel->steering, wheel->minSteering, wheel->maxSteering) : 0;
        shown = followSpeed > 0 ? MoveTowards(shown, angle, followSpeed * Time::Delta()) : angle;
    };
    follow(leftAngle_, leftWheel.Get());
    follow(rightAngle_, rightWheel.Get());
    CaptureSteeredRest();
    for (const SteeredPart& part : parts)
        if (part.target) Place(part);
}

void AxleSteeringRig::Place(const SteeredPart& part) const {
    const float angle = part.side == SteerSide::Right ? rightAngle_ : leftAngle_;
    part.target->SetLocalRotation(part.restRotation *
                                  Quat::AngleAxis(angle * part.angleScale, AxisOr(part.localAxis, Vec3::Up())));
    if (part.slideRadius == 0) return;
    const Vec3 slide = AxisOr(part.slideAxis, {}) * (std::sin(angle * kRadians) * part.slideRadius);
    part.target->SetLocalPosition(Widened(part.restPosition) + slide);
}

void Describe(Type<SteerSide>& t) { t.Name("SteerSide").Value("Left", SteerSide::Left).Value("Right", SteerSide::Right); }

void AxleSteeringRig::ColorSlot::Describe(Type<ColorSlot>& t) {
    t.Name("AxleSteeringRig+ColorSlot");
    t.Field("target", &ColorSlot::target);
    t.Field("slot", &ColorSlot::slot);
}

void AxleSteeringRig::SteeredPart::Describe(Type<SteeredPart>& t) {
    t.Name("AxleSteeringRig+SteeredPart");
    t.Field("target", &SteeredPart::target);
    t.Field("side", &SteeredPart::side);
    t.Field("angleScale", &SteeredPart::angleScale);
    t.Field("localAxis", &SteeredPart::localAxis);
    t.Field("slideRadius", &SteeredPart::slideRadius);
    t.Field("slideAxis", &SteeredPart::slideAxis);
}

void AxleSteeringRig::Describe(Type<AxleSteeringRig>& t) {
    t.Name("AxleSteeringRig").Base<Behaviour>();
    t.Field("colorSlots", &AxleSteeringRig::colorSlots);
    t.Field("housingParts", &AxleSteeringRig::housingParts);
    t.Field("widthParts", &AxleSteeringRig::widthParts);
    t.Field("widthAxis", &AxleSteeringRig::widthAxis);
    t.Field("leftWheel", &AxleSteeringRig::leftWheel);
    t.Field("rightWheel", &AxleSteeringRig::rightWheel);
    t.Field("parts", &AxleSteeringRig::parts);
    t.Field("followSpeed", &AxleSteeringRig::followSpeed);
    t.Method("SetWidth", &AxleSteeringRig::SetWidth).Takes({"multiplier"});
}

}  // namespace game
