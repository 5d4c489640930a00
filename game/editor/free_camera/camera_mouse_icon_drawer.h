#pragma once

#include "engine/scene/behaviour.h"
#include "game/editor/free_camera/free_camera_input.h"
#include "game/framework/ui/canvas_names.h"

namespace VYRGames::RuntimeEditor {

struct CameraGuiIcon {
    engine::Ref<engine::Sprite> sprite;  // none: the system's cursor
    engine::Vec2 pivot{0.5f, 0.5f}, size{28, 28};

    static void Describe(engine::Type<CameraGuiIcon>&);
};

// Beside a FreeCamera: shows what the mouse does to it, in place of the cursor.
class CameraMouseIconDrawer final : public engine::Behaviour {
public:
    CameraGuiIcon m_iconDolly, m_iconLook, m_iconOrbit, m_iconPan;

    void SetMode(FreeCameraControlMode mode) { m_cameraState = mode; }
    CameraGuiIcon GetIcon(FreeCameraControlMode) const;

    void OnAwake() override;
    void OnLateUpdate() override { Show(GetIcon(m_cameraState)); }
    void OnDisable() override { Show({}); }
    void OnDestroy() override;

    static constexpr int kOrder = 1;  // after the camera
    static void Describe(engine::Type<CameraMouseIconDrawer>&);

private:
    void Show(const CameraGuiIcon&);

    FreeCameraControlMode m_cameraState = FreeCameraControlMode::None;
    engine::Ref<engine::SceneObject> m_canvasObj;
    engine::Ref<engine::ui::canvas::Image> m_cursorImage;
};

}  // namespace VYRGames::RuntimeEditor
