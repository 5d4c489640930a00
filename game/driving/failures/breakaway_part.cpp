#include "game/driving/failures/breakaway_part.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/wreckage.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

Body& EnsureRigidbody(SceneObject& part, float mass) {
    Body& body = part.GetOrAdd<Body>();
    body.SetKinematic(false);
    body.SetMass(mass);
    body.SetInterpolated(true);
    body.SetContinuous(true);
    body.SetMaxPushOut(2);
    return body;
}

void EnsureCollider(SceneObject& part) {
    if (auto* mesh = part.Get<MeshCollider>()) return mesh->SetConvex(true);
    if (part.Get<Collider>(Where::Below)) return;
    if (auto* filter = part.Get<MeshFilter>(); filter && filter->SharedMesh()) {
        auto& hull = part.Add<MeshCollider>();
        hull.SetConvex(true);
        hull.SetSharedMesh(filter->SharedMesh());
        return;
    }
    auto& box = part.Add<BoxCollider>();
    const auto* renderer = part.Get<Renderer>(Where::Below);
    if (!renderer) return;
    const Bounds bounds = renderer->WorldBounds();
    const Vec3 size = part.GetTransform().VectorToLocal(2 * bounds.half);
    box.SetCentre(part.GetTransform().PointToLocal(bounds.centre));
    box.SetSize({std::abs(size.x), std::abs(size.y), std::abs(size.z)});
}

void SetLayerRecursive(SceneObject& part, int layer) {
    if (layer < 0) return;
    for (Transform* place : part.GetAll<Transform>(Where::Below, Inactive::Include)) place->GetObject().SetLayer(layer);
}

void IgnoreOwnTruck(SceneObject& part, const Body& from) {
    const auto* truck = from.Get<TruckRoot>(Where::Above);
    if (!truck) return;
    for (Collider* own : part.GetAll<Collider>(Where::Below, Inactive::Include))
        for (Collider* other : truck->GetAll<Collider>(Where::Below, Inactive::Include)) Physics::Ignore(*own, *other);
}

BreakawayPartBody& HangOn(Transform& part, Body* from, const BreakawayPart::Hang& hang) {
    SceneObject& object = part.GetObject();
    Body& body = EnsureRigidbody(object, hang.mass);
    EnsureCollider(object);
    SetLayerRecursive(object, BreakawayPart::DebrisLayer());
    part.SetParent(nullptr, Keep::World);
    if (from) IgnoreOwnTruck(object, *from);

    HingeJoint& hinge = object.GetOrAdd<HingeJoint>();
    hinge.SetAxis(hang.hingeAxis);
    hinge.SetConnectedMassScale(0.02f);  // small, so that the part hardly pulls the truck
    if (hang.anchor) hinge.SetAnchor(*hang.anchor);
    hinge.SetBreakForce(hang.breakForce);
    hinge.SetBreakTorque(hang.breakTorque);
    hinge.SetConnected(from);

    auto& loose = object.GetOrAdd<BreakawayPartBody>();
    loose.despawnAfter = hang.despawnAfter;
    loose.goesForGood = hang.goesForGood;
    loose.breakLoad = hang.breakLoad;
    loose.SetStiffness(hang.stiffness);
    if (hang.initialWhip > 0) body.SetSpin(Random::Shared().OnSphere() * hang.initialWhip);
    BreakawayPart::PlayBreakFx(part.Position());
    return loose;
}

}  // namespace

int BreakawayPart::DebrisLayer() {
    const int debris = engine::Layers::Index("Debris");
    return debris >= 0 ? debris : engine::Layers::Index("Piece");
}

BreakawayPartBody& BreakawayPart::Dangle(Transform& part, Body& from, const Hang& hang) { return HangOn(part, &from, hang); }
BreakawayPartBody& BreakawayPart::Dangle(Transform& part, const Hang& hang) {
    return HangOn(part, part.Parent() ? part.Parent()->Get<Body>(Where::Above) : nullptr, hang);
}

Body& BreakawayPart::FallOff(Transform& part, Vec3 impulse, float mass, float despawnAfter) {
    SceneObject& object = part.GetObject();
    Destroy(object.Get<HingeJoint>());
    Body& body = EnsureRigidbody(object, mass);
    if (LongAgo::Is()) {
        Destroy(&object);
        return body;
    }
    EnsureCollider(object);
    SetLayerRecursive(object, DebrisLayer());
    part.SetParent(nullptr, Keep::World);
    body.AddForce(impulse, Push::Impulse);
    body.AddTorque(Random::Shared().InSphere() * (0.25f * Length(impulse)), Push::Impulse);
    PlayBreakFx(part.Position());
    if (despawnAfter > 0) Destroy(&object, despawnAfter);
    else object.GetOrAdd<Wreckage>();
    return body;
}

