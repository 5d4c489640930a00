#include "game/driving/cameras/camera_smooth_look.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void CameraSmoothLook::OnStart() {
    if (Body* body = Get<Body>()) body->SetFrozen(body->Frozen() | Freeze::Turns);
}

void CameraSmoothLook::OnLateUpdate() {
    if (!target) return;
    const Quat wanted = Quat::Look(target->Position() - GetTransform().Position());
    GetTransform().SetRotation(smooth ? Slerp(GetTransform().Rotation(), wanted, Time::Delta() * damping) : wanted);
}

void CameraSmoothLook::Describe(Type<CameraSmoothLook>& t) {
    t.Name("CameraSmoothLook").Base<CameraBase>();
    t.Field("damping", &CameraSmoothLook::damping);
    t.Field("smooth", &CameraSmoothLook::smooth);
}

static constexpr float kFastest = 60;  // degrees a second

// Moves from one place beside a truck to another: round the truck, not over it, and no faster than one can watch.
static Vec3 Swing(Vec3 from, Vec3 to, float share, float seconds) {
    const auto yaw = [](Vec3 way) { return std::atan2(way.x, way.z) / kRadians; };
    const auto length = [](Vec3 way) { return Length(Vec2{way.x, way.z}); };
    const float turn = std::clamp(DeltaAngle(yaw(from), yaw(to)) * share, -kFastest * seconds, kFastest * seconds);
    const Vec3 way = Quat::Euler({0, yaw(from) + turn, 0}) * Vec3::Forward() * Lerp(length(from), length(to), share);
    return way + Vec3::Up() * Lerp(from.y, to.y, share);
}

void CameraSmoothLookFrame::OnUpdate() {
    if (!lookAtTarget || !target || !trackRigidbody) return;
    const float seconds = Time::Delta();
    const Vec3 away = Normalise(target->Position() - lookAtTarget->Position());
    const float back = Length(trackRigidbody->Velocity()) * trackingLead + distance;
    const Vec3 goal = target->Position() + away * back + Vec3{0, height, 0};
    if (Distance(GetTransform().Position(), shown_) > 0.1f)
        free_ = GetTransform().Position();          // other code has moved the camera
    free_ += trackRigidbody->Velocity() * seconds;  // without this, a fast truck would leave the camera behind
    const Vec3 focus = target->Position();
    free_ = focus + Swing(free_ - focus, goal - focus, Clamp01(damping * seconds), seconds);
    const Vec3 wanted = ClampAboveGround(focus, ClampToGeometry(focus, free_, seconds));
    const Vec3 place = stand_.Near(ClampOutOfTruck(focus, wanted, seconds), focus, seconds);
    shown_ = place;
    OpenViewOf(focus);
    const Quat goalTurn = HoldInPicture(Quat::Look(lookAtTarget->Position() - place), place, focus);
    const Quat before = GetTransform().Rotation();
    // share of the turn for each second, so that the picture never turns faster than kFastest
    const float most = kFastest / std::max(Angle(before, goalTurn), 1.f);
    const Quat turn = Slerp(before, goalTurn, std::min(rotationDamping, most) * seconds);
    GetTransform().SetPose(place, HoldInPicture(turn, place, focus));
}

void CameraSmoothLookFrame::Describe(Type<CameraSmoothLookFrame>& t) { t.Name("CameraSmoothLookFrame").Base<CameraBase>(); }

}  // namespace game
