#pragma once

#include <optional>
#include <span>

#include "game/editor/cameras/camera_movement.h"
#include "game/editor/cameras/drone_camera.h"

namespace game {

// The two cameras that a level is edited through, of which one is on: the view from above, and the drone. Each lies below
// an object of its own that switches it. Both are off while other cameras show the level.
class SceneEditorCameras final : public engine::Behaviour {
public:
    engine::Ref<DroneCamera> droneCam;
    engine::Ref<CameraMovement> rtsCam;

    engine::Camera& ActiveCamera() const;
    bool IsDroneActive() const { return droneActive_; }
    void SetActiveCam(bool droneActive);  // the camera that becomes active takes over the view
    void LookFrom(engine::Vec3 position, engine::Quat rotation);
    void ToggleCameraMode() { SetActiveCam(!droneActive_); }

    // With true, switches to the next view from above: in perspective, flat, flat and turned by 90 degrees, flat at a slant.
    // With false, sets up the present one again.
    void ToggleCameraPerspectiveMode(bool changeMode);
    void ResetToDefaultPosition();  // the default is the pose of the object "DefaultSceneEditorCamPosition"

    void Focus(const engine::Bounds&);
    void Focus(engine::SceneObject*);
    void FocusOnSelectedGameObjects();
    static std::optional<engine::Bounds> TryGetCombinedBounds(std::span<const engine::Ref<engine::SceneObject>>);

    void OnPlayStateChanged(bool playing);
    void SetMovementEnabled(bool enabled) { rtsCam->SetEnabled(enabled); }
    void SetRTSCameraMask(int layer, bool show);

    void OnAwake() override;

    static void Describe(engine::Type<SceneEditorCameras>&);

private:
    void ShowRigs();

    bool droneActive_ = false, hidden_ = false;
};

// Selects an object of the level, and turns the editor's camera to it, or to a part of it.
void SelectAndFocus(engine::SceneObject*, std::optional<engine::Bounds> part = {});

// Moves its object so that the centre of its base is where that of the selection is.
class FollowSelectionBaseCenter final : public engine::Behaviour {
public:
    void OnLateUpdate() override;

    static void Describe(engine::Type<FollowSelectionBaseCenter>&);
};

}  // namespace game
