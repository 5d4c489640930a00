#include "game/editor/cameras/camera_movement.h"

#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/editor/viewport/pointer.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/menu_keys.h"

using namespace engine;

namespace game {
namespace {

constexpr float kLinesOfReference = 1080;  // speeds of fingers were chosen on a screen with so many lines

float AngleOf(Vec2 line) { return std::atan2(line.y, line.x) / kRadians; }
bool IsUpOrDown(Vec2 travel) { return std::abs(travel.y) > std::abs(travel.x); }

}  // namespace

void CameraMovement::OnUpdate() {
    UpdateStick();
    const bool claimed = InputConsumption::IsInputBeingConsumed(PointerDescription::MouseLeft) ||
                         InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0);
    const Touch* const finger = FindFinger(0);
    if (claimed || !finger) cameraMoveState_ = Gesture::None;
    if (!finger) UpdateMouse(claimed);
    else if (claimed) mouse0StartOverUI_ = true;
    else UpdateFingers(*finger, FindFinger(1));
}

// Moves the camera with the mouse. A brush takes the left button for itself; the others still work.
void CameraMovement::UpdateMouse(bool leftIsTaken) {
    const Vec2 mouse = Input::MousePosition(), before = std::exchange(previousScreenPoint_, mouse);
    if (leftIsTaken) mouse0StartOverUI_ = true;
    else if (Input::Pressed(Key::MouseLeft)) mouse0StartOverUI_ = IsOverUi(mouse);
    else if (Input::Held(Key::MouseLeft) && !mouse0StartOverUI_) Pan(before, mouse);

    if (const float notches = Input::Named("zoom").Value(); notches != 0 && !IsOverUi(mouse))
        ZoomBy(-notches * editorZoomSpeed, -notches * editorZoomSpeed * Zoom() / 30);

    if (Input::Pressed(Key::MouseRight)) mouse1StartOverUI_ = IsOverUi(mouse);
    if (!Input::Held(Key::MouseRight) || mouse1StartOverUI_ || IsOrthographic()) return;
    TiltBy(-Input::Named("mouse y").Value() * smoot * editorTiltSpeed * 100);
    TurnBy(Input::Named("mouse x").Value() * smoot * editorRotSpeed * 100);
}

void CameraMovement::UpdateStick() {
    constexpr float kDegrees = 90, kCloser = 1.2f;  // each second: degrees, and a share of the zoom
    const Vec2 stick = ScreenIsFree() ? Hands::PadStick(Hands::Stick::Right) * Time::UnscaledDelta() : Vec2();
    if (stick == Vec2()) return;
    if (!IsOrthographic()) TurnBy(stick.x * kDegrees);
    ZoomBy(-stick.y * kCloser * cam->HalfHeight(), -stick.y * kCloser * Zoom());
}

void CameraMovement::UpdateFingers(const Touch& first, const Touch* second) {
    if (first.phase == TouchPhase::Began) touch0StartOverUI_ = IsOverUi(first.position);
    if (second && second->phase == TouchPhase::Began) touch1StartOverUI_ = IsOverUi(second->position);
    if (touch0StartOverUI_ || (second && touch1StartOverUI_)) return;
    if (second) return UpdateTwoFingers(first, *second);
    cameraMoveState_ = Gesture::None;
    if (first.phase == TouchPhase::Moved) Pan(first.position - first.delta, first.position);
}

void CameraMovement::UpdateTwoFingers(const Touch& a, const Touch& b) {
    using enum Gesture;
    const Vec2 line = b.position - a.position;
    if (a.phase == TouchPhase::Began || b.phase == TouchPhase::Began)
        touch0StartPos_ = a.position, touch1StartPos_ = b.position, startAngle_ = AngleOf(line);
    const Vec2 startLine = touch1StartPos_ - touch0StartPos_;
    const Vec2 travelA = a.position - touch0StartPos_, travelB = b.position - touch1StartPos_;
    const float perPixel = kLinesOfReference / ScreenSize().y * smoot;

    const bool together = a.delta.y * b.delta.y >= 0 && IsUpOrDown(travelA) && IsUpOrDown(travelB);
    if (together && cameraMoveState_ != Zoom && cameraMoveState_ != Rotate && !IsOrthographic()) {
        TiltBy(-(travelA.y + travelB.y) / 2 * perPixel * mobileTiltSpeed * 0.05f);
        cameraMoveState_ = Tilt;
    }
    if (cameraMoveState_ == Tilt) return;

    const Gesture before = cameraMoveState_;
    if (std::abs(Length(line) - Length(startLine)) > zoomSensitivity || before != None) {
        const float closer = Length(line - b.delta + a.delta) - Length(line);
        ZoomBy(closer * smoot * mobileZoomSpeed, closer * perPixel * mobileZoomSpeed);
        cameraMoveState_ = Zoom;
    }
    if (Angle(startLine, line) > rotateSensitivity || before == Rotate || (cameraMoveState_ == Zoom && !IsOrthographic())) {
        TurnBy(DeltaAngle(std::exchange(startAngle_, AngleOf(line)), AngleOf(line)));
        cameraMoveState_ = Rotate;
    }
}

