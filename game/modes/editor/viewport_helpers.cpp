#include "game/modes/editor/viewport_helpers.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/handles/rotation_handles.h"
#include "game/editor/trees/object_tree_list_item.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/rendering/camera_utility.h"

using namespace engine;

namespace game {

void ObjectTreeDoubleClickHandler::OnPointerClick(ui::canvas::PointerEvent&) {
    const double previous = std::exchange(lastClickTime_, Time::Unscaled());
    if (previous < 0 || lastClickTime_ - previous > doubleClickThreshold) return;
    lastClickTime_ = -1;
    if (auto* entity = dynamic_cast<RuntimeEntityBase*>(Get<ObjectTreeListItem>()->Payload())) onDoubleClick.Raise(entity);
}

void ObjectTreeDoubleClickHandler::Describe(Type<ObjectTreeDoubleClickHandler>& t) {
    t.Name("KRB.RuntimeEditor.ObjectTreeDoubleClickHandler").Base<Behaviour>();
    t.Field("m_doubleClickThreshold", &ObjectTreeDoubleClickHandler::doubleClickThreshold);
    t.Field("m_onDoubleClick", &ObjectTreeDoubleClickHandler::onDoubleClick);
    t.Method("Focus",
             [](ObjectTreeDoubleClickHandler&, RuntimeEntityBase* entity) { SelectAndFocus(&entity->GetObject()); });
}

void RotationAngleGizmoController::OnAwake() {
    if (!gizmo) {
        Log::Error("No gizmo assigned.", this);
        return Destroy(this);
    }
    Get<RotationHandleBase>()->onDragEnded.Add(this, &RotationAngleGizmoController::OnDragEnded);
    ui::canvas::Canvas::beforeRender.Add(this, &RotationAngleGizmoController::PlaceGizmo);
}

void RotationAngleGizmoController::SetAngles(float a0, float a1) {
    gizmo->SetAngle0(a0);
    gizmo->SetAngle1(a1);
    SetDragging(true);
}

void RotationAngleGizmoController::SetDragging(bool dragging) {
    if (!gizmo) return;
    gizmo->SetShowAngles(dragging);
    gizmo->GetObject().SetActive(dragging);
}

void RotationAngleGizmoController::PlaceGizmo() {
    const auto* handle = Get<RotationHandleBase>();
    const Camera* camera = handle && handle->IsDragging() ? ViewCamera::Active() : nullptr;
    const auto about = camera ? handle->TryGetRotationAxis(camera->GetTransform().Forward()) : std::nullopt;
    if (!about) return;

    constexpr float kViewHeight = 4;  // where the view is this high, the handle has the size that it keeps on the screen
    const Transform& eye = camera->GetTransform();
    const float distance = CameraUtility::FrustumHeightToDistance(kViewHeight, camera->FieldOfView());
    const Vec3 place =
        camera->HalfHeight() > 0 ? about->pivot : eye.Position() + Normalise(about->pivot - eye.Position()) * distance;
    gizmo->GetTransform().SetPose(place, Quat::Look(-about->axis, eye.Up()));
}

void RotationAngleGizmoController::Describe(Type<RotationAngleGizmoController>& t) {
    t.Name("KRB.RuntimeEditor.RotationAngleGizmoController").Base<Behaviour>();
    t.Field("m_gizmo", &RotationAngleGizmoController::gizmo);
    t.Method("SetAngles", &RotationAngleGizmoController::SetAngles);
    t.Method("SetDragging", &RotationAngleGizmoController::SetDragging);
}

}  // namespace game
