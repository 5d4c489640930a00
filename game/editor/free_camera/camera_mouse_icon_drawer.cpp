#include "game/editor/free_camera/camera_mouse_icon_drawer.h"

#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

void CameraMouseIconDrawer::OnAwake() {
    canvasObj_ = &SceneObject::Create("SceneCameraGuiIconCanvas");
    canvasObj_->Add<ui::canvas::Canvas>().order = 10000;
    cursorImage_ = &SceneObject::Create("Cursor", &canvasObj_->GetTransform()).Add<ui::canvas::Image>();
    cursorImage_->raycasts = false;
    cursorImage_->SetEnabled(false);
}

void CameraMouseIconDrawer::OnDestroy() { Destroy(canvasObj_.Get()); }

CameraGuiIcon CameraMouseIconDrawer::GetIcon(FreeCameraControlMode mode) const {
    switch (mode) {
        case FreeCameraControlMode::Orbit: return iconOrbit;
        case FreeCameraControlMode::Pan: return iconPan;
        case FreeCameraControlMode::Dolly: return iconDolly;
        case FreeCameraControlMode::Look: return iconLook;
        default: return {{}, {}, {}};
    }
}

void CameraMouseIconDrawer::Show(const CameraGuiIcon& icon) {
    const bool shown = bool(icon.sprite);
    if (!cursorImage_ || cursorImage_->Enabled() != shown) Screen::ShowCursor(!shown);
    if (!cursorImage_) return;
    cursorImage_->SetEnabled(shown);
    if (!shown) return;

    constexpr float kUsualDpi = 96;
    cursorImage_->sprite = icon.sprite;
    cursorImage_->Rectangle().SetPivot(icon.pivot);
    cursorImage_->Rectangle().SetSizeDelta(icon.size * (Screen::Dpi() / kUsualDpi));
    cursorImage_->GetTransform().SetPosition(OnCanvas(Input::MousePosition()));
}

void CameraGuiIcon::Describe(Type<CameraGuiIcon>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraGuiIcon");
    t.Field("sprite", &CameraGuiIcon::sprite);
    t.Field("pivot", &CameraGuiIcon::pivot);
    t.Field("size", &CameraGuiIcon::size);
}

void CameraMouseIconDrawer::Describe(Type<CameraMouseIconDrawer>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraMouseIconDrawer").Base<Behaviour>();
    t.Field("m_iconDolly", &CameraMouseIconDrawer::iconDolly);
    t.Field("m_iconLook", &CameraMouseIconDrawer::iconLook);
    t.Field("m_iconOrbit", &CameraMouseIconDrawer::iconOrbit);
    t.Field("m_iconPan", &CameraMouseIconDrawer::iconPan);
}

}  // namespace game
