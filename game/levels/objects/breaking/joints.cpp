#include "game/levels/objects/breaking/joints.h"

#include "engine/core/wait.h"
#include "engine/physics/contact.h"
#include "engine/physics/joint.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/tell.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {

void FallAwayPiece::OnAwake() { Get<Body>()->SetKinematic(true); }

void FallAwayPiece::OnStart() {
    Joint* const joint = Get<Joint>();
    if (!joint) return;
    Body *const own = Get<Body>(), *const topmost = GetTransform().Root().Get<Body>(Where::Below);
    if (!joint->Connected() && topmost != own) joint->SetConnected(topmost);
    own->SetKinematic(false);
    afterRun_.Do([this, holder = Ref(joint->Connected())] {
        if (!Get<FixedJoint>()) GetObject().Add<FixedJoint>().SetConnected(holder.Get());
    });
}

void FallAwayPiece::OnCollisionEnter(const Collision& hit) {
    currentForce = Length(hit.impulse) / float(Time::FixedStep());
    if (currentForce > accumulatedBreakForce) Destroy(Get<FixedJoint>());
}

void JointFindRigidbody::OnAwake() { Get<Body>()->SetKinematic(true); }

Task<> JointFindRigidbody::Connect() {
    const Ref<Joint> joint = Get<Joint>();
    const Ref<Body> own = Get<Body>();
    while (joint && (!joint->Connected() || joint->Connected() == own.Get())) {
        const Transform* const parent = GetTransform().Parent();
        Body* const above = parent ? parent->Get<Body>(Where::Above) : nullptr;
        if (above != joint->Connected()) joint->SetConnected(above);
        own->SetKinematic(false);
        co_await NextFrame();
    }
}

void OnFixedJointRemoved::OnAwake() {
    parent_ = GetTransform().Parent();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &OnFixedJointRemoved::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &OnFixedJointRemoved::Return);
}

void OnFixedJointRemoved::OnJointBroke(float) { GetTransform().SetParent(nullptr, Keep::World); }

void OnFixedJointRemoved::Return() {
    if (parent_ && GetTransform().Parent() != parent_.Get()) GetTransform().SetParent(parent_.Get(), Keep::World);
}

void Flag::OnStart() {
    const Transform* const parent = GetTransform().Parent();
    body = parent ? parent->Get<Body>(Where::Above) : nullptr;
    auto& hinge = GetObject().GetOrAdd<HingeJoint>();
    hinge.SetAxis({0, 1, 0.05f});
    hinge.SetConnected(body.Get());
}

template <auto event, class What> void CollisionForwarder::Forward(What& told) const {
    if (target && target != &GetObject()) Tell<event>(*target, told);
}

void CollisionForwarder::OnCollisionEnter(const Collision& hit) { Forward<&Behaviour::OnCollisionEnter>(hit); }
void CollisionForwarder::OnCollisionStay(const Collision& hit) { Forward<&Behaviour::OnCollisionStay>(hit); }
void CollisionForwarder::OnCollisionExit(const Collision& hit) { Forward<&Behaviour::OnCollisionExit>(hit); }
void CollisionForwarder::OnTriggerEnter(Collider& other) { Forward<&Behaviour::OnTriggerEnter>(other); }
void CollisionForwarder::OnTriggerStay(Collider& other) { Forward<&Behaviour::OnTriggerStay>(other); }
void CollisionForwarder::OnTriggerExit(Collider& other) { Forward<&Behaviour::OnTriggerExit>(other); }

void FallAwayPiece::Describe(Type<FallAwayPiece>& t) {
    t.Name("FallAwayPiece").Base<Behaviour>();
    t.Field("accumulatedBreakForce", &FallAwayPiece::accumulatedBreakForce);
}

void JointFindRigidbody::Describe(Type<JointFindRigidbody>& t) { t.Name("JointFindRigidbody").Base<Behaviour>(); }
void OnFixedJointRemoved::Describe(Type<OnFixedJointRemoved>& t) { t.Name("OnFixedJointRemoved").Base<Behaviour>(); }
void Flag::Describe(Type<Flag>& t) { t.Name("Flag").Base<Behaviour>(); }

void CollisionForwarder::Describe(Type<CollisionForwarder>& t) {
    t.Name("CollisionForwarder").Base<Behaviour>();
    t.Field("target", &CollisionForwarder::target);
}

}  // namespace game
