#include "game/driving/cameras/camera_rotate.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "game/driving/cameras/outlook.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

static constexpr float kFastestSpin = 0.3f, kSpinUp = 0.5f;  // kSpinUp: how much the speed of the spin changes in a second

static bool OverControls(const Touch& finger) { return ui::EventSystem::IsOverAny(finger.position); }
static uint32_t BitOf(const Touch& finger) { return 1u << (finger.id & 31); }

static float EaseInOutCubic(float t) { return t < 0.5f ? 4 * t * t * t : 1 - std::pow(2 - 2 * t, 3.f) / 2; }

void CameraRotate::OnStart() {
    if (selectedCamera) selectedCamera->SetFieldOfView(defaultFov);
    if (Body* body = Get<Body>()) body->SetFrozen(body->Frozen() | Freeze::Turns);
}

void CameraRotate::OnLateUpdate() {
    NoteFingers();
    if (!Shown() || !target || stopped_ || (checkPause && UIPause::IsPaused())) return;
    const float seconds = Time::Scale() == 0 ? float(Time::FixedStep()) : Time::Delta();
    const bool free = allowRotation && !blockRotation && transitionT_ >= 1;
    if (free && Dragged()) Drag(seconds);
    else Coast(seconds);
    y = std::clamp(std::fmod(y, 360.f), yMinLimit, yMaxLimit);
    inputDirection = xFriction < 0 ? -1 : 1;
    if (free && allowZoom) UpdatePinchZoom();
    LimitDistance();
    Place(Glide({x, y, distance, target->Position() + LookAtVector()}, seconds), seconds);
}

// ---- Fingers

// Notes for each finger whether it went down on a control. It still belongs to that after a slider was pulled beyond its
// end, or a button has gone with its panel.
void CameraRotate::NoteFingers() {
    for (const Touch& finger : Input::Touches())
        if (const uint32_t bit = BitOf(finger); finger.phase == TouchPhase::Began)
            onControls_ = OverControls(finger) ? onControls_ | bit : onControls_ & ~bit;
}

bool CameraRotate::MayTurn(const Touch& finger) const {
    return overrideUIPointer || !(onControls_ & BitOf(finger) || OverControls(finger));
}

bool CameraRotate::Dragged() const {
    const auto fingers = Input::Touches();
    if (fingers.empty()) return Input::Held(Key::MouseLeft);  // a held mouse button counts as a drag
    return fingers.size() == 1 && MayTurn(fingers[0]);
}

void CameraRotate::Drag(float seconds) {
    const float wide = Clamp01((selectedCamera->FieldOfView() - 15) / 105);
    xSpeed = ySpeed = (1.5f - wide) * 120;

    const auto fingers = Input::Touches();
    chosenAt_ = target->Position() + LookAtVector();
    const bool moved = !fingers.empty() && fingers[0].phase == TouchPhase::Moved;
    constexpr float kTuned = 1 / 60.f;  // the frame for which the speeds were chosen: a drag turns as far on any machine
    const Vec2 pull = moved ? fingers[0].delta * (kTuned * kTuned / seconds) * touchSensitivity : Vec2{};
    const float share = Clamp01(1 - std::exp(-inputSmoothing * seconds));
    xFriction += (pull.x - xFriction) * share;
    yFriction += (pull.y - yFriction) * share;
    x += xSpeed * xFriction * distance * seconds;
    y -= ySpeed * yFriction * distance * seconds;
}

void CameraRotate::Coast(float seconds) {
    const float own = autoRotate ? inputDirection * rotateXSpeed : 0;
    xFriction =
        MoveTowards(std::clamp(xFriction, -kFastestSpin, kFastestSpin), own, (autoRotate ? kSpinUp : slowDownX) * seconds);
    yFriction =
        MoveTowards(std::clamp(yFriction, -kFastestSpin, kFastestSpin), own, (autoRotate ? kSpinUp : slowDownY) * seconds);
    if (useIdealYAngle) y += MoveTowards(0, DeltaAngle(y, idealYAngle), seconds * ySpeed * 0.5f);
    x += seconds * xSpeed * xFriction * distance;
    y -= seconds * ySpeed * yFriction;
    if (autoRotate) {
        x += rotateXSpeed * seconds * 60;
        y -= rotateYSpeed * seconds * 60;
    }
}

void CameraRotate::UpdatePinchZoom() {
    const auto fingers = Input::Touches();
    if (fingers.size() != 2 || !MayTurn(fingers[0]) || !MayTurn(fingers[1])) return;
    const float now = Distance(fingers[0].position, fingers[1].position);
    const float before = Distance(fingers[0].position - fingers[0].delta, fingers[1].position - fingers[1].delta);
    if (now >= 1 && before >= 1) distance = std::clamp(before / now * distance, distanceMin, distanceMax);
}

