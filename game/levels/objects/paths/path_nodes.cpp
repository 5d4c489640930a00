#include "game/levels/objects/paths/path_nodes.h"

#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/render/particles.h"
#include "engine/scene/animation.h"
#include "engine/scene/message.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/levels/objects/paths/object_movement.h"

using namespace engine;

namespace game {

void NodeBehavior::OnStart() {
    if (soundClip) audioSource_ = &GetObject().Add<AudioSource>(), audioSource_->SetClip(soundClip);
}

void NodeBehavior::OnObjectReach(ObjectMovement& mover) {
    if (audioSource_) audioSource_->Play();
    if (particleEffect) particleEffect->Play();
    mover.maxSpeed = newSpeedValue;
    if (!propellerObject) return;
    if (Animator* const animator = propellerObject->Get<Animator>())
        for (const std::string& state : animationNames) animator->Play(state);
    PropellerRotation* const rotor = propellerObject->Get<PropellerRotation>();
    (rotor ? *rotor : propellerObject->Add<PropellerRotation>()).rotationSpeed = propellerRotationSpeed;
}

void NodeEventTrigger::TriggerEvent() const {
    if (targetObject && !triggerMethodName.empty()) SendMessage(*targetObject, triggerMethodName);
}

void CarTireAnimation::OnUpdate() {
    constexpr float kCircumference = 1.8849558f;  // metres
    const ObjectMovement* const car = Get<ObjectMovement>();
    if (!car || car->profile != ObjectProfile::Car) return;
    const float steer = std::clamp(car->SpeedShare() * maxTurnAngle, -maxTurnAngle, maxTurnAngle);
    for (Transform* tyre : {frontLeftTire.Get(), frontRightTire.Get()})
        if (tyre) tyre->SetLocalEulerAngles({0, steer, 0});
    const Quat spin = Quat::Euler({car->currentSpeed * Time::Delta() * 360 / kCircumference, 0, 0});
    for (Transform* tyre : {frontLeftTire.Get(), frontRightTire.Get(), rearLeftTire.Get(), rearRightTire.Get()})
        if (tyre) tyre->SetLocalRotation(tyre->LocalRotation() * spin);
}

void PropellerRotation::OnUpdate() {
    const ObjectMovement* const mover = Get<ObjectMovement>(Where::Above);
    if (!mover || mover->profile != ObjectProfile::Helicopter) return;
    rotationSpeed = mover->SpeedShare() * baseRotationSpeed;
    GetTransform().SetLocalRotation(GetTransform().LocalRotation() * Quat::Euler({0, rotationSpeed * Time::Delta(), 0}));
}

void NodeBehavior::Describe(Type<NodeBehavior>& t) {
    t.Name("NodeBehavior").Base<Behaviour>();
    t.Field("soundClip", &NodeBehavior::soundClip);
    t.Field("particleEffect", &NodeBehavior::particleEffect);
    t.Field("newSpeedValue", &NodeBehavior::newSpeedValue);
    t.Field("propellerObject", &NodeBehavior::propellerObject);
    t.Field("animationNames", &NodeBehavior::animationNames);
    t.Field("propellerRotationSpeed", &NodeBehavior::propellerRotationSpeed);
}

void NodeEventTrigger::Describe(Type<NodeEventTrigger>& t) {
    t.Name("NodeEventTrigger").Base<Behaviour>();
    t.Field("targetObject", &NodeEventTrigger::targetObject);
    t.Field("triggerMethodName", &NodeEventTrigger::triggerMethodName);
}

void CarTireAnimation::Describe(Type<CarTireAnimation>& t) {
    t.Name("CarTireAnimation").Base<Behaviour>();
    t.Field("frontLeftTire", &CarTireAnimation::frontLeftTire);
    t.Field("frontRightTire", &CarTireAnimation::frontRightTire);
    t.Field("rearLeftTire", &CarTireAnimation::rearLeftTire);
    t.Field("rearRightTire", &CarTireAnimation::rearRightTire);
    t.Field("maxTurnAngle", &CarTireAnimation::maxTurnAngle);
}

void PropellerRotation::Describe(Type<PropellerRotation>& t) {
    t.Name("PropellerRotation").Base<Behaviour>();
    t.Field("baseRotationSpeed", &PropellerRotation::baseRotationSpeed);
}

}  // namespace game
