#include "game/editor/free_camera/camera_mouse_icon_drawer.h"

#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

void CameraMouseIconDrawer::OnAwake() {
    m_canvasObj = &SceneObject::Create("SceneCameraGuiIconCanvas");
    m_canvasObj->Add<ui::canvas::Canvas>().order = 10000;
    m_cursorImage = &SceneObject::Create("Cursor", &m_canvasObj->GetTransform()).Add<ui::canvas::Image>();
    m_cursorImage->raycasts = false;
    m_cursorImage->SetEnabled(false);
}

void CameraMouseIconDrawer::OnDestroy() { Destroy(m_canvasObj.Get()); }

CameraGuiIcon CameraMouseIconDrawer::GetIcon(FreeCameraControlMode mode) const {
    switch (mode) {
        case FreeCameraControlMode::Orbit: return m_iconOrbit;
        case FreeCameraControlMode::Pan: return m_iconPan;
        case FreeCameraControlMode::Dolly: return m_iconDolly;
        case FreeCameraControlMode::Look: return m_iconLook;
        default: return {{}, {}, {}};
    }
}

void CameraMouseIconDrawer::Show(const CameraGuiIcon& icon) {
    const bool shown = bool(icon.sprite);
    if (!m_cursorImage || m_cursorImage->Enabled() != shown) Screen::ShowCursor(!shown);
    if (!m_cursorImage) return;
    m_cursorImage->SetEnabled(shown);
    if (!shown) return;

    constexpr float kUsualDpi = 96;
    m_cursorImage->sprite = icon.sprite;
    m_cursorImage->Rectangle().SetPivot(icon.pivot);
    m_cursorImage->Rectangle().SetSizeDelta(icon.size * (Screen::Dpi() / kUsualDpi));
    m_cursorImage->GetTransform().SetPosition(OnCanvas(Input::MousePosition()));
}

void CameraGuiIcon::Describe(Type<CameraGuiIcon>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraGuiIcon");
    t.Field("sprite", &CameraGuiIcon::sprite);
    t.Field("pivot", &CameraGuiIcon::pivot);
    t.Field("size", &CameraGuiIcon::size);
}

void CameraMouseIconDrawer::Describe(Type<CameraMouseIconDrawer>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraMouseIconDrawer").Base<Behaviour>();
    t.Field("m_iconDolly", &CameraMouseIconDrawer::m_iconDolly);
    t.Field("m_iconLook", &CameraMouseIconDrawer::m_iconLook);
    t.Field("m_iconOrbit", &CameraMouseIconDrawer::m_iconOrbit);
    t.Field("m_iconPan", &CameraMouseIconDrawer::m_iconPan);
}

}  // namespace VYRGames::RuntimeEditor
