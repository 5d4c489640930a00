#pragma once

#include <optional>

#include "engine/input/touch.h"
#include "engine/render/camera.h"

namespace game {

// The editor's view from above. This object lies on the ground in the middle of the view; in it `rotor` turns, in that
// `tilter` tilts, and the camera stands back from that by the zoom.
// Mouse: the left button drags the ground, the right one turns and tilts, the wheel zooms. One finger drags; two pinch, twist,
// or tilt by moving up and down together. The right stick of a pad turns and zooms.
class CameraMovement final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> cam;
    engine::Ref<engine::Transform> rotor, tilter;
    float minXpos = -500, maxXpos = 500, minYpos = -500, maxYpos = 500;  // x and z in the world
    float minZoom = 30, maxZoom = 100;                                   // metres back, or half the height of a flat view
    float minFocusZoom = 30, maxFocusZoom = 250;
    float minRot = 30, maxRot = 90;  // degrees down
    float smoot = 0.04f;             // scales the following speeds, but not that of the wheel
    float editorRotSpeed = 4, editorZoomSpeed = 4, editorTiltSpeed = 1, mobileZoomSpeed = 1.3f, mobileTiltSpeed = 0.02f;
    // pixels and degrees that two fingers must move before they zoom or rotate
    float zoomSensitivity = 15, rotateSensitivity = 15;
    int cameraMode = 0;  // see SceneEditorCameras

    bool IsOrthographic() const { return cam->HalfHeight() > 0; }
    // flat, from straight above; `tilt`: turned by 90 degrees; `rts`: at a slant
    void SetOrthographic(bool ortho, bool tilt, bool rts);

    float Zoom() const;
    void SetZoom(float);
    void MoveToPosition(engine::Vec3);
    void LookFrom(engine::Vec3 position, engine::Quat rotation);  // as close to this view as the camera's limits allow
    void Focus(const engine::Bounds&);

    void OnUpdate() override;

    static void Describe(engine::Type<CameraMovement>&);

private:
    enum class Gesture { None, Zoom, Rotate, Tilt };

    void UpdateMouse(bool leftIsTaken);
    void UpdateStick();
    void UpdateFingers(const engine::Touch& first, const engine::Touch* second);
    void UpdateTwoFingers(const engine::Touch&, const engine::Touch&);
    void Pan(engine::Vec2 from, engine::Vec2 to);
    void ZoomBy(float flat, float metres);
    void TiltBy(float degrees);
    void TurnBy(float degrees);
    std::optional<engine::Vec3> GroundUnder(engine::Vec2 screen) const;

    Gesture cameraMoveState_ = Gesture::None;
    bool mouse0StartOverUI_ = true, mouse1StartOverUI_ = true, touch0StartOverUI_ = false, touch1StartOverUI_ = false;
    engine::Vec2 touch0StartPos_, touch1StartPos_;
    float startAngle_ = 0;
    engine::Vec2 previousScreenPoint_;
};

}  // namespace game
