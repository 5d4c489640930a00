#include "game/driving/cameras/camera_orbit.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "game/framework/core/player_actions.h"

using namespace engine;

namespace game {

void CameraOrbit::OnLateUpdate() {
    if (!target) return;
    Transform& own = GetTransform();
    const Vec3 centre = target->Position();
    const Quat turn = Quat::AngleAxis(speed * Time::Delta(), axis);
    own.SetPose(centre + turn * (own.Position() - centre), turn * own.Rotation());
    if (lookAt) own.LookAt(centre);
}

void CameraOrbit::Describe(Type<CameraOrbit>& t) {
    t.Name("CameraOrbit").Base<CameraBase>();
    t.Field("axis", &CameraOrbit::axis);
    t.Field("lookAt", &CameraOrbit::lookAt);
    t.Field("speed", &CameraOrbit::speed);
}

// ---- By mouse

static constexpr float DragThreshold = 5;  // pixels
static constexpr float kPullPerPixel = 0.1f;

void CameraMouseOrbit::OnEnable() {
    Transform& own = GetTransform();
    if (!target) {
        tempTarget_ = &SceneObject::Create("Cam Target");
        target = &tempTarget_->GetTransform();
        target->SetPosition(own.Position() + own.Forward() * distance);
    }
    distance = currentDistance_ = desiredDistance_ = Distance(own.Position(), target->Position());
    rotation_ = own.Rotation();
    xDeg_ = Angle(Vec3::Right(), own.Right());
    yDeg_ = Angle(Vec3::Up(), own.Up());
}

void CameraMouseOrbit::OnDestroy() { Destroy(tempTarget_.Get()); }

void CameraMouseOrbit::OnLateUpdate() {
    if (!target) return;
    const float seconds = Time::Delta();
    if (skipInputFrame_) {
        skipInputFrame_ = false;
    } else if (!ui::EventSystem::IsOverAny(Input::MousePosition())) {
        NoticeDrag();
        Turn(seconds);
    }
    desiredDistance_ = std::clamp(desiredDistance_, minDistance, maxDistance);
    currentDistance_ = Lerp(currentDistance_, desiredDistance_, seconds * zoomDampening);
    const Vec3 back = rotation_ * Vec3::Forward() * currentDistance_ + targetOffset;
    GetTransform().SetPose(target->Position() - back, rotation_);
}

void CameraMouseOrbit::NoticeDrag() {
    if (Input::Pressed(Key::MouseLeft) || Input::Pressed(Key::MouseRight)) {
        mouseDownPos_ = Input::MousePosition();
        isDragging_ = false;
    }
    const bool held = Input::Held(Key::MouseLeft) || Input::Held(Key::MouseRight);
    isDragging_ = held && (isDragging_ || Distance(Input::MousePosition(), mouseDownPos_) > DragThreshold);
}

void CameraMouseOrbit::Turn(float seconds) {
    const Vec2 pull = Input::MouseDelta() * kPullPerPixel;
    const float across = PlayerActions::leftRight.Value() + pull.x, along = PlayerActions::upDown.Value() + pull.y;
    if (isDragging_ && Input::Held(Key::MouseLeft)) {
        desiredDistance_ -= along * seconds * zoomRate * 0.125f * desiredDistance_;
    } else if (isDragging_) {
        xDeg_ += across * xSpeed * 0.02f;
        yDeg_ -= along * ySpeed * 0.02f;
        const float lowest = GroundPitchLimit(target->Position() - targetOffset, currentDistance_);
        yDeg_ = std::max(std::min(yDeg_, yMaxLimit), lowest);
        rotation_ = Lerp(GetTransform().Rotation(), Quat::Euler({yDeg_, xDeg_, 0}), seconds * zoomDampening);
    }
    desiredDistance_ -= PlayerActions::inOut.Value() * seconds * zoomRate * desiredDistance_;
}

void CameraMouseOrbit::Describe(Type<CameraMouseOrbit>& t) {
    t.Name("CameraMouseOrbit").Base<CameraBase>();
    t.Field("targetOffset", &CameraMouseOrbit::targetOffset);
    t.Field("distance", &CameraMouseOrbit::distance);
    t.Field("minDistance", &CameraMouseOrbit::minDistance);
    t.Field("maxDistance", &CameraMouseOrbit::maxDistance);
}

}  // namespace game
