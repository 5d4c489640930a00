#include "game/screens/customisation/flag_pole.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/cloth.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/render/skinned.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

static constexpr float kHeight = 1.3f;     // metres
static constexpr float kBreakForce = 400;  // newtons, which hard crashes reach and landings don't

void FlagPole::OnAwake() {
    restParent_ = GetTransform().Parent();
    restLocalPos_ = GetTransform().LocalPosition();
    restLocalRot_ = GetTransform().LocalRotation();
    PinCloth();
}

void FlagPole::OnUpdate() {
    Blow();
    if (joint_ && !truckBody_) Reset();  // the truck is no longer driven, but only shown
}

// ---- The cloth

void FlagPole::PinCloth() const {
    Cloth& sheet = *cloth->Get<Cloth>();
    const std::span<float> reach = sheet.Reach();
    const std::vector<Vec3>& points = cloth->SharedMesh()->Data().points;
    for (std::size_t i = 0; i < reach.size(); i++)
        if (std::abs(points[i].z) < 0.01f) reach[i] = 0;
    sheet.settings = {.gravity = 5, .damping = 0.3f, .bend = 0.1f, .carried = 0.75f};
    sheet.plane = &GetTransform();  // the cloth lies on the metal around the pole, and not in it
}

// Some are on inactive objects, so that nothing but flags feels them.
void FlagPole::LayOver(const TruckRoot& truck) const {
    std::vector<Ref<CapsuleCollider>> padding;
    for (CapsuleCollider* capsule : truck.GetAll<CapsuleCollider>(Where::Below, Inactive::Include))
        if (capsule->GetObject().Tag() == "FlagCollider") padding.emplace_back(capsule);
    if (!padding.empty()) cloth->Get<Cloth>()->capsules = std::move(padding);
}

// A breeze from ahead, or a truck that stands would show nothing of its flags. The faster it goes, the wilder they beat.
void FlagPole::Blow() const {
    const float speed = truckBody_ ? std::min(Length(truckBody_->Velocity()), 20.f) : 0;
    const float time = float(std::fmod(Time::Now(), 1000)) + restLocalPos_.x;
    const float flutter = std::sin(time * 7) + 0.6f * std::sin(time * 17.3f);
    const Vec3 wind{flutter * (3.5f + 1.5f * speed), 0, -14};
    cloth->Get<Cloth>()->settings.push = torn_ ? Vec3() : GetTransform().Rotation() * wind;
}

// ---- The joint that holds the flag

void FlagPole::Reset() {
    if (torn_ || !restParent_) return;
    RemoveFlagJoint();
    ReleaseFlagAnchor();
    GetTransform().SetLocalPose(restLocalPos_, restLocalRot_);
    CancelCalls();
    Call(&FlagPole::Fix, 1);  // a little later, when a new truck has its bodies and stands in its place
}

void FlagPole::Fix() {
    const TruckRoot* const truck = Get<TruckRoot>(Where::Above);
    if (!truck || !truck->chassis || !ActiveAndEnabled()) return;
    LayOver(*truck);
    truckBody_ = truck->chassis;
    if (!truckBody_->Kinematic()) ConfigureFlagJoint();
    if (!truck->damageController) return;
    repaired_ = truck->damageController->onRepaired.Add([this] { OnFlagDamageRepaired(); });
    const auto anchored =
        truck->damageController->TryRegisterAnchor(GetTransform().Position(), 4, flagAnchorReleaseDistance);
    if (!anchored) return;
    target_ = anchored->target;
    repaired_ = target_->onRestored.Add([this] { OnFlagDamageRepaired(); });
    handle_ = anchored->anchor;
    deformed_ = target_->onDeformed.Add([this] { OnBodyDeformed(); });
}

void FlagPole::ConfigureFlagJoint() {
    Body& pole = GetObject().Add<Body>();
    pole.SetMass(0.1f);
    pole.SetCentreOfMass({0, kHeight / 2, 0});
    pole.SetInertia({0.02f, 0.02f, 0.02f});
    pole.SetInterpolated(true);
    pole.SetVelocity(truckBody_->VelocityAt(GetTransform().Position()));

    joint_ = &GetObject().Add<HingeJoint>();
    joint_->SetAbout(Joint::X, {.drive = {200, 5}});
    joint_->SetConnectedMassScale(0);  // the flag must never pull at the truck
    joint_->SetBreakForce(kBreakForce);
    joint_->SetConnected(truckBody_.Get());
    joint_->SetAutoAnchor(false);
    restConnectedAnchor_ = truckBody_->GetTransform().PointToLocal(GetTransform().Position());
    joint_->SetConnectedAnchor(restConnectedAnchor_);
}

void FlagPole::RemoveFlagJoint() {
    DestroyNow(joint_.Get());
    DestroyNow(Get<Collider>());
    DestroyNow(Get<Body>());
}

void FlagPole::ReleaseFlagAnchor() {
    deformed_.End();
    if (const Ref<DamageTarget> held = std::exchange(target_, {})) held->ReleaseAnchor(handle_);
}

// ---- Dents

void FlagPole::OnBodyDeformed() {
    const std::optional<AnchorPose> pose = target_->TryGetAnchor(handle_);
    if (!pose || !ActiveAndEnabled()) return;
    if (pose->released) return TearOffFlag();
    const Vec3 drift = target_->GetTransform().Rotation() * pose->localDrift;
    if (joint_) joint_->SetConnectedAnchor(restConnectedAnchor_ + truckBody_->GetTransform().DirectionToLocal(drift));
    else GetTransform().SetLocalPosition(restLocalPos_ + restParent_->DirectionToLocal(drift));
}

// Tears off the flag. On a truck that isn't driven it can't fall, so it vanishes.
void FlagPole::TearOffFlag() {
    torn_ = true;
    ReleaseFlagAnchor();
    TruckRoot* const truck = Get<TruckRoot>(Where::Above);
    if (!joint_ || !truckBody_ || !truck) return GetObject().SetActive(false);
    Destroy(std::exchange(joint_, {}).Get());
    if (std::ranges::count(truck->ownedObjects, Ref(&GetObject())) == 0) truck->ownedObjects.push_back(&GetObject());
    GetTransform().SetParent(nullptr, Keep::World);
    GetObject().SetLayer(engine::Layers::Index("Debris"));
    auto& stick = GetObject().Add<BoxCollider>();
    stick.SetCentre({0, kHeight / 2, 0});
    stick.SetSize({0.08f, kHeight, 0.08f});
    Get<Body>()->SetVelocity(truckBody_->VelocityAt(GetTransform().Position()) + Vec3{0, 0.5f, 0});
}

void FlagPole::OnJointBroke(float) {
    if (!torn_) TearOffFlag();
}

void FlagPole::OnFlagDamageRepaired() {
    if (!restParent_) return;
    if (std::exchange(torn_, false)) {
        GetTransform().SetParent(restParent_.Get(), Keep::Local);
        GetTransform().SetLocalScale(Vec3::One());
        GetObject().SetLayer(restParent_->GetObject().Layer());
        GetObject().SetActive(true);
    }
    Reset();
    cloth->Get<Cloth>()->ForgetMotion();
}

void FlagPole::Describe(Type<FlagPole>& t) {
    t.Name("FlagPole").Base<Behaviour>();
    t.Field("cloth", &FlagPole::cloth);
    t.Field("m_flagAnchorReleaseDistance", &FlagPole::flagAnchorReleaseDistance);
}

}  // namespace game
