#pragma once

#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "game/editor/free_camera/free_camera_input.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

struct CameraGuiIcon {
    engine::Ref<engine::Sprite> sprite;  // none: the system's mouse pointer is shown
    engine::Vec2 pivot{0.5f, 0.5f}, size{28, 28};

    static void Describe(engine::Type<CameraGuiIcon>&);
};

// Beside a FreeCamera: shows what the mouse does to it, in place of the cursor.
class CameraMouseIconDrawer final : public engine::Behaviour {
public:
    CameraGuiIcon iconDolly, iconLook, iconOrbit, iconPan;

    void SetMode(FreeCameraControlMode mode) { cameraState_ = mode; }
    CameraGuiIcon GetIcon(FreeCameraControlMode) const;

    void OnAwake() override;
    void OnLateUpdate() override { Show(GetIcon(cameraState_)); }
    void OnDisable() override { Show({}); }
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kAfterOthers;  // updated after the camera
    static void Describe(engine::Type<CameraMouseIconDrawer>&);

private:
    void Show(const CameraGuiIcon&);

    FreeCameraControlMode cameraState_ = FreeCameraControlMode::None;
    engine::Ref<engine::SceneObject> canvasObj_;
    engine::Ref<engine::ui::canvas::Image> cursorImage_;
};

}  // namespace game
