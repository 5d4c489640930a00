#include "game/editor/cameras/scene_editor_cameras.h"

#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace KRB::RuntimeEditor {
namespace {

constexpr int kViewModes = 4;

std::pair<Vec3, Quat> DefaultPose() {
    const SceneObject* const place = Find::ByName("DefaultSceneEditorCamPosition");
    if (!place) return {};
    return {place->GetTransform().Position(), place->GetTransform().Rotation()};
}

Vec3 BaseCentre(const SceneObject& object) {
    const UnalignedBounds bounds(&object);
    return bounds.toWorld.Point(bounds.box.centre - Vec3::Up() * bounds.box.half.y);
}

}  // namespace

void SceneEditorCameras::OnAwake() {
    const auto [position, rotation] = DefaultPose();
    m_rtsCam->LookFrom(position, rotation);
    m_droneCam->SetRotationPosition(position, rotation);
    for (Camera* camera : {m_rtsCam->cam.Get(), m_droneCam->droneCam.Get()})
        camera->SetMask(camera->Mask() | engine::Layers::Mask({"Truck", "TruckAction"}));
    ShowRigs();
    RuntimeEditorCameraEditMode::OnStateChanged.Add(this, &SceneEditorCameras::OnPlayStateChanged);
}

Camera& SceneEditorCameras::ActiveCamera() const { return m_droneActive ? *m_droneCam->droneCam : *m_rtsCam->cam; }

void SceneEditorCameras::SetActiveCam(bool droneActive) {
    const Transform& view = ActiveCamera().GetTransform();
    if (m_droneActive) m_rtsCam->LookFrom(view.Position(), view.Rotation());
    else m_droneCam->SetRotationPosition(view.Position(), view.Rotation());
    m_droneActive = droneActive;
    ShowRigs();
    if (m_rtsCam->IsOrthographic()) ToggleCameraPerspectiveMode(false);
}

void SceneEditorCameras::OnPlayStateChanged(bool playing) {
    hidden_ = playing;
    ShowRigs();
}

void SceneEditorCameras::ShowRigs() {
    m_rtsCam->GetTransform().Parent()->GetObject().SetActive(!hidden_ && !m_droneActive);
    m_droneCam->GetTransform().Parent()->GetObject().SetActive(!hidden_ && m_droneActive);
}

void SceneEditorCameras::ToggleCameraPerspectiveMode(bool changeMode) {
    if (m_droneActive) return;
    int& mode = m_rtsCam->cameraMode;
    if (changeMode) mode = (mode + 1) % kViewModes;
    m_rtsCam->SetOrthographic(mode != 0, mode == 2, mode == 3);
    if (mode == 0) ResetToDefaultPosition();
}

void SceneEditorCameras::ResetToDefaultPosition() {
    const auto [position, rotation] = DefaultPose();
    if (m_droneActive) return m_droneCam->SetRotationPosition(position, rotation);
    m_rtsCam->LookFrom(position, rotation);
    if (m_rtsCam->IsOrthographic()) ToggleCameraPerspectiveMode(false);
}

std::optional<Bounds> SceneEditorCameras::TryGetCombinedBounds(std::span<const Ref<SceneObject>> objects) {
    std::optional<Bounds> combined;
    for (const Ref<SceneObject>& object : objects) {
        if (!object) continue;
        const UnalignedBounds own(object.Get());
        if (!combined) combined = Bounds{own.GetCenter(), {}};
        for (const Vec3 corner : own.GetCorners()) combined->Include(corner);
    }
    return combined;
}

void SceneEditorCameras::Focus(const Bounds& box) { m_droneActive ? m_droneCam->Focus(box) : m_rtsCam->Focus(box); }

void SceneEditorCameras::Focus(SceneObject* object) {
    const Ref<SceneObject> one = object;
    if (const auto box = TryGetCombinedBounds({&one, 1})) Focus(*box);
}

void SceneEditorCameras::FocusOnSelectedGameObjects() {
    if (const auto box = TryGetCombinedBounds(Selection::Selected())) Focus(*box);
}

void SceneEditorCameras::SetRTSCameraMask(int layer, bool show) {
    const uint32_t bit = 1u << (layer & 31), mask = m_rtsCam->cam->Mask();
    m_rtsCam->cam->SetMask(show ? mask | bit : mask & ~bit);
}

void SceneEditorCameras::Describe(Type<SceneEditorCameras>& t) {
    using T = SceneEditorCameras;
    t.Name("KRB.RuntimeEditor.SceneEditorCameras").Base<Behaviour>();
    t.Field("m_droneCam", &T::m_droneCam);
    t.Field("m_rtsCam", &T::m_rtsCam);
    t.Method("FocusOnSelectedGameObjects", &T::FocusOnSelectedGameObjects);
    t.Method("Focus",
             [](T& cameras, Component* component) { cameras.Focus(component ? &component->GetObject() : nullptr); });
    t.Method("SetMovementEnabled", &T::SetMovementEnabled);
}

void SelectAndFocus(SceneObject* object) {
    Selection::SelectObject(object);
    if (const auto* editor = RuntimeSceneEditor::Instance(); editor && editor->Camera()) editor->Camera()->Focus(object);
}

void FollowSelectionBaseCenter::OnLateUpdate() {
    if (const SceneObject* selected = Selection::FirstSelectedAncestor())
        GetTransform().SetPosition(GetTransform().Position() + BaseCentre(*selected) - BaseCentre(GetObject()));
}

void FollowSelectionBaseCenter::Describe(Type<FollowSelectionBaseCenter>& t) {
    t.Name("KRB.RuntimeEditor.FollowSelectionBaseCenter").Base<Behaviour>();
}

}  // namespace KRB::RuntimeEditor
