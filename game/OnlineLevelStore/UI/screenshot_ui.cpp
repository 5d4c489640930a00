#include "game/OnlineLevelStore/UI/screenshot_ui.h"

#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/OnlineLevelStore/preview_pictures.h"
#include "game/RuntimeEditor/Common/cameras/scene_editor_cameras.h"
#include "game/RuntimeEditor/package_runtime_editor/runtime_scene_editor.h"
#include "game/shell/layers.h"

using namespace engine;

namespace KRB::OnlineLevelStore {

using VYRGames::RuntimeEditor::RuntimeSceneEditor;

ScreenshotUI& ScreenshotUI::Open(HeldLevel level) {
    auto& tool = Spawn<ScreenshotUI>();
    tool.level_ = std::move(level);
    return tool;
}

// Through a camera of its own, on which the editor draws no handles and outlines.
void ScreenshotUI::TakeScreenshot(PublishedLevel& level) {
    const Camera& view = RuntimeSceneEditor::Instance()->Camera()->ActiveCamera();
    const Temporary target({.width = kScreenshotWidth, .height = kScreenshotHeight, .depthBits = 24});
    SceneObject& object = SceneObject::Create("ScreenshotCamera");
    object.GetTransform().SetPose(view.GetTransform().Position(), view.GetTransform().Rotation());
    auto& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.TakeSettings(view);
    camera.SetPart({0, 0, 1, 1});
    camera.SetMask(view.Mask() & Layers::Instance().gameCameras);
    camera.SetTarget(&*target);
    camera.Draw();
    DestroyNow(&object);
    level.SetScreenshot(*target);
    level.SetThumbnail(*target);
}

void ScreenshotUI::Fill() {
    OnClick("take-picture", [this] { TakeScreenshot(*level_), Close(); });
    OnClick("cancel-picture", [this] { Close(); });
}

void ScreenshotUI::OnUpdate() {
    if (!TopModal()) TakeBackKey();
}

void ScreenshotUI::Describe(Type<ScreenshotUI>& t) { t.Name("KRB.OnlineLevelStore.ScreenshotUI").Base<StoreDialog>(); }

}  // namespace KRB::OnlineLevelStore
