#include "game/driving/vehicle/auxiliaries.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/animation.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void FauxSpring::OnAwake() {
    Transform& part = GetTransform();
    lastSpringPosition_ = part.Position();
    origin_ = &SceneObject::Create("Origin", part.Parent()).GetTransform();
    origin_->SetPosition(lastSpringPosition_);
    part.SetParent(origin_.Get(), Keep::World);
}

void FauxSpring::OnPhysics() {
    if (!anchor || !origin_ || springWeight <= 0) return;
    const float dt = Time::Delta();
    const Vec3 place = GetTransform().Position();
    const Vec3 rbodyAccel = (anchor->Velocity() - std::exchange(lastVelocity_, anchor->Velocity())) / dt;
    const Vec3 springVelocity = (place - std::exchange(lastSpringPosition_, place)) / dt;
    const Vec3 force = (origin_->Position() - place) * stiffness - springVelocity * damping - rbodyAccel * anchor->Mass();
    GetTransform().SetPosition(place + force * (dt * dt / springWeight));
}

void FauxSpring::Describe(Type<FauxSpring>& t) {
    t.Name("FauxSpring").Base<Behaviour>();
    t.Field("anchor", &FauxSpring::anchor);
    t.Field("springWeight", &FauxSpring::springWeight);
    t.Field("stiffness", &FauxSpring::stiffness);
    t.Field("damping", &FauxSpring::damping);
}

void ChangeCenterOfMass::OnAwake() {
    if (r) r->SetCentreOfMass(GetTransform().LocalPosition());
}

void ChangeCenterOfMass::Describe(Type<ChangeCenterOfMass>& t) {
    t.Name("ChangeCenterOfMass").Base<Behaviour>();
    t.Field("R", &ChangeCenterOfMass::r);
}

// ---- The jump tester

void JumpTester::OnPaddleHit(int paddleNumber) {
    score = std::max(score, paddleNumber);
    countdown_ = endCooldown;
    Show(false);
}

void JumpTester::OnUpdate() {
    if (countdown_ <= 0) return;
    countdown_ -= Time::Delta();
    if (countdown_ > 0 || keepHighScore) return;
    score = 0;
    Show(true);
}

void JumpTester::Show(bool resetting) const {
    if (!lightAnimator) return;
    lightAnimator->Set("score", float(score));
    lightAnimator->Set("resetting", resetting);
    lightAnimator->Set("direction", resetting ? -1 : 1);
    lightAnimator->Set("offset", resetting);
}

void JumpTester::Describe(Type<JumpTester>& t) {
    t.Name("JumpTester").Base<Behaviour>();
    t.Field("lightAnimator", &JumpTester::lightAnimator);
    t.Field("endCooldown", &JumpTester::endCooldown);
    t.Field("keepHighScore", &JumpTester::keepHighScore);
}

void JumpTesterPaddle::OnCollisionEnter(const Collision&) {
    if (!jumpTester) jumpTester = Get<JumpTester>(Where::Above);
    if (jumpTester) jumpTester->OnPaddleHit(paddleNumber);
}

void JumpTesterPaddle::Describe(Type<JumpTesterPaddle>& t) {
    t.Name("JumpTesterPaddle").Base<Behaviour>();
    t.Field("paddleNumber", &JumpTesterPaddle::paddleNumber);
    t.Field("jumpTester", &JumpTesterPaddle::jumpTester);
}

}  // namespace game