// ---- Where that puts it

void CameraRotate::LimitDistance() {
    if (distanceMaxAtMaxY >= distanceMax || yMaxLimit <= yMinLimit) return;
    const float most = Lerp(distanceMax, distanceMaxAtMaxY, (y - yMinLimit) / (yMaxLimit - yMinLimit));
    distance = std::max(std::min(distance, most), distanceMin);
}

CameraRotate::View CameraRotate::Glide(const View& wanted, float seconds) {
    if (transitionT_ >= 1) return wanted;
    transitionT_ = std::min(transitionT_ + seconds / std::max(transitionDuration, 0.0001f), 1.f);
    const float t = Clamp01(EaseInOutCubic(transitionT_));
    const View& from = transitionFrom_;
    return {from.x + DeltaAngle(from.x, wanted.x) * t, from.y + DeltaAngle(from.y, wanted.y) * t,
            Lerp(from.distance, wanted.distance, t), Lerp(from.focus, wanted.focus, t)};
}

void CameraRotate::Place(View view, float seconds) {
    constexpr float kSinks = 3;  // degrees a second
    view.y += raised_ = MoveTowards(raised_, 0, kSinks * seconds);
    const float lowest = GroundPitchLimit(view.focus, view.distance);
    view.y = std::max(view.y, lowest);
    y = std::max(y, lowest);
    rendered_ = view;
    hasRenderedPose_ = true;
    const Quat rotation = Quat::Euler({view.y, view.x, 0});
    const Vec3 wanted = view.focus + rotation * Vec3{0, 0, -view.distance};
    if (staysBeforeWalls) {
        PlaceBeforeWalls(view.focus, wanted, seconds);
    } else {
        const Vec3 place = LiftOutOfGround(wanted);
        GetTransform().SetPose(place, place == wanted ? rotation : Quat::Look(view.focus - place));
    }
    OpenViewOf(view.focus);
    selectedCamera->SetFieldOfView(MoveTowards(selectedCamera->FieldOfView(), defaultFov, seconds * fovDamping));
}

// Before a wall, the camera comes closer. Once that has taken a tenth of the distance, or something else hides the truck, it
// depends on who caused it: if the truck drove there, the camera cuts to a free side; if the camera turned there by itself,
// it turns back; if the player turned it, it looks down from above.
void CameraRotate::PlaceBeforeWalls(Vec3 focus, Vec3 wanted, float seconds) {
    constexpr float kMoved = 0.1f, kGentle = 0.4f, kRoom = 5;  // metres; a share of the usual speed; metres
    constexpr float kNear = 0.8f, kPushed = 0.9f;              // shares of `distance`
    constexpr double kAgain = 0.2;                             // seconds
    const Vec3 middle = MiddleOf(focus);
    const float room = std::min(kRoom, kNear * distance);
    Vec3 place = ClampToGeometry(middle, wanted, seconds, kGentle);
    const bool hasDriven = Distance(focus, chosenAt_) > kMoved;
    const auto isLosing = [&] { return hasDriven && Outlook(*target).LosesAlong(place - target->Position()); };
    if (Time::Now() > nextChoice_ && (Distance(place, focus) < kPushed * distance || isLosing())) {
        nextChoice_ = Time::Now() + kAgain;
        if (hasDriven) {
            const Vec2 before{x, raised_};
            TurnToFreeSide();
            if (Vec2{x, raised_} != before) ForgetWalls();
            place = ClampToGeometry(middle, focus + Quat::Euler({y + raised_, x, 0}) * Vec3{0, 0, -distance}, seconds);
        } else if (autoRotate) {
            xFriction = -xFriction, inputDirection = -inputDirection;
        }
    }
    place = stand_.Near(ClampOutOfTruck(focus, place, seconds, room), focus, seconds);
    GetTransform().SetPose(place, Quat::Look(focus - place));
}

// The focus may lie in the ground, and from there everything is in the way.
Vec3 CameraRotate::MiddleOf(Vec3 focus) { return ClampAboveGround(focus, focus) + Vec3::Up(); }

