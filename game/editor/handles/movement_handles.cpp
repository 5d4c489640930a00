#include "game/editor/handles/movement_handles.h"

#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/handles/input_settings.h"
#include "game/editor/placement/placement.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/scene/bounds.h"
#include "game/framework/util/vectors.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {
namespace {

struct RaycastMovementPropPlacer final : IObjectPlacementResolver {
    void Place(SceneObject& object, const Hit& hit, Vec3 offset) override {
        Transform& transform = object.GetTransform();
        transform.SetPose(hit.point + offset, Quat::Euler({0, transform.EulerAngles().y, 0}));
    }
};

}  // namespace

bool PositionHandle::Available() const {
    const Camera* camera = ViewCamera::Active();
    if (!TransformHandle::Available() || Helper().OverrideInteractable || !camera) return false;
    const float pitch = std::abs(DeltaAngle(0, camera->GetTransform().EulerAngles().x));
    return m_vertical ? pitch <= 80 : pitch >= 10;
}

void PositionHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera& camera) {
    const Vec3 anchor = operation.First()->GetTransform().Position();
    const Vec3 normal = m_vertical ? FlattenAndNormalize(camera.GetTransform().Forward()) : Vec3::Up();
    const std::optional<Vec3> from = TryRaycastToObjPlane(camera, anchor, normal, m_handleScreenPos);
    const std::optional<Vec3> to = TryRaycastToObjPlane(camera, anchor, normal, position);
    if (!from || !to) return;

    const Vec3 move = (*to - *from) * (m_vertical ? Vec3{0, 1, 0} : Vec3{1, 0, 1});
    for (const Item& item : operation.Items()) item.GetTransform().SetPosition(item.GetTransform().Position() + move);
    PlaceAt(m_handleScreenPos = position);
    operation.NotifyTransformationModified();
    m_onScreenPointMove.Raise(Flat(camera.ToScreen(anchor)));
}

void PositionHandle::Describe(Type<PositionHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.PositionHandle").Base<TransformHandle>();
    t.Field("m_vertical", &PositionHandle::m_vertical);
    t.Field("m_onScreenPointMove", &PositionHandle::m_onScreenPointMove);
}

void RaycastMovementHandle::OnDragBegun(Vec2 position, Operation& operation, const Camera& camera) {
    if (!IsCurrentDragEventResumed()) m_handleStartScreenPos = Flat(GetTransform().Position());
    const SceneObject& first = *operation.First()->target;
    const auto* custom = first.Get<ICustomPivot>();
    const auto* entity = first.Get<RuntimeEditableEntity>();
    const bool isGroup = entity && entity->IsEntityGroup();  // its origin may lie anywhere
    carriedBy_ = isGroup ? UnalignedBounds(&first).GetBaseCenter() : first.GetTransform().Position();
    m_objectStartScreenPos = Flat(camera.ToScreen(custom ? custom->GetWorldPivot() : carriedBy_));
    m_recticleScreenPos = isGroup ? Flat(camera.ToScreen(UnalignedBounds(&first).GetCenter())) : m_objectStartScreenPos;

    for (const Item& item : operation.Items()) dragged_.push_back(item.target);
    m_selectedSnapPointsOnDragStart = first.Get<SnapPointProvider>();
    if (m_selectedSnapPointsOnDragStart)
        m_otherSnapPointsOnDragStart = HandleSnapHelper::CaptureProviders(
            [&](const SnapPointProvider& provider) { return !Helper().IsComponentPartOfSelection(provider); });
    ProcessDrag(position, operation, camera);
}

void RaycastMovementHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera& camera) {
    const Vec2 travel = position - m_handleStartScreenPos;
    for (const Item& item : operation.Items()) item.GetTransform().SetPose(item.state.position, item.state.rotation);
    snapped_.reset();
    if (m_snapGizmo) m_snapGizmo->Clear();

    if (const std::optional<Hit> hit = TryMultiRaycast(camera, m_objectStartScreenPos + travel, operation)) {
        RaycastMovementPropPlacer upright;
        for (const Item& item : operation.Items())
            PlacementUtility::PlaceObject(PlacementUtility::ResolverOf(*item.target, upright), *item.target, *hit,
                                          item.GetInitialWorldPivot() - carriedBy_);
        Snap(camera);
        operation.NotifyTransformationModified();
    }
    PlaceAt(position);
    m_onRaycastMove.Raise(m_recticleScreenPos + travel);
}

std::optional<Hit> RaycastMovementHandle::TryMultiRaycast(const Camera& camera, Vec2 screen,
                                                          const Operation& operation) const {
    if (!m_raycaster) return {};
    const Ray ray = camera.RayAt(screen);
    const auto castBeside = [&](const Item& item) {
        const Vec3 aside = RemoveY(item.GetInitialWorldPivot() - operation.First()->GetInitialWorldPivot());
        return m_raycaster->TryRaycast({ray.origin + aside, ray.direction}, camera.Far() - camera.Near(), dragged_);
    };
    for (const Item& item : operation.Items() | std::views::drop(1))
        if (!castBeside(item)) return {};
    return castBeside(*operation.First());
}

void RaycastMovementHandle::Snap(const Camera& camera) {
    if (InputSettings::ObjectSnapping() == Input::Held(Key::LeftCtrl) || !m_selectedSnapPointsOnDragStart || !m_snapGizmo)
        return;
    snapped_ = HandleSnapHelper::Snap(camera, m_otherSnapPointsOnDragStart, *m_selectedSnapPointsOnDragStart, *m_snapGizmo,
                                      dragged_);
}

void RaycastMovementHandle::OnDragEnded() {
    snapped_.reset();
    dragged_.clear();
    m_otherSnapPointsOnDragStart.clear();
    if (m_snapGizmo) m_snapGizmo->Clear();
}

void RaycastMovementHandle::OnLateUpdate() {
    Camera* camera = ViewCamera::Active();
    if (!snapped_ || !camera || !m_snappingGhostMaterial || !Helper().IsDragging()) return;
    for (const Item& item : Helper().DragOperation()->Items()) DrawUnsnappedGhostObject(*item.target, *camera);
}

void RaycastMovementHandle::DrawUnsnappedGhostObject(const SceneObject& object, Camera& camera) const {
    const Mat4 unsnap = Inverse(snapped_->Matrix());
    for (const MeshRenderer* renderer : object.GetAll<MeshRenderer>(Where::Below))
        if (const auto* filter = renderer->Get<MeshFilter>(); filter && filter->SharedMesh() && renderer->Enabled())
            Graphics::DrawMesh(*filter->SharedMesh(), unsnap * renderer->GetTransform().LocalToWorld(),
                               *m_snappingGhostMaterial, renderer->GetObject().Layer(), &camera);
}

void RaycastMovementHandle::Describe(Type<RaycastMovementHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.RaycastMovementHandle").Base<TransformHandle>();
    t.Field("m_raycaster", &RaycastMovementHandle::m_raycaster);
    t.Field("m_snappingGhostMaterial", &RaycastMovementHandle::m_snappingGhostMaterial);
    t.Field("m_snapGizmo", &RaycastMovementHandle::m_snapGizmo);
    t.Field("m_onRaycastMove", &RaycastMovementHandle::m_onRaycastMove);
}

}  // namespace VYRGames::RuntimeEditor::Handles
