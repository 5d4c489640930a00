#include "game/driving/parts/cockpit.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/axis.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static TruckRoot* TruckOf(const Component& part) {
    TruckRoot* const above = part.Get<TruckRoot>(Where::Above);
    return above ? above : Generator::Trucks::playerTruck.Get();
}

// A Lerp that is equally fast at any frame rate.
static float Ease(float from, float to, float speed) {
    return Lerp(from, to, 1 - std::exp(-std::max(speed, 0.01f) * Time::Delta()));
}

// ---- The wheel

void SteeringWheelController::OnAwake() {
    if (!steeringWheel) steeringWheel = &GetTransform();
    restRotation_ = steeringWheel->LocalRotation();
    if (leftArrow) leftRenderer_ = leftArrow->Get<Renderer>(Where::Below);
    if (rightArrow) rightRenderer_ = rightArrow->Get<Renderer>(Where::Below);
}

void SteeringWheelController::OnLateUpdate() {
    if (!car_) car_ = TruckOf(*this);
    if (!car_ || !steeringWheel) return;
    const float turn = std::clamp(invertSteering ? -car_->steering : car_->steering, -1.f, 1.f);
    angle = Ease(angle, maxSteeringWheelRotation * turn, rotationSmoothSpeed);
    steeringWheel->SetLocalRotation(restRotation_ * Quat::AngleAxis(angle, AxisOr(rotationAxis, Vec3::Forward())));
    if (!animateArrows) return;
    Light(leftRenderer_.Get(), leftLit_, turn < -arrowThreshold);
    Light(rightRenderer_.Get(), rightLit_, turn > arrowThreshold);
}

void SteeringWheelController::Light(Renderer* arrow, bool& lit, bool wanted) const {
    if (std::exchange(lit, wanted) == wanted || !arrow) return;
    if (Material* look = (wanted ? arrowActiveMaterial : arrowNormalMaterial).Get()) arrow->SetSharedMaterial(look);
}

void SteeringWheelController::Describe(Type<SteeringWheelController>& t) {
    using T = SteeringWheelController;
    t.Name("SteeringWheelController").Base<Behaviour>();
    t.Field("steeringWheel", &T::steeringWheel);
    t.Field("maxSteeringWheelRotation", &T::maxSteeringWheelRotation);
    t.Field("rotationAxis", &T::rotationAxis);
    t.Field("rotationSmoothSpeed", &T::rotationSmoothSpeed);
    t.Field("invertSteering", &T::invertSteering);
    t.Field("leftArrow", &T::leftArrow);
    t.Field("rightArrow", &T::rightArrow);
    t.Field("arrowActiveMaterial", &T::arrowActiveMaterial);
    t.Field("arrowNormalMaterial", &T::arrowNormalMaterial);
    t.Field("animateArrows", &T::animateArrows);
    t.Field("arrowThreshold", &T::arrowThreshold);
}

// ---- Pedals

void IndividualPedalController::OnAwake() { restRotation_ = GetTransform().LocalRotation(); }

void IndividualPedalController::OnLateUpdate() {
    if (!car_) car_ = TruckOf(*this);
    if (!car_) return;
    const Pedals& pedals = car_->pedals;
    travel_ = Ease(travel_, Clamp01(pedalType == PedalType::Accelerator ? pedals.throttle : pedals.braking), smoothSpeed);
    const float angle = travel_ * (invertRotation ? -maxRotationAngle : maxRotationAngle);
    GetTransform().SetLocalRotation(restRotation_ * Quat::AngleAxis(angle, AxisOr(rotationAxis, Vec3::Right())));
}

void Describe(Type<PedalType>& t) {
    t.Name("PedalType");
    t.Value("Accelerator", PedalType::Accelerator).Value("Brake", PedalType::Brake).Value("Reverse", PedalType::Reverse);
}

void IndividualPedalController::Describe(Type<IndividualPedalController>& t) {
    using T = IndividualPedalController;
    t.Name("IndividualPedalController").Base<Behaviour>();
    t.Field("pedalType", &T::pedalType);
    t.Field("maxRotationAngle", &T::maxRotationAngle);
    t.Field("rotationAxis", &T::rotationAxis);
    t.Field("smoothSpeed", &T::smoothSpeed);
    t.Field("invertRotation", &T::invertRotation);
}

// ---- Arms

void DriverSleeve::OnAwake() {
    elbow_ = GetTransform().LocalPosition();
    for (Transform* sibling : GetTransform().Parent()->Children())
        if (sibling->Name() == "SteeringWheel") wheel_ = sibling;
}

void DriverSleeve::OnLateUpdate() {
    constexpr Vec3 kWrist{0.113f, 0.064f, -0.062f};  // on the wheel: see content/Body/gloves.part
    if (!wheel_) return;
    const Vec3 hand = wheel_->LocalPosition() + wheel_->LocalRotation() * (kWrist * Vec3{elbow_.x < 0 ? -1.f : 1.f, 1, 1});
    GetTransform().SetLocalPose(hand, Quat::Look(elbow_ - hand));
}

void DriverSleeve::Describe(Type<DriverSleeve>& t) { t.Name("DriverSleeve").Base<Behaviour>(); }

// ---- Under the bonnet

void WindscreenCowl::OnAwake() {
    // Slopes, in metres down for each metre ahead: of the line of sight over the cowl's far edge, and over the dashboard's.
    constexpr float kOwnEdge = 0.23f, kDashboard = 0.3f;
    constexpr float kAhead = 1.34f;  // metres to the dashboard's far edge
    constexpr float kFrame = 0.02f;  // panes reach below their frame by this slope
    constexpr float kMiddle = 0.3f;  // metres to both sides: the corners of a windscreen are nearer
    const Transform& eyes = *GetTransform().Parent()->Parent();
    const Transform* const glass = eyes.Parent()->Find("Glass");
    const MeshFilter* const panes = glass ? glass->Get<MeshFilter>() : nullptr;
    float steepest = 0;  // look through the windscreen; 0: there is none ahead
    if (panes && panes->SharedMesh())
        for (const Vec3 point : panes->SharedMesh()->Data().points) {
            const Vec3 seen = eyes.PointToLocal(glass->PointToWorld(point));
            if (seen.z > 0 && std::fabs(seen.x) < kMiddle) steepest = std::max(steepest, -seen.y / seen.z);
        }
    const float lowest = steepest - kFrame;
    if (steepest == 0 || lowest > kDashboard) return GetObject().SetActive(false);
    GetTransform().SetLocalPosition({0, -std::max(lowest - kOwnEdge, 0.f) * kAhead, 0});
}

void WindscreenCowl::Describe(Type<WindscreenCowl>& t) { t.Name("WindscreenCowl").Base<Behaviour>(); }

// ---- A seat without a cab

void OpenSeat::OnAwake() {
    for (Transform* child : GetTransform().Children())
        if (child->Name() == "Dashboard" && !child->GetObject().ActiveSelf()) dashboard_ = &child->GetObject();
    SetEnabled(bool(dashboard_));
}

void OpenSeat::OnLateUpdate() {
    const CameraBase* const camera = Generator::Cameras::CurrentCamera();
    const bool seated = camera && camera->GetTransform().IsUnder(GetTransform());
    if (dashboard_ && dashboard_->ActiveSelf() != seated) dashboard_->SetActive(seated);
}

void OpenSeat::Describe(Type<OpenSeat>& t) { t.Name("OpenSeat").Base<Behaviour>(); }

}  // namespace game