void CameraRotate::TurnToFreeSide() {
    constexpr int kTries = 12;
    constexpr float kTurn = 360.f / kTries, kRoom = 0.5f;  // degrees, metres
    chosenAt_ = target->Position() + LookAtVector();
    const Outlook outlook(*target);
    const Vec3 middle = MiddleOf(chosenAt_);
    const float before = x;
    float most = 0;
    for (const float raised : {0.f, std::max(35 - y, 0.f), std::max(60 - y, 0.f)})
        for (int i = 0; i < kTries && most < 1; i++) {
            const float yaw = before + float(i % 2 ? -(i + 1) / 2 : i / 2) * kTurn;
            const Vec3 offset = Quat::Euler({y + raised, yaw, 0}) * Vec3{0, 0, -distance};
            const Vec3 way = chosenAt_ + offset - middle;
            if (Physics::Sweep(Volume::Ball(middle, kRoom), way, Length(way), {.layers = BlockerMask()})) continue;
            if (const float share = outlook.Along(offset); share > most) most = share, x = yaw, raised_ = raised;
        }
}

// ---- Calls for screens that show a truck

void CameraRotate::SetAngle(int newX, int newY) {
    OnStart();
    transitionT_ = 1;
    x = float(newX);
    y = float(newY);
    OnLateUpdate();
}

void CameraRotate::ChangeTargetMode(bool close, Transform& next, float newX, float newY, float newDistance, bool block) {
    Reset();
    x = newX;
    y = newY;
    if (close) {
        distance = newDistance;
        oldXSpeed_ = xSpeed;
        oldYSpeed_ = ySpeed;
    } else {
        distance = defaultDistance;
        xSpeed = oldXSpeed_;
        ySpeed = oldYSpeed_;
    }
    target = &next;
    if (hasRenderedPose_ && transitionDuration > 0) {
        transitionFrom_ = rendered_;
        transitionT_ = 0;
    } else {
        GetTransform().LookAt(next.Position());
    }
    blockRotation = block;
}

// The yaw, pitch and distance of a close view of this part.
static Vec3 CloseView(UpgradeType type) {
    switch (type) {
        case UpgradeType::Engine: return {-25, 13, 2.5f};
        case UpgradeType::Intake: return {-14, 13, 2.5f};
        case UpgradeType::Exhaust: return {-29, 10, 2.5f};
        case UpgradeType::Transmission: return {170, 10, 2.5f};
        case UpgradeType::Suspension: return {18, 20, 1.5f};
        default: return {0, 0, 3};
    }
}

void CameraRotate::ChangeMode(CameraRotateState state, TruckUpgrade* part) {
    if (state == cameraState_ && part == currentUpgrade_.Get()) return;
    cameraState_ = state;
    currentUpgrade_ = part;
    if (state == CameraRotateState::Orbit || !part) {
        if (target) ChangeTargetMode(true, *target, 0, 4, defaultDistance, false);
        return;
    }
    Transform& shown = part->cameraTarget ? *part->cameraTarget : part->GetTransform();
    const Vec2 own = part->startingRotation;
    const Vec3 usual = CloseView(part->upgradeType);
    if (Length(own) < 1e-5f) ChangeTargetMode(true, shown, usual.x, usual.y, usual.z, false);
    else ChangeTargetMode(false, shown, own.x, own.y, defaultDistance, false);
}

void CameraRotate::ChangeInputDirection(float direction) {
    if (direction != 0) inputDirection = direction;
}

Task<> CameraRotate::Stop() {
    xFriction = yFriction = 0;
    co_await GameSeconds(1.5, Life());
    stopped_ = true;
}

Task<> CameraRotate::LerpToTarget(float toX, float toY) {
    while (std::abs(x - toX) > 0.1f && std::abs(y - toY) > 0.05f) {
        x = Lerp(x, toX, 5 * Time::Delta());
        y = Lerp(y, toY, 5 * Time::Delta());
        co_await NextFrame(Life());
    }
}

void CameraRotate::Describe(Type<CameraRotate>& t) {
    t.Name("CameraRotate").Base<CameraBase>();
    t.Field("distance", &CameraRotate::distance);
    t.Field("defaultDistance", &CameraRotate::defaultDistance);
    t.Field("distanceMin", &CameraRotate::distanceMin);
    t.Field("distanceMax", &CameraRotate::distanceMax);
    t.Field("distanceMaxAtMaxY", &CameraRotate::distanceMaxAtMaxY);
    t.Field("defaultFov", &CameraRotate::defaultFov);
    t.Field("rotateXSpeed", &CameraRotate::rotateXSpeed);
    t.Field("rotateYSpeed", &CameraRotate::rotateYSpeed);
    t.Field("autoRotate", &CameraRotate::autoRotate);
    t.Field("idealYAngle", &CameraRotate::idealYAngle);
    t.Field("useIdealYAngle", &CameraRotate::useIdealYAngle);
    t.Field("AllowZoom", &CameraRotate::allowZoom);
}

}  // namespace game
