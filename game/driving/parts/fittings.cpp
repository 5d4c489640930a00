#include "game/driving/parts/fittings.h"

#include <algorithm>
#include <string>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/projector.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/framework/rendering/projected_shadow.h"

using namespace engine;

namespace game {

// ---- Tracks

void TankTracks::OnAwake() {
    const TruckFront* const front = Get<TruckFront>(Where::Below);
    if (front && front->GetTransform().Parent() != &GetTransform())
        front->GetTransform().SetParent(&GetTransform(), Keep::World);
}

void TankTracks::OnUpdate() {
    static const Property place{"_MainTex_ST"};
    if (!body_) body_ = Get<Body>();
    if (!body_ || !tracks) return;
    LieOnWheels();
    if (!material_) material_ = &tracks->OwnMaterial();
    position.x += GetTransform().DirectionToLocal(body_->Velocity()).z * 0.025f * Time::Delta();
    const Vec4 now = material_->Get(place, Vec4{1, 1, 0, 0});
    material_->Set(place, Vec4{now.x, now.y, position.x, position.y});
}

void TankTracks::LieOnWheels() {
    constexpr float kSlack = 0.8f;  // metres by which the axles may part before the belts are off
    const Wheels* const wheels = Get<Wheels>();
    if (!wheels || wheels->allWheels.size() < 4) return;
    const auto hub = [](const Ref<Wheel>& wheel) {
        return wheel && wheel->model ? wheel->model->GetTransform().Position() : Vec3();
    };
    const Vec3 fl = hub(wheels->frontLeftWheel), fr = hub(wheels->frontRightWheel);
    const Vec3 bl = hub(wheels->rearLeftWheel), br = hub(wheels->rearRightWheel);
    const Vec3 ahead = (fl + fr - bl - br) / 2, right = (fr + br - fl - bl) / 2;
    if (wheelbase_ == 0) wheelbase_ = Length(ahead);
    const bool holds = std::abs(Length(ahead) - wheelbase_) < kSlack;
    tracks->GetObject().SetActive(holds);
    if (!holds) return;
    tracks->GetTransform().SetPosition((fl + fr + bl + br) / 4);
    tracks->GetTransform().SetRotation(Quat::Look(ahead, Cross(ahead, right)));
}

void TankTracks::OnDestroy() { Destroy(material_.Get()); }

void TankTracks::Describe(Type<TankTracks>& t) {
    t.Name("TankTracks").Base<Behaviour>();
    t.Field("tracks", &TankTracks::tracks);
}

// ---- Antenna

void AntennaSpring::OnStart() {
    if (!springObj) return;
    springRB_ = springObj->Get<Body>();
    FindFooting();
}

void AntennaSpring::FindFooting() {
    place_ = GetTransform().LocalPosition();
    const auto* const truck = Get<TruckRoot>(Where::Above);
    if (!truck || !truck->damageController) return;
    const auto isDented = [](const DamageTarget* part) { return part->Total() > 0; };
    if (truck->isUIPreview && std::ranges::none_of(truck->GetAll<DamageTarget>(Where::Below), isDented)) return;
    constexpr int kCorners = 4;
    const auto found = truck->damageController->TryRegisterAnchor(GetTransform().Position(), kCorners, kInfinity);
    if (found) metal_ = found->target, foot_ = found->anchor;
}

void AntennaSpring::FollowFooting() {
    const std::optional<AnchorPose> pose = metal_ ? metal_->TryGetAnchor(foot_) : std::nullopt;
    if (!pose || !geoParent) return;
    SceneObject& rod = geoParent->GetObject();
    const bool stands = pose->aliveFraction > 0;
    if (!stands && rod.ActiveSelf()) FallOver();
    rod.SetActive(stands);
    const Vec3 drift = metal_->GetTransform().VectorToWorld(pose->localDrift);
    GetTransform().SetLocalPosition(place_ + GetTransform().Parent()->VectorToLocal(drift));
}

// A copy of the rod falls. The rod itself stays, for a repair.
void AntennaSpring::FallOver() const {
    constexpr float kMass = 0.5f;
    SceneObject& copy = TruckFailureUtility::CopyInPlace(*geoParent, " fallen");
    Body& fallen = BreakawayPart::FallOff(copy.GetTransform(), {}, kMass, 0);
    if (const Body* truck = Get<Body>(Where::Above)) fallen.SetVelocity(truck->VelocityAt(copy.GetTransform().Position()));
    fallen.SetSpin(GetTransform().Forward() * 3);  // turns it, or it could stand upright on what is left
}

void AntennaSpring::OnPhysics() {
    FollowFooting();
    if (!springRB_ || !springTarget) return;
    if (springRB_->Kinematic()) springObj->SetPosition(springTarget->Position());
    springObj->SetRotation(GetTransform().Rotation());
    const Vec3 LocalDistance = springTarget->DirectionToLocal(springTarget->Position() - springObj->Position());
    const Vec3 LocalVelocity = springObj->DirectionToLocal(springRB_->Velocity());
    springRB_->AddOwnForce(LocalDistance * springForce - LocalVelocity * drag);
    if (geoParent) geoParent->LookAt(springObj->Position(), springTarget->Forward());
}

void AntennaSpring::Describe(Type<AntennaSpring>& t) {
    t.Name("AntennaSpring").Base<Behaviour>();
    t.Field("springTarget", &AntennaSpring::springTarget);
    t.Field("springObj", &AntennaSpring::springObj);
    t.Field("GeoParent", &AntennaSpring::geoParent);
    t.Field("drag", &AntennaSpring::drag);
    t.Field("springForce", &AntennaSpring::springForce);
}

// ---- Shadow and horn

void TruckShadow::OnAwake() {
    if (projector) projector->sunLayers = 1u << GetObject().Layer();
    frame_ = Get<MeshRenderer>(Where::Below);
}

void TruckShadow::OnLateUpdate() {
    constexpr float kAbove = 2, kHalfLength = 3.2f;  // metres: from the truck's middle up; of the picture
    if (!projector) return;
    const Transform& truck = GetTransform();
    // Hidden with the frame, or the shadow would give away players who hide as a prop
    const bool isSeen = frame_ && frame_->Enabled();
    projector->SetEnabled(isSeen && !ProjectedShadow::LiesUnder(truck));
    const Vec3 ahead = truck.Forward(), level = std::abs(ahead.y) < 0.7f ? ahead : Cross(truck.Right(), Vec3::Up());
    projector->halfHeight = kHalfLength * truck.WorldScale().x;
    projector->GetTransform().SetPose(truck.Position() + Vec3::Up() * kAbove, Quat::Look(-Vec3::Up(), level));
}

void TruckShadow::OnDisable() {
    if (projector) projector->SetEnabled(false);
}

void TruckShadow::Initialise(bool player) {
    if (projector) projector->thrown = player ? playerMaterial : competitorMaterial;
    UpdateShadow(true, true, true, true);
}

void TruckShadow::UpdateShadow(bool FL, bool FR, bool BL, bool BR) {
    static const Property _ShadowTex{"_ShadowTex"};
    if (!projector || !projector->thrown) return;
    const std::string name = std::string(FL ? "FL" : "") + (FR ? "FR" : "") + (BL ? "BL" : "") + (BR ? "BR" : "");
    for (const Ref<Texture>& shadow : shadows)
        if (const Texture* picture = shadow.Get(); picture && picture->Name() == name)
            projector->thrown->Set(_ShadowTex, picture);
}

void TruckShadow::Describe(Type<TruckShadow>& t) {
    t.Name("TruckShadow").Base<Behaviour>();
    t.Field("shadows", &TruckShadow::shadows);
    t.Field("projector", &TruckShadow::projector);
    t.Field("playerMaterial", &TruckShadow::playerMaterial);
    t.Field("competitorMaterial", &TruckShadow::competitorMaterial);
    t.Method("UpdateShadow", &TruckShadow::UpdateShadow).Takes({"FL", "FR", "BL", "BR"});
}

void TruckHornAction::Describe(Type<TruckHornAction>& t) { t.Name("TruckHornAction").Base<Behaviour>(); }

}  // namespace game
