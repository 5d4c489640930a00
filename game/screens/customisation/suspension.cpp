#include "game/screens/customisation/suspension.h"

#include <fmt/format.h>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/parts/axle_steering_rig.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/screens/customisation/axles.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

using Part = Reward_CustomSuspension;

// `least` at step -5, `usual` at 0, and `most` at 5; in between a mixture.
static float Lerp3(float least, float usual, float most, int step) {
    return Lerp(usual, step < 0 ? least : most, float(std::abs(step)) / 5);
}

void Part::OnAwake() {
    car_ = Truck();
    if (!car_) return;
    baseCom_ = car_->centerOfMassOffset;
    car_->fitted->onSuspensionBuilt.Add(this, &Part::OnSuspensionBuilt);
    car_->fitted->onShocksFitted.Add(this, &Part::ApplySavedDampingAndStiffness);
}

void Part::OnDisable() {
    SocialTruckReward::OnDisable();
    Destroy(comMarker_.Get());
    lifts_.Remove();
    flexTestActive_ = false;
}

void Part::ApplyPropertyChanges() {
    if (!car_) return;
    TuneJoints();
    // a truck that will get joints must not be posed: its joints rest where they are made
    if (car_->isUIPreview) ApplySavedPose();
    else if (car_->isInit) CaptureSettledPose();
    ApplyCentreOfMass();
    car_->UpdateSuspension();
}

// ---- Joints

void Part::OnSuspensionBuilt() {
    for (auto [axle, joint] : {std::pair(&front_, car_->cFront.Get()), std::pair(&back_, car_->cBack.Get())}) {
        axle->joint = joint;
        axle->travel = joint->Along(Joint::Y).drive;
        axle->roll = joint->About(Joint::X).drive;
        axle->anchor = GetTransform().PointToLocal(joint->WorldAnchor());
    }
    TuneJoints();
}

// Applied after each change of the shocks, since others bring their own spring and damper.
void Part::ApplySavedDampingAndStiffness() {
    if (front_.joint != car_->cFront.Get()) return;  // the joints are new, and this part is told of them in a moment
    for (Axle* axle : {&front_, &back_}) {
        if (!axle->joint) continue;
        const Drive fitted = axle->joint->Along(Joint::Y).drive;
        axle->travel.spring = fitted.spring;
        axle->travel.damper = fitted.damper;
    }
    TuneJoints();
}

void Part::TuneJoints() {
    car_->placement->frontAxleShift = Tune(front_, {frontSuspensionHeight, frontDamping, frontStiffness, frontAxleFlex}, 1);
    car_->placement->backAxleShift = Tune(back_, {backSuspensionHeight, backDamping, backStiffness, backAxleFlex}, -1);
}

Vec3 Part::Tune(const Axle& axle, Tuning steps, float outwards) {
    constexpr float kDamperPerStep = 1000;  // N s/m
    if (!axle.joint) return {};
    JointAxis travel = axle.joint->Along(Joint::Y), roll = axle.joint->About(Joint::X);
    travel.target = Lerp3(0.5f, 0, -0.3f, steps.height);
    travel.drive = {axle.travel.spring * Lerp3(0.3f, 1, 1.14f, steps.stiffness),
                    axle.travel.damper + kDamperPerStep * float(steps.damping),
                    axle.travel.maxForce * Lerp3(0.5f, 1, 1.2f, steps.stiffness)};
    const float stiffer = Lerp3(2, 1, 0.5f, steps.flex);
    roll.drive = {axle.roll.spring * stiffer, axle.roll.damper, axle.roll.maxForce * stiffer};
    axle.joint->SetAlong(Joint::Y, travel);
    axle.joint->SetAbout(Joint::X, roll);

    const float ahead = outwards * Lerp3(-0.3f, 0, 0.3f, axle.geometry.position);
    if (ahead != 0 || !axle.joint->AutoAnchor()) {
        axle.joint->SetAutoAnchor(false);
        axle.joint->SetConnectedAnchor(axle.anchor + Vec3{0, 0, ahead});
    }
    return {0, travel.target / axle.joint->GetTransform().WorldScale().y, ahead};
}

// ---- Width and weight

void Part::SetAxleGeometry(AxleGeometry front, AxleGeometry back) {
    front_.geometry = front;
    back_.geometry = back;
    ApplyAxleWidth();
    ApplyPropertyChanges();
}

