#include "game/driving/cameras/camera_follow.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/types/type.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

static constexpr float kUpright = 0.2f;  // of the target's up: below, it lies on its side and has no heading

static float Yaw(Vec3 forward) { return Quat::Look(forward).Angles().y; }

// A truck that only slides backwards keeps its camera behind it.
static bool DriverBacksUp() {
    const UIButtonDrive* const controls = UIButtonDrive::Instance();
    return !controls || (controls->truck && controls->truck->pedals.braking > 0);
}

void CameraFollow::OnStart() {
    if (target) Initialise();
}

void CameraFollow::Initialise() {
    initialised = true;
    const Vec3 place = target->Position();
    usedTarget = place;
    wantedRotationAngle = currentRotationAngle = target->EulerAngles().y;
    usedDistance = distance;
    freeRotationBlend = freeRotation ? 1 : 0;
    yVelocity = 0;
    const Vec3 wanted = place + Vec3{0, height, 0} + Quat::Euler({0, currentRotationAngle, 0}) * Vec3{0, 0, -distance};
    GetTransform().SetPose(wanted, Quat::Look(place + LookAtVector() - wanted));
}

void CameraFollow::Show(bool shown) {
    CameraBase::Show(shown);
    if (shown && target) usedTarget = target->Position();
}

void CameraFollow::SetLookAtRigidbody(Body& body) { SetLookAtTransform(body.GetTransform()); }
void CameraFollow::SetLookAtTransform(Transform& next) {
    target = &next;
    Initialise();
}

void CameraFollow::SetFollowTarget(Transform* next, bool useFreeRotation, float smoothTime) {
    if (next == target.Get() && useFreeRotation == freeRotation) return;
    smoothTime = std::max(smoothTime, 0.f);
    if (next != target.Get() && initialised && target && next && smoothTime > 0) {
        handover = {target, usedTarget, Time::Now(), smoothTime, true};
    } else {
        handover = {};
        if (next) usedTarget = next->Position();
    }
    target = next;
    freeRotation = useFreeRotation;
    freeRotationBlendDuration = smoothTime;
    if (smoothTime == 0) freeRotationBlend = freeRotation ? 1 : 0;
}

// ---- Each frame

void CameraFollow::OnLateUpdate() {
    const float seconds = Time::Delta();
    if (!initialised || !target || seconds == 0) return;
    FollowTarget(seconds);
    ChooseHeading();
    Turn(seconds);

    const float now = GetTransform().Position().y;
    const float up = now + (usedTarget.y + height - now) * heightDamping * seconds;
    const Vec3 boom = Quat::Euler({0, currentRotationAngle, 0}) * Vec3{0, 0, -usedDistance};
    const Vec3 wanted = Vec3{usedTarget.x, up, usedTarget.z} + boom;
    const Vec3 focus = (handover.active ? usedTarget : target->Position()) + LookAtVector();
    const Vec3 place = ClampAboveGround(focus, ClampToGeometry(focus, wanted, seconds));
    GetTransform().SetPose(place, Quat::Look(focus - place));
}

void CameraFollow::FollowTarget(float seconds) {
    const Vec3 place = target->Position();
    if (handover.active) {
        const float t = Clamp01(float(Time::Now() - handover.started) / handover.duration);
        const Vec3 from = handover.from ? handover.from->Position() : handover.fromPosition;
        usedTarget = Lerp(from, place, t * t * (3 - 2 * t));
        if (t == 1) handover = {};
    } else {
        usedTarget = lerpToTarget ? Lerp(usedTarget, place, lerpTargetDamping * seconds) : place;
    }
}

void CameraFollow::ChooseHeading() {
    if (!parentRigidbody || target->Up().y <= kUpright) return;
    const float ahead = Dot(parentRigidbody->GetTransform().Forward(), parentRigidbody->Velocity());
    if (ahead > 0) reverse = false;
    else if (ahead < -velocityThresholdRotate && DriverBacksUp()) reverse = true;
    wantedRotationAngle = reverse ? Yaw(-target->Forward()) : target->EulerAngles().y;
}

void CameraFollow::Turn(float seconds) {
    const float goal = freeRotation ? 1 : 0;
    freeRotationBlend = MoveTowards(freeRotationBlend, goal, seconds / std::max(freeRotationBlendDuration, 0.01f));
    if (freeRotationBlend >= 0.999f) {
        yVelocity = 0;
        return;
    }
    const float turn = DeltaAngle(currentRotationAngle, wantedRotationAngle);
    const float turned = lerpToTarget ? turn * Clamp01(lerpTargetDamping * seconds)
                                      : SmoothDamp(0, turn, yVelocity, rotationSnapTime, seconds);
    currentRotationAngle += turned * (1 - freeRotationBlend);
}

void CameraFollow::Describe(Type<CameraFollow>& t) {
    t.Name("CameraFollow").Base<CameraBase>();
    t.Field("distance", &CameraFollow::distance);
    t.Field("height", &CameraFollow::height);
    t.Field("heightDamping", &CameraFollow::heightDamping);
    t.Field("rotationSnapTime", &CameraFollow::rotationSnapTime);
    t.Field("velocityThresholdRotate", &CameraFollow::velocityThresholdRotate);
    t.Field("lerpToTarget", &CameraFollow::lerpToTarget);
    t.Field("lerpTargetDamping", &CameraFollow::lerpTargetDamping);
    t.Field("parentRigidbody", &CameraFollow::parentRigidbody);
}

}  // namespace game
