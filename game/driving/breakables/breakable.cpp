#include "game/driving/breakables/breakable.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/joint.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static void BreaksAt(Joint& joint, float force, float torque) {
    joint.SetBreakForce(force);
    joint.SetBreakTorque(torque);
}

void Breakable::Describe(Type<Breakable>& t) {
    t.Name("Breakable").Base<Behaviour>();
    t.Method("Reset", &Breakable::Reset);
    t.Method("OnRestore", &Breakable::OnRestore);
}

// ---- Held fast

void BreakableFixedJoint::OnAwake() {
    originalMass_ = Get<Body>()->Mass();
    for (const Transform* each : GetAll<Transform>(Where::Below, Inactive::Include))
        originalLayers_.emplace_back(&each->GetObject(), each->GetObject().Layer());
    Reset();
}

void BreakableFixedJoint::Reset() {
    Body& body = *Get<Body>();
    const bool slept = body.Asleep(), otherSlept = connectedBody && connectedBody->Asleep();
    body.SetMass(originalMass_);
    for (const auto& [object, layer] : originalLayers_)
        if (object) object->SetLayer(layer);
    Destroy(fJoint_.Get());
    if (!body.Kinematic()) {
        body.SetVelocity({});
        body.SetSpin({});
    }
    fJoint_ = &GetObject().Add<FixedJoint>();
    fJoint_->SetConnected(connectedBody.Get());
    ProtectDuringSettle();
    if (slept) body.Sleep();
    if (otherSlept) connectedBody->Sleep();
}

void BreakableFixedJoint::Break(bool isOff, bool hasSwung) {
    if (!fJoint_ || !(isOff || hasSwung)) return;
    Destroy(fJoint_.Get());
    OnJointBroke(0);
}

void BreakableFixedJoint::ProtectDuringSettle() {
    if (!fJoint_) return;
    BreaksAt(*fJoint_, kInfinity, kInfinity);
    settleSteps_ = 0;
    SetEnabled(true);
}

void BreakableFixedJoint::OnPhysics() {
    const Body& body = *Get<Body>();
    if (++settleSteps_ <= 2 || body.Kinematic() || !body.Asleep()) return;
    if (fJoint_) BreaksAt(*fJoint_, breakForce, breakTorque);
    SetEnabled(false);
}

void BreakableFixedJoint::OnJointBroke(float) {
    fJoint_ = nullptr;
    if (Body& body = *Get<Body>(); !body.Kinematic()) body.SetMass(looseMass);
    if (const int debris = BreakawayPart::DebrisLayer(); debris >= 0)
        for (const auto& [object, layer] : originalLayers_)
            if (object) object->SetLayer(debris);
    SpawnBreakEffect();
}

// All breakables share one limit for these effects, since a wall of a hundred bricks falls at once.
void BreakableFixedJoint::SpawnBreakEffect() const {
    constexpr double BreakEffectInterval = 0.08, kLasts = 3;  // seconds
    static double last = -1;
    const double since = Time::Now() - last;
    if (!breakEffect || (since >= 0 && since < BreakEffectInterval)) return;
    last = Time::Now();
    Destroy(&Instantiate(*breakEffect, GetTransform().Position(), breakEffect->GetTransform().Rotation()), kLasts);
}

void BreakableFixedJoint::Describe(Type<BreakableFixedJoint>& t) {
    t.Name("BreakableFixedJoint").Base<Breakable>();
    t.Field("connectedBody", &BreakableFixedJoint::connectedBody);
    t.Field("breakForce", &BreakableFixedJoint::breakForce);
    t.Field("breakTorque", &BreakableFixedJoint::breakTorque);
    t.Field("looseMass", &BreakableFixedJoint::looseMass);
    t.Field("breakEffect", &BreakableFixedJoint::breakEffect);
}

// ---- On a hinge

void BreakableHinge::Reset() {
    Get<Body>()->SetMass(200);
    const auto hold = [&](Ref<Joint>& kept, Joint& joint, float strength) {
        Destroy(std::exchange(kept, &joint).Get());
        joint.SetAnchor(anchor);
        joint.SetAxis(axis);
        BreaksAt(joint, strength, strength);
    };
    hold(hingejoint_, GetObject().Add<HingeJoint>(), hingejointBreakForce);
    hingejoint_->SetAbout(Joint::X, {Motion::Limited, -maxAngle / 2, maxAngle / 2});
    hold(fixedJoint_, GetObject().Add<FixedJoint>(), fixedJointBreakForce);
}

void BreakableHinge::Break(bool isOff, bool hasSwung) {
    if (isOff || hasSwung) Destroy(std::exchange(fixedJoint_, {}).Get());
    if (isOff) Destroy(std::exchange(hingejoint_, {}).Get());
}

void BreakableHinge::OnCollisionEnter(const Collision&) {
    if (std::exchange(firstCollision_, true)) SoundManager::PlayRandomMetalHitSmall(GetTransform().Position());
    else SoundManager::PlayRandomWoodHit(GetTransform().Position());
}

void BreakableHinge::OnCollisionExit(const Collision&) {
    for (Joint* joint : {hingejoint_.Get(), fixedJoint_.Get()})
        if (joint) BreaksAt(*joint, joint->BreakForce() / 4, joint->BreakTorque() / 4);
}

void BreakableHinge::Describe(Type<BreakableHinge>& t) {
    t.Name("BreakableHinge").Base<Breakable>();
    t.Field("anchor", &BreakableHinge::anchor);
    t.Field("axis", &BreakableHinge::axis);
    t.Field("maxAngle", &BreakableHinge::maxAngle);
    t.Field("fixedJointBreakForce", &BreakableHinge::fixedJointBreakForce);
    t.Field("hingejointBreakForce", &BreakableHinge::hingejointBreakForce);
}

// ---- Pins

void BowlingPin::OnCollisionEnter(const Collision& collision) {
    static const LayerSet knocksOver{"Ground", "DestructableIgnoreAxle", "Axle"};  // other pins are on the second layer
    if (!knocksOver.Has(collision.OtherObject().Layer()) && !knocksOver.Has(collision.other.GetObject().Layer())) return;
    knockedDown |= std::ranges::any_of(
        collision.points, [&](const ContactPoint& contact) { return Angle(contact.normal, GetTransform().Up()) > 25; });
}

void BowlingPin::ResetPin() {
    Body& body = *Get<Body>();
    body.SetVelocity({});
    body.SetSpin({});
    body.SetKinematic(true);
    GetTransform().SetPose(originalPosition, originalRotation);
    GetObject().SetActive(true);
    knockedDown = counted = false;
    Call(&BowlingPin::LetGo, 0.01);
}

void BowlingPin::LetGo() { Get<Body>()->SetKinematic(false); }

void BowlingPin::Describe(Type<BowlingPin>& t) {
    t.Name("BowlingPin").Base<Behaviour>();
    t.Field("originalPosition", &BowlingPin::originalPosition);
    t.Field("originalRotation", &BowlingPin::originalRotation);
}

}  // namespace game
