#include "game/driving/cameras/camera_follow.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/types/type.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

static constexpr float kUpright = 0.2f;  // y of the target's up vector: below this, it lies on its side and has no heading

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
    yVelocity_ = rise_ = riseVelocity_ = drop_ = dropVelocity_ = 0;
    velocity_ = {}, spin_ = 0, onCourse_ = 1;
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
    last_.reset();
    onCourse_ = 1;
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
    if (!handover_.active && WasPlaced(seconds)) last_.reset(), ForgetWalls(), Initialise();
    const float jump = Jump();
    FollowTarget(seconds);
    ChooseHeading();
    JudgeCourse(jump, seconds);
    Turn(seconds);
    OverlookTruck(jump, seconds);

    // In the air the camera looks down over the truck from a little further off, and follows its height faster.
    constexpr float kRise = 1.7f, kAhead = 0.7f, kBack = 0.25f, kKeepsUp = 4;  // metres, metres, a share, a second
    const float above = height + kRise * rise_, away = 1 + kBack * std::min(rise_, 1.5f),
                behind = std::sqrt(
                    std::max((usedDistance_ * usedDistance_ + height * height) * away * away - above * above, 1.f));
    const Vec3 ahead = Quat::Euler({0, currentRotationAngle_, 0}) * Vec3::Forward();
    const float now = GetTransform().Position().y + velocity_.y * Clamp01(rise_) * seconds;
    const float up = now + (usedTarget_.y + above - now) * Clamp01((heightDamping + kKeepsUp * rise_) * seconds);
    const Vec3 followed = handover_.active ? usedTarget_ : target->Position(), focus = followed + LookAtVector();
    // without this, a truck that backs up would come too near
    const float lag = std::max(Dot(usedTarget_ - followed, ahead), 0.f);
    const Vec3 wanted = Vec3{usedTarget_.x, up, usedTarget_.z} - ahead * (behind + lag);
    const Vec3 clear = ClampOutOfTruck(focus, ClampAboveGround(focus, ClampToGeometry(focus, wanted, seconds)), seconds);
    const Vec3 place = stand_.Near(clear, focus, seconds);

    // On the ground, the picture shows what lies ahead. In the air, and where a wall leaves little room, it shows all of the truck.
    constexpr float kDrops = 0.15f;  // seconds
    constexpr float kLittle = 0.8f;  // share of the usual distance, below which there is little room
    const float near = Clamp01((1 - Distance(focus, place) / usedDistance_) / (1 - kLittle));
    const float drop = DropToShow(Distance(focus, place)) * std::max(Clamp01(rise_), near);
    drop_ = SmoothDamp(drop_, drop, dropVelocity_, kDrops, seconds);
    GetTransform().SetPose(place, Quat::Look(focus + ahead * (kAhead * rise_) - place) * Quat::Euler({drop_, 0, 0}));
    OpenViewOf(focus);
}

// How surely the truck is in the air, by its height above the ground, since one that hops over a bump isn't yet. 1: surely.
// More than 1: so high that the stands would fill the picture.
float CameraFollow::Jump() {
    constexpr float kLow = 1.6f, kHigh = 4.5f, kHighest = 12, kMore = 0.5f;  // metres, from the ground to the chassis
    const float* const ground = clampToGeometry ? TryGroundHeight(target->Position() + LookAtVector()) : nullptr;
    if (!ground) return 0;
    const float up = target->Position().y - *ground;
    return Clamp01((up - kLow) / (kHigh - kLow)) + kMore * Clamp01((up - kHigh) / (kHighest - kHigh));
}

