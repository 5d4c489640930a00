#include "game/editor/handles/transform_handle.h"

#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/ring/tool_ring.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {

TransformToolsHelper& TransformHandle::Helper() const {
    return *Ref(Get<TransformToolsHelper>(Where::Above, Inactive::Include));
}

void TransformHandle::BeginDrag(Vec2 position) {
    const Camera* camera = ViewCamera::Active();
    TransformationItems items = TransformableSelection::GetSelection(TransformationType());
    if (!camera || items.empty()) return;
    if (auto* onRing = Get<ToolRingItem>()) onRing->suspendAutoPositioning = true;
    Helper().StartDragEvent(std::move(items));
    OnDragBegun(position, *Helper().DragOperation(), *camera);
}

void TransformHandle::Drag(Vec2 position, Vec2) {
    const Camera* camera = ViewCamera::Active();
    Operation* operation = Helper().DragOperation();
    if (camera && operation && operation->First()) ProcessDrag(position, *operation, *camera);
}

void TransformHandle::EndDrag(bool cancelled) {
    if (auto* onRing = Get<ToolRingItem>()) onRing->suspendAutoPositioning = false;
    OnDragEnded();
    if (auto* helper = Get<TransformToolsHelper>(Where::Above, Inactive::Include)) helper->EndDrag(cancelled);
}

void TransformHandle::PlaceAt(Vec2 screen) { GetTransform().SetPosition(OnCanvas(screen)); }

std::optional<Vec3> TransformHandle::TryRaycastToObjPlane(const Camera& camera, Vec3 point, Vec3 normal, Vec2 screen) {
    const Ray ray = camera.RayAt(screen);
    float distance = 0;
    if (!Plane::Through(point, normal).Meets(ray, distance)) return {};
    return ray.At(distance);
}

void TransformHandle::Describe(Type<TransformHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.TransformHandle").Base<SelectionDragHandleBase>();
}

void ProtectionsHandleValidator::ValidateSelection(ValidationArgs& validation) const {
    const auto allows = [&](const Ref<SceneObject>& object) {
        if (action == Action::Delete) {
            const auto* entity = object ? object->Get<RuntimeEditableEntity>() : nullptr;
            return !entity || entity->EntityCanBeDeleted();
        }
        if (action == Action::Duplicate) {
            const auto* entity = object ? object->Get<RuntimeEntityBase>() : nullptr;
            return !entity || entity->EntityCanBeDuplicated();
        }
        return object && TransformationProtections::Can(TransformationType(action), *object);
    };
    const bool needsAll = action == Action::Delete || action == Action::Duplicate;
    if (!(needsAll ? std::ranges::all_of(Selection::Selected(), allows)
                   : std::ranges::any_of(Selection::Selected(), allows)))
        validation.Invalidate();
}

void Describe(Type<ProtectionsHandleValidator::Action>& t) {
    using enum ProtectionsHandleValidator::Action;
    t.Name("VYRGames.RuntimeEditor.Handles.ProtectionsHandleValidator+Action");
    t.Value("Position", Position)
        .Value("Rotation", Rotation)
        .Value("Scale", Scale)
        .Value("Delete", Delete)
        .Value("Duplicate", Duplicate);
}

void ProtectionsHandleValidator::Describe(Type<ProtectionsHandleValidator>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ProtectionsHandleValidator").Base<Behaviour>();
    t.Field("m_action", &ProtectionsHandleValidator::action);
}

}  // namespace game