void Part::ApplyAxleWidth() {
    if (!car_ || (front_.widthOnTruck == front_.geometry.width && back_.widthOnTruck == back_.geometry.width)) return;
    const auto widen = [](Axle& axle, const Component& body) {
        axle.widthOnTruck = axle.geometry.width;
        const float multiplier = 1 + 0.04f * float(axle.geometry.width);
        for (Wheel* wheel : body.GetAll<Wheel>(Where::Below, Inactive::Include)) wheel->shape->SetAxleWidth(multiplier);
        for (AxleSteeringRig* rig : body.GetAll<AxleSteeringRig>(Where::Below, Inactive::Include)) rig->SetWidth(multiplier);
        return multiplier;
    };
    car_->fitted->SetAxleTrack(widen(front_, *car_->truckRigidbodyFront), widen(back_, *car_->truckRigidbodyBack));
}

void Part::ApplyCentreOfMass() {
    constexpr float ComShiftPerStep = 0.1f;  // metres
    car_->centerOfMassOffset = baseCom_ + Vec3{0, float(comHeight), float(-comFwd)} * ComShiftPerStep;
    for (Body* body : {car_->chassis.Get(), car_->front.Get(), car_->back.Get()})
        if (body) body->SetCentreOfMass(car_->centerOfMassOffset);
    if (comMarker_) comMarker_->GetTransform().SetLocalPosition(car_->centerOfMassOffset);
}

void Part::ShowComMarker(bool shown) {
    if (shown && !comMarker_) comMarker_ = &Assets::Instantiate("Customisation/ComMarker", &GetTransform());
    if (!comMarker_ || !car_) return;
    ApplyCentreOfMass();
    comMarker_->SetActive(shown);
}

// ---- The pose at rest

static bool IsUsable(Vec3 position, Quat rotation) {
    constexpr float MaxAxleOffset = 3;  // metres
    const float square =
        rotation.x * rotation.x + rotation.y * rotation.y + rotation.z * rotation.z + rotation.w * rotation.w;
    return Length(position) <= MaxAxleOffset && std::abs(square - 1) < 0.01f;
}

void Part::OnDataLoaded() {
    const auto text = [](Vec3 p) { return fmt::format("({:.2f}, {:.2f}, {:.2f})", p.x, p.y, p.z); };
    const bool usable =
        IsUsable(frontTransformPosition, frontTransformRotation) && IsUsable(backTransformPosition, backTransformRotation);
    if (hasTransformSaved && !usable) {
        Log::Warning(fmt::format("[SUSPENSION] {0}: discarding saved pose out of range (front {1}, back {2}).",
                                 GetObject().Name(), text(frontTransformPosition), text(backTransformPosition)));
        hasTransformSaved = false;
    }
    SocialTruckReward::OnDataLoaded();
}

bool Part::ApplySavedPose() {
    if (!hasTransformSaved || !car_) return false;
    car_->truckRigidbodyFront->GetTransform().SetLocalPose(frontTransformPosition, frontTransformRotation);
    car_->truckRigidbodyBack->GetTransform().SetLocalPose(backTransformPosition, backTransformRotation);
    const Vec3 angles = GetTransform().EulerAngles();
    GetTransform().SetEulerAngles({chassisXRotation, angles.y, angles.z});
    return true;
}

void Part::CaptureSettledPose() {
    settleCapture_.Stop();
    if (ActiveAndEnabled()) settleCapture_ = StartRoutine(Settle());
    else SavePose();
}

Task<> Part::Settle() {
    constexpr int MaxSettleSteps = 60, StillStepsToSettle = 3;
    constexpr float SettledEpsilon = 0.0002f;  // metres
    float before = kInfinity;
    for (int step = 0, still = 0; step < MaxSettleSteps && still < StillStepsToSettle; step++) {
        co_await NextPhysicsStep();
        const float height = GetTransform().Position().y;
        still = std::abs(height - std::exchange(before, height)) < SettledEpsilon ? still + 1 : 0;
    }
    SavePose();
}

void Part::FlushPendingPoseCapture() {
    if (!settleCapture_.Running()) return;
    settleCapture_.Stop();
    SavePose();
}

void Part::SavePose() {
    if (!car_ || !car_->front || !car_->back || liftMove_.Running()) return;  // on the lifts it is not at rest
    const Transform &front = car_->front->GetTransform(), &back = car_->back->GetTransform();
    if (!IsUsable(front.LocalPosition(), front.LocalRotation()) || !IsUsable(back.LocalPosition(), back.LocalRotation()))
        return;
    chassisXRotation = GetTransform().EulerAngles().x;
    frontTransformPosition = front.LocalPosition(), frontTransformRotation = front.LocalRotation();
    backTransformPosition = back.LocalPosition(), backTransformRotation = back.LocalRotation();
    hasTransformSaved = true;
}

