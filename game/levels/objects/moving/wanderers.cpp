#include "game/levels/objects/moving/wanderers.h"

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void RoamWithinRange::OnStart() {
    initialPosition_ = GetTransform().LocalPosition();
    initialRotation_ = GetTransform().LocalRotation();
    PickTarget();
}

void RoamWithinRange::PickTarget() {
    const Transform& centre = centerObject->GetTransform();
    const Vec2 away = Random::Shared().InCircle() * roamRange;
    targetPosition_ = centre.Position() + Vec3{away.x, 0, away.y} * centre.LocalScale();
}

void RoamWithinRange::Roam(float seconds) {
    if (seconds == 0) return;
    Transform& own = GetTransform();
    own.SetRotation(Slerp(own.Rotation(), Quat::Look(targetPosition_ - own.Position()), rotationSpeed * seconds));
    own.SetPosition(own.Position() + own.Forward() * (speed * seconds));
    if (Distance(own.Position(), targetPosition_) < 0.5f) PickTarget();
}

void RoamWithinRange::OnUpdate() { Roam(Time::Delta()); }
void RoamWithinRange::PreviewUpdate() { Roam(Time::UnscaledDelta()); }

void RoamWithinRange::PreviewReset() {
    GetTransform().SetLocalPose(initialPosition_, initialRotation_);
    PickTarget();
}

void RoamWithinRange::Describe(Type<RoamWithinRange>& t) {
    t.Name("RoamWithinRange").Base<Behaviour>();
    t.Field("centerObject", &RoamWithinRange::centerObject);
    t.Field("roamRange", &RoamWithinRange::roamRange);
    t.Field("speed", &RoamWithinRange::speed);
    t.Field("rotationSpeed", &RoamWithinRange::rotationSpeed);
}

void FollowTarget::OnStart() {
    if (target) enable = true;
    else if (const Camera* main = Camera::Main()) target = &main->GetTransform();
    else Log::Info("FollowTarget needs a target to be assigned"), enable = false;
    if (enable) playerOffset_ = target->Position() - GetTransform().Position();
}

void FollowTarget::OnUpdate() {
    if (enable && target) GetTransform().SetPosition(target->Position() - playerOffset_);
}

void FollowTarget::Describe(Type<FollowTarget>& t) {
    t.Name("FollowTarget").Base<Behaviour>();
    t.Field("target", &FollowTarget::target);
    t.Field("enable", &FollowTarget::enable);
}

}  // namespace game
