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

namespace KRB::RuntimeEditor {

Task<CameraPositionsEditingUI::Cameras> CameraPositionsEditingUI::EditCameras(LanguageKey title,
                                                                              bool previewBetweenPositions, int index,
                                                                              Cameras cameras, Ref<SceneObject> lookAt) {
    const CameraProperties first = cameras.at(std::size_t(index));
    Selection::ClearSelection();
    const auto token = RuntimeEditorCameraEditMode::EnterCameraEditMode();
    const Ref panel = &Assets::Instantiate<CameraPositionsEditingUI>("CameraPositionsEditingUI");
    panel->title_ = std::move(title);
    panel->hasPreview_ = previewBetweenPositions;
    panel->m_cameraProperties = cameras;
    panel->selectedIndex = index;
    panel->m_droneCamera = &RuntimeDroneCamera::Create(first.position, first.rotation, first.fov);
    panel->m_droneCamera->m_droneCamera->LookAt = lookAt;
    panel->m_droneCamera->GetObject().SetActive(true);
    panel->GetObject().SetActive(true);

    const Promise<bool> answer = panel->keep_;
    const bool keep = co_await answer;
    if (!panel) co_return cameras;
    panel->Save();
    if (keep) cameras = panel->m_cameraProperties;
    DestroyNow(&panel->GetObject());
    co_return cameras;
}

void CameraPositionsEditingUI::OnUpdate() {
    if (m_droneCamera->GetObject().ActiveInHierarchy() && Input::Pressed(Key::Escape)) keep_.TrySet(false);
}

void CameraPositionsEditingUI::OnDestroy() {
    UXMLController::OnDestroy();
    keep_.TrySet(false);
    if (m_droneCamera) Destroy(&m_droneCamera->GetObject());
}

doc::PanelSettings* CameraPositionsEditingUI::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(120); }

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
    for (int i = 0; i < std::ssize(m_cameraProperties); i++) {
        const auto choice = choices->AddNew<doc::Button>(m_cameraProperties[i].label);
        choice->SetMarkup(false);
        choice->focusable = false;
        choice->Class("primary", i == selectedIndex);
        WireClick(choice, [this, i] { Choose(i); });
    }
    return true;
}

void CameraPositionsEditingUI::Choose(int index) {
    Save();
    const auto choices = FindElement("positions")->Children();
    choices[std::exchange(selectedIndex, index)]->Class("primary", false);
    choices[index]->Class("primary", true);
    m_droneCamera->m_droneCamera->SetRotationPosition(m_cameraProperties[index].position,
                                                      m_cameraProperties[index].rotation);
}

void CameraPositionsEditingUI::Save() {
    CameraProperties& camera = m_cameraProperties[selectedIndex];
    // The drone rounds a pose a little: one that was only looked through stays exactly as it was.
    if (Distance(camera.position, m_droneCamera->Position()) < 0.01f &&
        Angle(camera.rotation, m_droneCamera->Rotation()) < 0.1f)
        return;
    camera.position = m_droneCamera->Position();
    camera.rotation = m_droneCamera->Rotation();
}

void CameraPositionsEditingUI::Preview() {
    Save();
    ShowPreviewing(true);
    CameraFlight::Start({&m_cameraProperties, 1}, {.realTime = true}, [self = Ref(this)] {
        if (self) self->ShowPreviewing(false);
    });
}

void CameraPositionsEditingUI::ShowPreviewing(bool previewing) {
    m_droneCamera->GetObject().SetActive(!previewing);
    ShowElement(*Root(), "controls", !previewing);
}

void CameraPositionsEditingUI::Describe(Type<CameraPositionsEditingUI>& t) {
    t.Name("KRB.RuntimeEditor.KRB.CameraPositionsEditingUI").Base<UXMLController>();
}

}  // namespace KRB::RuntimeEditor
