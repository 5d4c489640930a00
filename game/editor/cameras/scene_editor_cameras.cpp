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

namespace game {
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
    rtsCam->LookFrom(position, rotation);
    droneCam->SetHomePosition(position, rotation, droneCam->droneCam->FieldOfView());
    droneCam->ResetRotation();
    for (Camera* camera : {rtsCam->cam.Get(), droneCam->droneCam.Get()})
        camera->SetMask(camera->Mask() | engine::Layers::Mask({"Truck", "TruckAction"}));
    ShowRigs();
    RuntimeEditorCameraEditMode::onStateChanged.Add(this, &SceneEditorCameras::OnPlayStateChanged);
}

Camera& SceneEditorCameras::ActiveCamera() const { return droneActive_ ? *droneCam->droneCam : *rtsCam->cam; }

void SceneEditorCameras::LookFrom(Vec3 position, Quat rotation) {
    if (droneActive_) droneCam->SetRotationPosition(position, rotation);
    else rtsCam->LookFrom(position, rotation);
}

void SceneEditorCameras::SetActiveCam(bool droneActive) {
    const Transform& view = ActiveCamera().GetTransform();
    if (droneActive_) rtsCam->LookFrom(view.Position(), view.Rotation());
    else droneCam->SetRotationPosition(view.Position(), view.Rotation());
    droneActive_ = droneActive;
    ShowRigs();
    if (rtsCam->IsOrthographic()) ToggleCameraPerspectiveMode(false);
}

void SceneEditorCameras::OnPlayStateChanged(bool playing) {
    hidden_ = playing;
    ShowRigs();
}

void SceneEditorCameras::ShowRigs() {
    rtsCam->GetTransform().Parent()->GetObject().SetActive(!hidden_ && !droneActive_);
    droneCam->GetTransform().Parent()->GetObject().SetActive(!hidden_ && droneActive_);
}

void SceneEditorCameras::ToggleCameraPerspectiveMode(bool changeMode) {
    if (droneActive_) return;
    int& mode = rtsCam->cameraMode;
    if (changeMode) mode = (mode + 1) % kViewModes;
    rtsCam->SetOrthographic(mode != 0, mode == 2, mode == 3);
    if (mode == 0) ResetToDefaultPosition();
}

void SceneEditorCameras::ResetToDefaultPosition() {
    if (droneActive_) return droneCam->ResetRotation();
    const auto [position, rotation] = DefaultPose();
    rtsCam->LookFrom(position, rotation);
    if (rtsCam->IsOrthographic()) ToggleCameraPerspectiveMode(false);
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

void SceneEditorCameras::Focus(const Bounds& box) { droneActive_ ? droneCam->Focus(box) : rtsCam->Focus(box); }

void SceneEditorCameras::Focus(SceneObject* object) {
    const Ref<SceneObject> one = object;
    if (const auto box = TryGetCombinedBounds({&one, 1})) Focus(*box);
}

void SceneEditorCameras::FocusOnSelectedGameObjects() {
    if (const auto box = TryGetCombinedBounds(Selection::Selected())) Focus(*box);
}

void SceneEditorCameras::SetRTSCameraMask(int layer, bool show) {
    const uint32_t bit = 1u << (layer & 31), mask = rtsCam->cam->Mask();
    rtsCam->cam->SetMask(show ? mask | bit : mask & ~bit);
}

void SceneEditorCameras::Describe(Type<SceneEditorCameras>& t) {
    using T = SceneEditorCameras;
    t.Name("KRB.RuntimeEditor.SceneEditorCameras").Base<Behaviour>();
    t.Field("m_droneCam", &T::droneCam);
    t.Field("m_rtsCam", &T::rtsCam);
    t.Method("FocusOnSelectedGameObjects", &T::FocusOnSelectedGameObjects);
    t.Method("Focus",
             [](T& cameras, Component* component) { cameras.Focus(component ? &component->GetObject() : nullptr); });
    t.Method("SetMovementEnabled", &T::SetMovementEnabled);
}

void SelectAndFocus(SceneObject* object, std::optional<Bounds> part) {
    Selection::SelectObject(object);
    const auto* const editor = RuntimeSceneEditor::Instance();
    if (!editor || !editor->Camera()) return;
    if (part) editor->Camera()->Focus(*part);
    else editor->Camera()->Focus(object);
}

void FollowSelectionBaseCenter::OnLateUpdate() {
    if (const SceneObject* selected = Selection::FirstSelectedAncestor())
        GetTransform().SetPosition(GetTransform().Position() + BaseCentre(*selected) - BaseCentre(GetObject()));
}

void FollowSelectionBaseCenter::Describe(Type<FollowSelectionBaseCenter>& t) {
    t.Name("KRB.RuntimeEditor.FollowSelectionBaseCenter").Base<Behaviour>();
}

}  // namespace game
