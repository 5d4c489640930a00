#include "game/editor/cameras/camera_positions_editing_ui.h"

#include "engine/assets/assets.h"
#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"

using namespace engine;

namespace game {
namespace {

LanguageKey NameOf(const CameraProperties& camera, std::size_t index) {
    if (camera.label == "Start") return {"cam_start_pos", "Start Position"};
    if (camera.label == "End") return {"cam_start_end", "End Position"};
    return LanguageKey("Camera {0}", "Camera {0}").With(int(index) + 1);
}

}  // namespace

Task<CameraPositionsEditingUI::Cameras> CameraPositionsEditingUI::EditCameras(LanguageKey title,
                                                                              bool previewBetweenPositions, int index,
                                                                              Cameras cameras, Ref<SceneObject> lookAt) {
    const CameraProperties first = cameras.at(std::size_t(index));
    Selection::ClearSelection();
    const auto token = RuntimeEditorCameraEditMode::EnterCameraEditMode();
    const Ref panel = &Assets::Instantiate<CameraPositionsEditingUI>("CameraPositionsEditingUI");
    panel->title_ = std::move(title);
    panel->hasPreview_ = previewBetweenPositions;
    panel->cameraProperties_ = cameras;
    panel->selectedIndex_ = index;
    panel->droneCamera_ = &RuntimeDroneCamera::Create(first.position, first.rotation, first.fov);
    panel->droneCamera_->droneCamera->lookAt = lookAt;
    panel->droneCamera_->GetObject().SetActive(true);
    panel->GetObject().SetActive(true);

    const Promise<bool> answer = panel->keep_;
    const bool keep = co_await answer;
    if (!panel) co_return cameras;
    panel->Save();
    if (keep) cameras = panel->cameraProperties_;
    DestroyNow(&panel->GetObject());
    co_return cameras;
}

void CameraPositionsEditingUI::OnUpdate() {
    if (droneCamera_->GetObject().ActiveInHierarchy() && Input::Pressed(Key::Escape)) keep_.TrySet(false);
}

void CameraPositionsEditingUI::OnDestroy() {
    UXMLController::OnDestroy();
    keep_.TrySet(false);
    if (droneCamera_) Destroy(&droneCamera_->GetObject());
}

doc::PanelSettings* CameraPositionsEditingUI::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateWorkbench(120); }

bool CameraPositionsEditingUI::WireUI(doc::Element& root) {
    const auto choices = root.Find("positions");
    if (!choices) return false;
    LocalizeTree(root);
    WriteText(root, "title", Language::GetTranslation(title_));
    ShowElement(root, "camera_preview", hasPreview_);
    WireClick(root.Find<doc::Button>("camera_preview"), [this] { Preview(); });
    WireClick(root.Find<doc::Button>("camera_keep"), [this] { keep_.TrySet(true); });
    WireClick(root.Find<doc::Button>("camera_quit"), [this] { keep_.TrySet(false); });

    choices->Clear();
    for (int i = 0; i < std::ssize(cameraProperties_); i++) {
        const auto choice = choices->AddNew<doc::Button>(Language::GetTranslation(NameOf(cameraProperties_[i], i)));
        choice->SetMarkup(false);
        choice->focusable = false;
        choice->Class("primary", i == selectedIndex_);
        WireClick(choice, [this, i] { Choose(i); });
    }
    return true;
}

void CameraPositionsEditingUI::Choose(int index) {
    Save();
    const auto choices = FindElement("positions")->Children();
    choices[std::exchange(selectedIndex_, index)]->Class("primary", false);
    choices[index]->Class("primary", true);
    droneCamera_->droneCamera->SetRotationPosition(cameraProperties_[index].position, cameraProperties_[index].rotation);
}

void CameraPositionsEditingUI::Save() {
    CameraProperties& camera = cameraProperties_[selectedIndex_];
    // The drone rounds poses a little. So a camera that was only looked through keeps its exact pose.
    if (Distance(camera.position, droneCamera_->Position()) < 0.01f &&
        Angle(camera.rotation, droneCamera_->Rotation()) < 0.1f)
        return;
    camera.position = droneCamera_->Position();
    camera.rotation = droneCamera_->Rotation();
}

void CameraPositionsEditingUI::Preview() {
    Save();
    ShowPreviewing(true);
    CameraFlight::Start({&cameraProperties_, 1}, {.realTime = true}, [self = Ref(this)] {
        if (self) self->ShowPreviewing(false);
    });
}

void CameraPositionsEditingUI::ShowPreviewing(bool previewing) {
    droneCamera_->GetObject().SetActive(!previewing);
    ShowElement(*Root(), "controls", !previewing);
}

void CameraPositionsEditingUI::Describe(Type<CameraPositionsEditingUI>& t) {
    t.Name("KRB.RuntimeEditor.KRB.CameraPositionsEditingUI").Base<UXMLController>();
}

}  // namespace game