void BreakawayPart::PlayBreakFx(Vec3 point) {
    if (!LongAgo::Is()) SoundManager::PlayRandomMetalHitLarge(point);
}

// ---- Hanging

void BreakawayPartBody::SetStiffness(float value) {
    stiffness = Clamp01(value);
    ApplyStiffness();
}

void BreakawayPartBody::ApplyStiffness() {
    auto* hinge = Get<HingeJoint>();
    if (!hinge) return;
    const float swing = looseAngle + (stiffAngle - looseAngle) * stiffness;
    JointAxis turn{Motion::Limited, inwardAngle >= 0 ? -inwardAngle : -swing, swing};
    if (stiffness > 0.02f) turn.drive = {2200 * stiffness, 60 * stiffness};
    turn.target = restAngle;
    hinge->SetAbout(Joint::X, turn);
}

void BreakawayPartBody::Loosen(float amount) {
    if (amount <= 0) return;
    load_ += amount;
    SetStiffness(stiffness - 0.15f * amount);
    if (load_ >= breakLoad) FallOff();
}

void BreakawayPartBody::FallOff() {
    if (LongAgo::Is()) return Destroy(&GetObject());
    Destroy(Get<HingeJoint>());
    GetTransform().SetParent(nullptr, Keep::World);
    if (auto* body = Get<Body>()) {
        Random& chance = Random::Shared();
        body->AddForce(body->Velocity() * 0.5f + chance.InSphere() * 2, Push::Velocity);
        body->AddTorque(chance.InSphere() * 6, Push::Velocity);
    }
    BreakawayPart::PlayBreakFx(GetTransform().Position());
    if (despawnAfter > 0) Destroy(&GetObject(), despawnAfter);
    else if (goesForGood) GetObject().GetOrAdd<Wreckage>();
    Destroy(this);
}

Body* BreakawayPartBody::AttachedBody() const {
    const auto* hinge = Get<HingeJoint>();
    return hinge ? hinge->Connected() : nullptr;
}

void BreakawayPartBody::OnRespawn(Vec3 oldPivot, Vec3 newPivot, Quat deltaRot) {
    RespawnTargets::Carry(GetTransform(), oldPivot, newPivot, deltaRot);
}

void BreakawayPartBody::OnPhysics() {
    const auto* body = Get<Body>();
    if (!body) return;
    const float motion = Length(body->Spin()) + 0.1f * Length(body->Velocity());
    if (motion > 2) Loosen(motion * loosenPerSpeed * Time::Delta());
}

void BreakawayPartBody::OnCollisionEnter(const Collision& collision) {
    Loosen(Length(collision.relativeVelocity) * loosenPerImpact);
}

void BreakawayPartBody::OnJointBroke(float) { FallOff(); }

void BreakawayPartBody::Describe(Type<BreakawayPartBody>& t) { t.Name("BreakawayPartBody").Base<Behaviour>(); }

// ---- Leaving

void DetachedWheelSeparationGuard::Init(const Transform& truckRoot) {
    for (Collider* own : GetAll<Collider>(Where::Below, Inactive::Include))
        for (Collider* other : truckRoot.GetAll<Collider>(Where::Below, Inactive::Include)) {
            if (other->GetTransform().IsUnder(GetTransform()) || Physics::Ignored(*own, *other)) continue;
            Physics::Ignore(*own, *other);
            pairs_.push_back({own, other});
        }
}

void DetachedWheelSeparationGuard::OnPhysics() {
    remaining_ -= Time::Delta();
    if (remaining_ > 0 && !IsClear()) return;
    RestorePairs();
    Destroy(this);
}

void DetachedWheelSeparationGuard::OnDestroy() { RestorePairs(); }

bool DetachedWheelSeparationGuard::IsClear() const {
    if (remaining_ > 0.9f) return false;
    return std::ranges::none_of(pairs_, [](const Pair& pair) {
        if (!pair.wheel || !pair.truck) return false;
        const Bounds a = pair.wheel->WorldBounds(), b = pair.truck->WorldBounds();
        const Vec3 apart = a.centre - b.centre, reach = a.half + b.half;
        return std::abs(apart.x) <= reach.x && std::abs(apart.y) <= reach.y && std::abs(apart.z) <= reach.z;
    });
}

void DetachedWheelSeparationGuard::RestorePairs() {
    for (const Pair& pair : pairs_)
        if (pair.wheel && pair.truck) Physics::Ignore(*pair.wheel, *pair.truck, false);
    pairs_.clear();
}

void DetachedWheelSeparationGuard::Describe(Type<DetachedWheelSeparationGuard>& t) {
    t.Name("DetachedWheelSeparationGuard").Base<Behaviour>();
}

}  // namespace game
