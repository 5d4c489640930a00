#pragma once

#include "game/driving/cameras/camera_base.h"

namespace game {

// Turns steadily about an axis through its target.
class CameraOrbit final : public CameraBase {
public:
    Vec3 axis = Vec3::Up();
    bool lookAt = false;
    float speed = 2;  // degrees a second

    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraOrbit>&);
};

// Turns by mouse: the left button and the wheel bring it closer, the right one turns it.
class CameraMouseOrbit final : public CameraBase {
public:
    Vec3 targetOffset;
    float distance = 0;  // metres. If there is no target, the camera turns round the point that is so far ahead
    float minDistance = 0.6f, maxDistance = 3;
    float xSpeed = 80, ySpeed = 80, zoomRate = 40, zoomDampening = 5;

    void OnEnable() override;
    void OnLateUpdate() override;
    void OnDestroy() override;
    void OnApplicationFocus(bool focused) override { skipInputFrame_ |= focused; }

    static void Describe(engine::Type<CameraMouseOrbit>&);

private:
    void NoticeDrag();
    void Turn(float seconds);

    engine::Ref<engine::SceneObject> tempTarget_;
    engine::Quat rotation_;
    float xDeg_ = 0, yDeg_ = 0;
    float currentDistance_ = 0, desiredDistance_ = 0;
    engine::Vec2 mouseDownPos_;
    bool isDragging_ = false;
    // true after the window has come back to the front: the click that did it must not turn the camera
    bool skipInputFrame_ = false;
};

}  // namespace game
