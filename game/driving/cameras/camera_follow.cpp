#include "game/driving/cameras/camera_follow.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/types/type.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"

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
    initialised_ = true;
    const Vec3 place = target->Position();
    usedTarget_ = place;
    wantedRotationAngle_ = currentRotationAngle_ = target->EulerAngles().y;
    usedDistance_ = distance;
    freeRotationBlend_ = freeRotation ? 1 : 0;
    yVelocity_ = rise_ = riseVelocity_ = 0;
    const Vec3 wanted = place + Vec3{0, height, 0} + Quat::Euler({0, currentRotationAngle_, 0}) * Vec3{0, 0, -distance};
    GetTransform().SetPose(wanted, Quat::Look(place + LookAtVector() - wanted));
}

void CameraFollow::Show(bool shown) {
    CameraBase::Show(shown);
    if (shown && target) usedTarget_ = target->Position();
}

void CameraFollow::SetLookAtRigidbody(Body& body) { SetLookAtTransform(body.GetTransform()); }
void CameraFollow::SetLookAtTransform(Transform& next) {
    target = &next;
    Initialise();
}

void CameraFollow::SetFollowTarget(Transform* next, bool useFreeRotation, float smoothTime) {
    if (next == target.Get() && useFreeRotation == freeRotation) return;
    lastPlace_.reset();
    smoothTime = std::max(smoothTime, 0.f);
    if (next != target.Get() && initialised_ && target && next && smoothTime > 0) {
        handover_ = {target, usedTarget_, Time::Now(), smoothTime, true};
    } else {
        handover_ = {};
        if (next) usedTarget_ = next->Position();
    }
    target = next;
    freeRotation = useFreeRotation;
    freeRotationBlendDuration_ = smoothTime;
    if (smoothTime == 0) freeRotationBlend_ = freeRotation ? 1 : 0;
}

// ---- Each frame

void CameraFollow::OnLateUpdate() {
    const float seconds = Time::Delta();
    if (!initialised_ || !target || seconds == 0) return;
    if (!handover_.active && WasPlaced(seconds)) Initialise();
    lastPlace_ = target->Position();
    FollowTarget(seconds);
    ChooseHeading();
    Turn(seconds);
    OverlookTruck(seconds);

    // In the air it looks over the truck, from a little further off, and keeps up with it.
    constexpr float kRise = 1.7f, kAhead = 0.7f, kBack = 0.25f, kKeepsUp = 4;  // metres, metres, a share, a second
    const float above = height + kRise * rise_, away = 1 + kBack * rise_,
                behind = std::sqrt(
                    std::max((usedDistance_ * usedDistance_ + height * height) * away * away - above * above, 1.f));
    const Vec3 ahead = Quat::Euler({0, currentRotationAngle_, 0}) * Vec3::Forward();
    const float now = GetTransform().Position().y;
    const float up = now + (usedTarget_.y + above - now) * Clamp01((heightDamping + kKeepsUp * rise_) * seconds);
    const Vec3 wanted = Vec3{usedTarget_.x, up, usedTarget_.z} - ahead * behind;
    const Vec3 focus = (handover_.active ? usedTarget_ : target->Position()) + LookAtVector();
    const Vec3 place = ClampOutOfTruck(focus, ClampAboveGround(focus, ClampToGeometry(focus, wanted, seconds)));

    // On the ground, the picture shows what lies ahead. In the air, and where a wall leaves little room, it shows all of the truck.
    constexpr float kLittle = 0.8f;  // share of the usual distance, below which there is little room
    const float near = Clamp01((1 - Distance(focus, place) / usedDistance_) / (1 - kLittle));
    const float drop = DropToShow(Distance(focus, place)) * std::max(Clamp01(rise_), near);
    GetTransform().SetPose(place, Quat::Look(focus + ahead * (kAhead * rise_) - place) * Quat::Euler({drop, 0, 0}));
    OpenViewOf(focus);
}

// By the height above the ground, since a truck that hops over a bump is not in the air yet. One that stands on its tail or its
// nose is as tall as the picture: only from higher still does one see past it.
void CameraFollow::OverlookTruck(float seconds) {
    constexpr float kLow = 1.6f, kHigh = 4.5f, kSmoothing = 0.22f;  // metres, from the ground to the chassis; seconds
    // kTilted, kStands: how far the nose points up or down, of 1.
    constexpr float kOnEnd = 1.7f, kTilted = 0.45f, kStands = 0.85f;
    const float* const ground = clampToGeometry ? TryGroundHeight(target->Position() + LookAtVector()) : nullptr;
    const float jump = ground ? Clamp01((target->Position().y - *ground - kLow) / (kHigh - kLow)) : 0;
    const float stands = Clamp01((std::abs(target->Forward().y) - kTilted) / (kStands - kTilted));
    const float goal = std::max(jump, kOnEnd * stands);
    rise_ = std::clamp(SmoothDamp(rise_, goal, riseVelocity_, kSmoothing, seconds), 0.f, kOnEnd);
}

// Somewhere else, where it would be a long way for the camera.
bool CameraFollow::WasPlaced(float seconds) const {
    constexpr float kFastest = 120, kNear = 8;  // m/s; metres
    return lastPlace_ && Distance(*lastPlace_, target->Position()) > kNear + kFastest * seconds;
}

void CameraFollow::FollowTarget(float seconds) {
    const Vec3 place = target->Position();
    if (handover_.active) {
        const float t = Clamp01(float(Time::Now() - handover_.started) / handover_.duration);
        const Vec3 from = handover_.from ? handover_.from->Position() : handover_.fromPosition;
        usedTarget_ = Lerp(from, place, t * t * (3 - 2 * t));
        if (t == 1) handover_ = {};
    } else {
        usedTarget_ = lerpToTarget ? Lerp(usedTarget_, place, lerpTargetDamping * seconds) : place;
    }
}

void CameraFollow::ChooseHeading() {
    if (!parentRigidbody || target->Up().y <= kUpright) return;
    const float ahead = Dot(parentRigidbody->GetTransform().Forward(), parentRigidbody->Velocity());
    if (ahead > 0) reverse_ = false;
    else if (ahead < -velocityThresholdRotate && DriverBacksUp()) reverse_ = true;
    wantedRotationAngle_ = reverse_ ? Yaw(-target->Forward()) : target->EulerAngles().y;
}

void CameraFollow::Turn(float seconds) {
    const float goal = freeRotation ? 1 : 0;
    freeRotationBlend_ = MoveTowards(freeRotationBlend_, goal, seconds / std::max(freeRotationBlendDuration_, 0.01f));
    if (freeRotationBlend_ >= 0.999f) {
        yVelocity_ = 0;
        return;
    }
    const float turn = DeltaAngle(currentRotationAngle_, wantedRotationAngle_);
    const float turned = lerpToTarget ? turn * Clamp01(lerpTargetDamping * seconds)
                                      : SmoothDamp(0, turn, yVelocity_, rotationSnapTime, seconds);
    currentRotationAngle_ += turned * (1 - freeRotationBlend_);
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
