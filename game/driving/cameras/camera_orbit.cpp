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

void CameraMouseOrbit::OnEnable() {
    Transform& own = GetTransform();
    if (!target) {
        tempTarget = &SceneObject::Create("Cam Target");
        target = &tempTarget->GetTransform();
        target->SetPosition(own.Position() + own.Forward() * distance);
    }
    distance = currentDistance = desiredDistance = Distance(own.Position(), target->Position());
    rotation = own.Rotation();
    xDeg = Angle(Vec3::Right(), own.Right());
    yDeg = Angle(Vec3::Up(), own.Up());
}

void CameraMouseOrbit::OnDestroy() { Destroy(tempTarget.Get()); }

void CameraMouseOrbit::OnLateUpdate() {
    if (!target) return;
    const float seconds = Time::Delta();
    if (_skipInputFrame) {
        _skipInputFrame = false;
    } else if (!ui::EventSystem::IsOverAny(Input::MousePosition())) {
        NoticeDrag();
        Turn(seconds);
    }
    desiredDistance = std::clamp(desiredDistance, minDistance, maxDistance);
    currentDistance = Lerp(currentDistance, desiredDistance, seconds * zoomDampening);
    const Vec3 back = rotation * Vec3::Forward() * currentDistance + targetOffset;
    GetTransform().SetPose(target->Position() - back, rotation);
}

void CameraMouseOrbit::NoticeDrag() {
    if (Input::Pressed(Key::MouseLeft) || Input::Pressed(Key::MouseRight)) {
        _mouseDownPos = Input::MousePosition();
        _isDragging = false;
    }
    const bool held = Input::Held(Key::MouseLeft) || Input::Held(Key::MouseRight);
    _isDragging = held && (_isDragging || Distance(Input::MousePosition(), _mouseDownPos) > DragThreshold);
}

void CameraMouseOrbit::Turn(float seconds) {
    const float across = PlayerActions::LeftRight.Value(), along = PlayerActions::UpDown.Value();
    if (_isDragging && Input::Held(Key::MouseLeft)) {
        desiredDistance -= along * seconds * zoomRate * 0.125f * desiredDistance;
    } else if (_isDragging) {
        xDeg += across * xSpeed * 0.02f;
        yDeg -= along * ySpeed * 0.02f;
        const float lowest = GroundPitchLimit(target->Position() - targetOffset, currentDistance);
        yDeg = std::max(std::min(yDeg, yMaxLimit), lowest);
        rotation = Lerp(GetTransform().Rotation(), Quat::Euler({yDeg, xDeg, 0}), seconds * zoomDampening);
    }
    desiredDistance -= PlayerActions::InOut.Value() * seconds * zoomRate * desiredDistance;
}

void CameraMouseOrbit::Describe(Type<CameraMouseOrbit>& t) {
    t.Name("CameraMouseOrbit").Base<CameraBase>();
    t.Field("targetOffset", &CameraMouseOrbit::targetOffset);
    t.Field("distance", &CameraMouseOrbit::distance);
    t.Field("minDistance", &CameraMouseOrbit::minDistance);
    t.Field("maxDistance", &CameraMouseOrbit::maxDistance);
}

}  // namespace game
