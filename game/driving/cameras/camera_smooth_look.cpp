#include "game/driving/cameras/camera_smooth_look.h"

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

void CameraSmoothLookFrame::OnUpdate() {
    if (!lookAtTarget || !target || !trackRigidbody) return;
    const float seconds = Time::Delta();
    const Vec3 away = Normalise(target->Position() - lookAtTarget->Position());
    const float back = Length(trackRigidbody->Velocity()) * trackingLead + distance;
    const Vec3 goal = target->Position() + away * back + Vec3{0, height, 0};
    if (Distance(GetTransform().Position(), shown_) > 0.1f) free_ = GetTransform().Position();  // it was put there
    free_ = Lerp(free_ + trackRigidbody->Velocity() * seconds, goal, damping * seconds);  // else a fast truck outruns it
    const Vec3 focus = target->Position();
    const Vec3 place = ClampOutOfTruck(focus, ClampAboveGround(focus, ClampToGeometry(focus, free_, seconds)));
    shown_ = place;
    OpenViewOf(focus);
    const Quat wanted = HoldInPicture(Quat::Look(lookAtTarget->Position() - place), place, focus);
    const Quat turn = Slerp(GetTransform().Rotation(), wanted, rotationDamping * seconds);
    GetTransform().SetPose(place, HoldInPicture(turn, place, focus));
}

void CameraSmoothLookFrame::Describe(Type<CameraSmoothLookFrame>& t) { t.Name("CameraSmoothLookFrame").Base<CameraBase>(); }

}  // namespace game