// The camera stays up while the truck tumbles on. A truck that stands on its tail or its nose is as tall as the picture, so
// the camera must rise further to see past it. Before a stand, which would fill the picture, it looks down more steeply.
void CameraFollow::OverlookTruck(float jump, float seconds) {
    // kTilted, kStands: how far the nose points up or down, of 1.
    constexpr float kOnEnd = 1.7f, kTilted = 0.45f, kStands = 0.85f;
    constexpr float kUp = 0.22f, kDown = 0.6f;  // seconds
    // kSteep: how much further the camera rises before a stand; the others in metres
    constexpr float kSteep = 1, kStand = 20, kNear = 8, kAbove = 4;
    const float stands = Clamp01((std::abs(target->Forward().y) - kTilted) / (kStands - kTilted));
    float goal = std::max({jump, kOnEnd * stands, 1 - onCourse_});
    if (onCourse_ < 1 && clampToGeometry) {
        const Vec3 ahead = Quat::Euler({0, currentRotationAngle_, 0}) * Vec3::Forward();
        const auto stand =
            Physics::Raycast({target->Position() + Vec3::Up() * kAbove, ahead}, kStand, {.layers = BlockerMask()});
        if (stand) goal += kSteep * (1 - onCourse_) * Clamp01((kStand - stand->distance) / (kStand - kNear));
    }
    rise_ = std::clamp(SmoothDamp(rise_, goal, riseVelocity_, goal > rise_ ? kUp : kDown, seconds), 0.f, kOnEnd + kSteep);
}

// Whether the target was put somewhere else, too far away for the camera to glide there, or back on its wheels.
bool CameraFollow::WasPlaced(float seconds) const {
    constexpr float kFastest = 120, kNear = 8;       // m/s; metres
    constexpr float kFastestSpin = 700, kTurn = 40;  // degrees a second; degrees
    return last_ && (Distance(last_->place, target->Position()) > kNear + kFastest * seconds ||
                     Angle(last_->turn, target->Rotation()) > kTurn + kFastestSpin * seconds);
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

// Judged by the target's own movement, since the camera can also follow others than the truck of parentRigidbody.
void CameraFollow::JudgeCourse(float jump, float seconds) {
    constexpr float kSmoothing = 0.1f, kLoses = 0.1f, kFinds = 0.25f;  // seconds
    // limits for Jump(), for the y of the target's up vector, and for onCourse_
    constexpr float kFlies = 0.3f, kTilts = 0.5f, kInSlides = 0.6f;
    constexpr float kSpins = 150, kSlides = 4, kDrives = 3;  // degrees a second; m/s
    const Pose now{target->Position(), target->Rotation()};
    if (last_) {
        const float share = Clamp01(seconds / kSmoothing);
        velocity_ = Lerp(velocity_, (now.place - last_->place) / seconds, share);
        spin_ = Lerp(spin_, Angle(last_->turn, now.turn) / seconds, share);
    }
    last_ = now;
    const float ahead = std::abs(Dot(velocity_, target->Forward())), aside = std::abs(Dot(velocity_, target->Right()));
    const bool slides = aside > std::max(ahead, kSlides);
    if (jump > kFlies || target->Up().y < kTilts || spin_ > kSpins) onCourse_ = MoveTowards(onCourse_, 0, seconds / kLoses);
    else if (slides || ahead > kDrives)
        onCourse_ = MoveTowards(onCourse_, slides ? kInSlides : 1, seconds / kFinds);  // drivers slide round tight bends
}

void CameraFollow::Turn(float seconds) {
    constexpr float kFastest = 140;  // degrees a second
    const float goal = freeRotation ? 1 : 0;
    freeRotationBlend_ = MoveTowards(freeRotationBlend_, goal, seconds / std::max(freeRotationBlendDuration_, 0.01f));
    if (freeRotationBlend_ >= 0.999f) {
        yVelocity_ = 0;
        return;
    }
    const float turn = DeltaAngle(currentRotationAngle_, wantedRotationAngle_);
    const auto limit = [turn](float most) { return std::clamp(turn, -most, most); };
    const float turned = lerpToTarget
                             ? limit(kFastest / lerpTargetDamping) * Clamp01(lerpTargetDamping * seconds)
                             : SmoothDamp(0, limit(kFastest * rotationSnapTime), yVelocity_, rotationSnapTime, seconds);
    currentRotationAngle_ += turned * (1 - freeRotationBlend_) * onCourse_;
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
