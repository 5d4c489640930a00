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
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

static constexpr float kHeight = 1.3f;  // metres

void FlagPole::OnAwake() {
    restParent = GetTransform().Parent();
    restLocalPos = GetTransform().LocalPosition();
    restLocalRot = GetTransform().LocalRotation();
    PinCloth();
}

void FlagPole::OnUpdate() {
    Blow();
    if (joint && !truckBody) Reset();  // the truck has stopped being one that drives
}

// ---- The cloth

void FlagPole::PinCloth() const {
    Cloth& sheet = *cloth->Get<Cloth>();
    const std::span<float> reach = sheet.Reach();
    const std::vector<Vec3>& points = cloth->SharedMesh()->Data().points;
    for (std::size_t i = 0; i < reach.size(); i++)
        if (std::abs(points[i].z) < 0.01f) reach[i] = 0;
    sheet.settings = {.gravity = 5, .damping = 0.3f, .bend = 0.1f, .carried = 0.75f};
}

// A breeze from ahead, or a truck that stands would show nothing of its flags. The faster it goes, the wilder they beat.
void FlagPole::Blow() const {
    const float speed = truckBody ? std::min(Length(truckBody->Velocity()), 20.f) : 0;
    const float time = float(std::fmod(Time::Now(), 1000)) + restLocalPos.x;
    const float flutter = std::sin(time * 7) + 0.6f * std::sin(time * 17.3f);
    const Vec3 wind{flutter * (3.5f + 1.5f * speed), 0, -14};
    cloth->Get<Cloth>()->settings.push = m_torn ? Vec3() : GetTransform().Rotation() * wind;
}

// ---- Holding on

void FlagPole::Reset() {
    if (m_torn || !restParent) return;
    RemoveFlagJoint();
    ReleaseFlagAnchor();
    GetTransform().SetLocalPose(restLocalPos, restLocalRot);
    CancelCalls();
    Call(&FlagPole::Fix, 1);  // by then a new truck has its bodies, and stands where it shall
}

void FlagPole::Fix() {
    const CarController* const truck = Get<CarController>(Where::Above);
    if (!truck || !truck->chassis || !ActiveAndEnabled()) return;
    truckBody = truck->chassis;
    if (!truckBody->Kinematic()) ConfigureFlagJoint();
    if (!truck->damageController) return;
    repaired = truck->damageController->OnRepaired.Add([this] { OnFlagDamageRepaired(); });
    const auto anchored =
        truck->damageController->TryRegisterAnchor(GetTransform().Position(), 4, m_flagAnchorReleaseDistance);
    if (!anchored) return;
    target = anchored->target;
    handle = anchored->anchor;
    deformed = target->OnDeformed.Add([this] { OnBodyDeformed(); });
}

void FlagPole::ConfigureFlagJoint() {
    Body& pole = GetObject().Add<Body>();
    pole.SetMass(0.1f);
    pole.SetCentreOfMass({0, kHeight / 2, 0});
    pole.SetInertia({0.02f, 0.02f, 0.02f});
    pole.SetInterpolated(true);
    pole.SetVelocity(truckBody->VelocityAt(GetTransform().Position()));

    joint = &GetObject().Add<HingeJoint>();
    joint->SetAbout(Joint::X, {.drive = {200, 5}});
    joint->SetConnectedMassScale(0);  // it never pulls at the truck
    joint->SetConnected(truckBody.Get());
    joint->SetAutoAnchor(false);
    restConnectedAnchor = truckBody->GetTransform().PointToLocal(GetTransform().Position());
    joint->SetConnectedAnchor(restConnectedAnchor);
}

void FlagPole::RemoveFlagJoint() {
    DestroyNow(joint.Get());
    DestroyNow(Get<Collider>());
    DestroyNow(Get<Body>());
}

void FlagPole::ReleaseFlagAnchor() {
    deformed.End();
    if (const Ref<DamageTarget> held = std::exchange(target, {})) held->ReleaseAnchor(handle);
}

// ---- Dents

void FlagPole::OnBodyDeformed() {
    const std::optional<AnchorPose> pose = target->TryGetAnchor(handle);
    if (!pose || !ActiveAndEnabled()) return;
    if (pose->released) return TearOffFlag();
    const Vec3 drift = target->GetTransform().Rotation() * pose->localDrift;
    if (joint) joint->SetConnectedAnchor(restConnectedAnchor + truckBody->GetTransform().DirectionToLocal(drift));
    else GetTransform().SetLocalPosition(restLocalPos + restParent->DirectionToLocal(drift));
}

// One that cannot fall vanishes.
void FlagPole::TearOffFlag() {
    m_torn = true;
    ReleaseFlagAnchor();
    CarController* const truck = Get<CarController>(Where::Above);
    if (!joint || !truckBody || !truck) return GetObject().SetActive(false);
    Destroy(std::exchange(joint, {}).Get());
    if (std::ranges::count(truck->ownedObjects, Ref(&GetObject())) == 0) truck->ownedObjects.push_back(&GetObject());
    GetTransform().SetParent(nullptr, Keep::World);
    GetObject().SetLayer(engine::Layers::Index("Debris"));
    auto& stick = GetObject().Add<BoxCollider>();
    stick.SetCentre({0, kHeight / 2, 0});
    stick.SetSize({0.08f, kHeight, 0.08f});
    Get<Body>()->SetVelocity(truckBody->VelocityAt(GetTransform().Position()) + Vec3{0, 0.5f, 0});
}

void FlagPole::OnFlagDamageRepaired() {
    if (!restParent) return;
    if (std::exchange(m_torn, false)) {
        GetTransform().SetParent(restParent.Get(), Keep::Local);
        GetTransform().SetLocalScale(Vec3::One());
        GetObject().SetLayer(restParent->GetObject().Layer());
        GetObject().SetActive(true);
    }
    Reset();
    cloth->Get<Cloth>()->ForgetMotion();
}

void FlagPole::Describe(Type<FlagPole>& t) {
    t.Name("FlagPole").Base<Behaviour>();
    t.Field("cloth", &FlagPole::cloth);
    t.Field("m_flagAnchorReleaseDistance", &FlagPole::m_flagAnchorReleaseDistance);
}

}  // namespace game
