#include "game/driving/damage/give.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/contact.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void Give::Capture(const Transform& atRest) {
    restPosition_ = atRest.LocalPosition();
    restRotation_ = atRest.LocalRotation();
}

void Give::Approach(Transform& place, Pose to, float share) {
    now_ = {Lerp(now_.dip, to.dip, share), Lerp(now_.tiltX, to.tiltX, share), Lerp(now_.tiltZ, to.tiltZ, share)};
    place.SetLocalPose(restPosition_ - Vec3::Up() * now_.dip, restRotation_ * Quat::Euler({now_.tiltX, 0, now_.tiltZ}));
}

bool Give::Return(Transform& place, float share) {
    Approach(place, {}, share);
    if (std::abs(now_.dip) >= 1e-4f || std::abs(now_.tiltX) >= 0.001f || std::abs(now_.tiltZ) >= 0.001f) return false;
    now_ = {};
    place.SetLocalPose(restPosition_, restRotation_);
    return true;
}

void ImpactReactor::OnAwake() { give_.Capture(GetTransform()); }

void ImpactReactor::React(Vec3 worldPoint, float force) {
    const float share = Clamp01(force / std::max(loadReference, 0.01f));
    if (share <= 0) return;
    const Vec3 local = GetTransform().PointToLocal(worldPoint);
    Vec2 side{local.x, local.z};
    if (Dot(side, side) > 1e-4f) side = Normalise(side);
    target_ = {share * dipAmount, -side.y * leanAngle * share, side.x * leanAngle * share};
    lastReact_ = Time::Now();
    SetEnabled(true);
}

void ImpactReactor::OnUpdate() {
    const auto share = [](float rate) { return 1 - std::exp(-rate * Time::Delta()); };
    if (Time::Now() - lastReact_ < holdWindow) give_.Approach(GetTransform(), target_, share(reactSpeed));
    else if (give_.Return(GetTransform(), share(springBackSpeed))) SetEnabled(false);
}

void ImpactReactor::OnCollisionStay(const Collision& collision) {
    if (!collision.points.empty()) React(collision.points[0].point, Length(collision.relativeVelocity) + 2);
}

void ImpactReactor::Describe(Type<ImpactReactor>& t) { t.Name("ImpactReactor").Base<Behaviour>(); }

}  // namespace game