std::optional<Vec3> CameraMovement::GroundUnder(Vec2 screen) const {
    const Ray ray = cam->RayAt(screen);
    float distance;
    return Plane().Meets(ray, distance) && distance < cam->Far() ? std::optional(ray.At(distance)) : std::nullopt;
}

void CameraMovement::Pan(Vec2 from, Vec2 to) {
    const auto grabbed = GroundUnder(from), now = GroundUnder(to);
    if (!grabbed || !now) return;
    const Vec3 wanted = GetTransform().Position() - (*now - *grabbed);
    const auto* bounds = RoamingCameraBounds::GetActiveBounds(GetObject().InScene());
    MoveToPosition(bounds ? bounds->ClosestPoint(wanted) : wanted);
}

void CameraMovement::ZoomBy(float flat, float metres) {
    if (IsOrthographic()) cam->SetHalfHeight(std::clamp(cam->HalfHeight() + flat, minZoom, maxZoom));
    else SetZoom(Zoom() + metres);
}

void CameraMovement::TiltBy(float degrees) {
    const Vec3 forward = tilter->LocalRotation() * Vec3::Forward();
    tilter->SetLocalEulerAngles({std::clamp(AngleOf({forward.z, -forward.y}) + degrees, minRot, maxRot), 0, 0});
}

void CameraMovement::TurnBy(float degrees) {
    rotor->SetLocalRotation(Quat::Euler({0, degrees, 0}) * rotor->LocalRotation());
}

float CameraMovement::Zoom() const { return -cam->GetTransform().LocalPosition().z; }
void CameraMovement::SetZoom(float zoom) {
    cam->GetTransform().SetLocalPosition({0, 0, -std::clamp(zoom, minZoom, maxZoom)});
    cam->shadowsAhead = Zoom();
    cam->shadowsWidth = Zoom() > 45 ? 240 : 120;
}

void CameraMovement::MoveToPosition(Vec3 place) {
    GetTransform().SetPosition({std::clamp(place.x, minXpos, maxXpos), 0, std::clamp(place.z, minYpos, maxYpos)});
}

void CameraMovement::LookFrom(Vec3 position, Quat rotation) {
    const Vec3 angles = rotation.Angles();
    tilter->SetLocalEulerAngles({std::clamp(DeltaAngle(0, angles.x), minRot, maxRot), 0, 0});
    rotor->SetLocalEulerAngles({0, angles.y, 0});
    const Vec3 forward = cam->GetTransform().Forward();
    const float toGround = std::abs(forward.y) <= 0.01f ? 0 : -position.y / forward.y;
    SetZoom(toGround);
    MoveToPosition(position + forward * toGround);
}

void CameraMovement::Focus(const Bounds& box) {
    const Vec3 forward = cam->GetTransform().Forward();
    MoveToPosition(std::abs(forward.y) <= 0.01f ? box.centre : box.centre - forward * (box.centre.y / forward.y));
    SetZoom(std::clamp(Zoom(), minFocusZoom, maxFocusZoom));
}

void CameraMovement::SetOrthographic(bool ortho, bool tilt, bool rts) {
    // metres; kStandBack: far enough that nothing in front is cut off
    constexpr float kFlatHalfHeight = 50, kStandBack = 200;
    maxZoom = 350;
    if (!ortho) return cam->SetHalfHeight(0);
    if (!rts || !IsOrthographic()) cam->SetHalfHeight(kFlatHalfHeight);
    SetZoom(kStandBack);
    tilter->SetLocalEulerAngles({rts ? 0.f : 90.f, 0, 0});
    rotor->SetLocalEulerAngles(rts ? Vec3{45, 30, 0} : Vec3{0, tilt ? 90.f : 0.f, 0});
    if (rts) maxZoom = 60;
}

void CameraMovement::Describe(Type<CameraMovement>& t) {
    using T = CameraMovement;
    t.Name("CameraMovement").Base<Behaviour>();
    t.Field("cam", &T::cam);
    t.Field("rotor", &T::rotor);
    t.Field("tilter", &T::tilter);
    t.Field("minXpos", &T::minXpos);
    t.Field("maxXpos", &T::maxXpos);
    t.Field("minYpos", &T::minYpos);
    t.Field("maxYpos", &T::maxYpos);
    t.Field("minZoom", &T::minZoom);
    t.Field("maxZoom", &T::maxZoom);
    t.Field("minFocusZoom", &T::minFocusZoom);
    t.Field("maxFocusZoom", &T::maxFocusZoom);
    t.Field("minRot", &T::minRot);
    t.Field("maxRot", &T::maxRot);
    t.Field("editorRotSpeed", &T::editorRotSpeed);
    t.Field("editorTiltSpeed", &T::editorTiltSpeed);
}

}  // namespace game