// ---- In the garage

void Part::ToggleSuspensionFlexTest() {
    flexTestActive_ = !flexTestActive_ && car_ && lifts_.Spawn(*car_);
    liftMove_.Stop();
    liftMove_ = StartRoutine(MoveLifts());
}

// Goes on while the lifts are up, since the player may move the wheels above them.
Task<> Part::MoveLifts() {
    while (lifts_.Move(flexTestActive_, float(Time::FixedStep()))) co_await NextPhysicsStep();
}

void Part::ResetSuspensionSettings() {
    frontSuspensionHeight = backSuspensionHeight = frontDamping = backDamping = 0;
    frontStiffness = backStiffness = frontAxleFlex = backAxleFlex = comHeight = comFwd = 0;
    hasTransformSaved = false;
    if (auto* axles = Get<Reward_Axle>(Where::Below, Inactive::Include)) axles->ResetGeometry();
    DirtyInspector();
    ApplyPropertyChanges();
}

void Part::CreateRows(RowParent rows) {
    const RangeOptions marked{.onSliderSelectionChange = [this](bool held) { ShowComMarker(held); }};
    MarkedRow("Front Suspension Height", "m_frontSuspensionHeight", rows);
    MarkedRow("Rear Suspension Height", "m_backSuspensionHeight", rows);
    MarkedRow("Front Damping", "m_frontDamping", rows);
    MarkedRow("Rear Damping", "m_backDamping", rows);
    MarkedRow("Front Stiffness", "m_frontStiffness", rows);
    MarkedRow("Rear Stiffness", "m_backStiffness", rows);
    MarkedRow("Front Axle Flex", "m_frontAxleFlex", rows);
    MarkedRow("Rear Axle Flex", "m_backAxleFlex", rows);
    MarkedRow("Center of Mass Height", "m_comHeight", rows, marked);
    MarkedRow("Center of Mass Position", "m_comFwd", rows, marked);
    Button(*this, "ResetSuspensionSettings", {"Reset Suspension", "Reset Suspension"}, rows);
}

void Reward_CustomSuspension::Describe(Type<Reward_CustomSuspension>& t) {
    using T = Reward_CustomSuspension;
    t.Name("Reward_CustomSuspension").Base<SocialTruckReward>();
    constexpr SliderRange kSteps{-5, 5}, kDamping{0, 15};
    t.Field("m_frontSuspensionHeight", &T::frontSuspensionHeight).With(Saveable{"frontSuspensionHeight"}, kSteps);
    t.Field("m_backSuspensionHeight", &T::backSuspensionHeight).With(Saveable{"backSuspensionHeight"}, kSteps);
    t.Field("m_frontDamping", &T::frontDamping).With(Saveable{"frontDamping"}, kDamping);
    t.Field("m_backDamping", &T::backDamping).With(Saveable{"backDamping"}, kDamping);
    t.Field("m_frontStiffness", &T::frontStiffness).With(Saveable{"frontStiffness"}, kSteps);
    t.Field("m_backStiffness", &T::backStiffness).With(Saveable{"backStiffness"}, kSteps);
    t.Field("m_frontAxleFlex", &T::frontAxleFlex).With(Saveable{"frontAxleFlex"}, kSteps);
    t.Field("m_backAxleFlex", &T::backAxleFlex).With(Saveable{"backAxleFlex"}, kSteps);
    t.Field("m_comHeight", &T::comHeight).With(Saveable{"comHeight"}, kSteps);
    t.Field("m_comFwd", &T::comFwd).With(Saveable{"comFwd"}, kSteps);
    t.Field("m_hasTransformSaved", &T::hasTransformSaved).With(Saveable{"hasTranformSaved"});
    t.Field("m_chassisXRotation", &T::chassisXRotation).With(Saveable{"chassisXRotation"}, SliderRange{0, 360});
    t.Field("m_frontTransformPosition", &T::frontTransformPosition).With(Saveable{"frontTransformPosition"});
    t.Field("m_frontTransformRotation", &T::frontTransformRotation).With(Saveable{"frontTransformRotation"});
    t.Field("m_backTransformPosition", &T::backTransformPosition).With(Saveable{"backTransformPosition"});
    t.Field("m_backTransformRotation", &T::backTransformRotation).With(Saveable{"backTransformRotation"});
    t.Method("ResetSuspensionSettings", &T::ResetSuspensionSettings);
}

}  // namespace game
