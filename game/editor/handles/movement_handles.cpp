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

namespace game {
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
    if (!TransformHandle::Available() || Helper().overrideInteractable || !camera) return false;
    const float pitch = std::abs(DeltaAngle(0, camera->GetTransform().EulerAngles().x));
    return vertical ? pitch <= 80 : pitch >= 10;
}

void PositionHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera& camera) {
    const Vec3 anchor = operation.First()->GetTransform().Position();
    const Vec3 normal = vertical ? FlattenAndNormalize(camera.GetTransform().Forward()) : Vec3::Up();
    const std::optional<Vec3> from = TryRaycastToObjPlane(camera, anchor, normal, handleScreenPos_);
    const std::optional<Vec3> to = TryRaycastToObjPlane(camera, anchor, normal, position);
    if (!from || !to) return;

    const Vec3 move = (*to - *from) * (vertical ? Vec3{0, 1, 0} : Vec3{1, 0, 1});
    for (const Item& item : operation.Items()) item.GetTransform().SetPosition(item.GetTransform().Position() + move);
    PlaceAt(handleScreenPos_ = position);
    operation.NotifyTransformationModified();
    onScreenPointMove.Raise(Flat(camera.ToScreen(anchor)));
}

void PositionHandle::Describe(Type<PositionHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.PositionHandle").Base<TransformHandle>();
    t.Field("m_vertical", &PositionHandle::vertical);
    t.Field("m_onScreenPointMove", &PositionHandle::onScreenPointMove);
}

void RaycastMovementHandle::OnDragBegun(Vec2 position, Operation& operation, const Camera& camera) {
    if (!IsCurrentDragEventResumed()) handleStartScreenPos_ = Flat(GetTransform().Position());
    const SceneObject& first = *operation.First()->target;
    const auto* custom = first.Get<ICustomPivot>();
    const auto* entity = first.Get<RuntimeEditableEntity>();
    const bool isGroup = entity && entity->IsEntityGroup();  // a group's origin can be anywhere
    carriedBy_ = isGroup ? UnalignedBounds(&first).GetBaseCenter() : first.GetTransform().Position();
    objectStartScreenPos_ = Flat(camera.ToScreen(custom ? custom->GetWorldPivot() : carriedBy_));
    recticleScreenPos_ = isGroup ? Flat(camera.ToScreen(UnalignedBounds(&first).GetCenter())) : objectStartScreenPos_;

    for (const Item& item : operation.Items()) dragged_.push_back(item.target);
    selectedSnapPointsOnDragStart_ = first.Get<SnapPointProvider>();
    if (selectedSnapPointsOnDragStart_)
        otherSnapPointsOnDragStart_ = HandleSnapHelper::CaptureProviders(
            [&](const SnapPointProvider& provider) { return !Helper().IsComponentPartOfSelection(provider); });
    ProcessDrag(position, operation, camera);
}

void RaycastMovementHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera& camera) {
    const Vec2 travel = position - handleStartScreenPos_;
    for (const Item& item : operation.Items()) item.GetTransform().SetPose(item.state.position, item.state.rotation);
    snapped_.reset();
    if (snapGizmo) snapGizmo->Clear();

    if (const std::optional<Hit> hit = TryMultiRaycast(camera, objectStartScreenPos_ + travel, operation)) {
        RaycastMovementPropPlacer upright;
        for (const Item& item : operation.Items())
            PlacementUtility::PlaceObject(PlacementUtility::ResolverOf(*item.target, upright), *item.target, *hit,
                                          item.GetInitialWorldPivot() - carriedBy_);
        Snap(camera);
        operation.NotifyTransformationModified();
    }
    PlaceAt(position);
    onRaycastMove.Raise(recticleScreenPos_ + travel);
}

std::optional<Hit> RaycastMovementHandle::TryMultiRaycast(const Camera& camera, Vec2 screen,
                                                          const Operation& operation) const {
    if (!raycaster) return {};
    const Ray ray = camera.RayAt(screen);
    const auto castBeside = [&](const Item& item) {
        const Vec3 aside = RemoveY(item.GetInitialWorldPivot() - operation.First()->GetInitialWorldPivot());
        return raycaster->TryRaycast({ray.origin + aside, ray.direction}, camera.Far() - camera.Near(), dragged_);
    };
    for (const Item& item : operation.Items() | std::views::drop(1))
        if (!castBeside(item)) return {};
    return castBeside(*operation.First());
}

void RaycastMovementHandle::Snap(const Camera& camera) {
    if (InputSettings::ObjectSnapping() == Input::Held(Key::LeftCtrl) || !selectedSnapPointsOnDragStart_ || !snapGizmo)
        return;
    snapped_ =
        HandleSnapHelper::Snap(camera, otherSnapPointsOnDragStart_, *selectedSnapPointsOnDragStart_, *snapGizmo, dragged_);
}

void RaycastMovementHandle::OnDragEnded() {
    snapped_.reset();
    dragged_.clear();
    otherSnapPointsOnDragStart_.clear();
    if (snapGizmo) snapGizmo->Clear();
}

void RaycastMovementHandle::OnLateUpdate() {
    Camera* camera = ViewCamera::Active();
    if (!snapped_ || !camera || !snappingGhostMaterial || !Helper().IsDragging()) return;
    for (const Item& item : Helper().DragOperation()->Items()) DrawUnsnappedGhostObject(*item.target, *camera);
}

void RaycastMovementHandle::DrawUnsnappedGhostObject(const SceneObject& object, Camera& camera) const {
    const Mat4 unsnap = Inverse(snapped_->Matrix());
    for (const MeshRenderer* renderer : object.GetAll<MeshRenderer>(Where::Below))
        if (const auto* filter = renderer->Get<MeshFilter>(); filter && filter->SharedMesh() && renderer->Enabled())
            Graphics::DrawMesh(*filter->SharedMesh(), unsnap * renderer->GetTransform().LocalToWorld(),
                               *snappingGhostMaterial, renderer->GetObject().Layer(), &camera);
}

void RaycastMovementHandle::Describe(Type<RaycastMovementHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.RaycastMovementHandle").Base<TransformHandle>();
    t.Field("m_raycaster", &RaycastMovementHandle::raycaster);
    t.Field("m_snappingGhostMaterial", &RaycastMovementHandle::snappingGhostMaterial);
    t.Field("m_snapGizmo", &RaycastMovementHandle::snapGizmo);
    t.Field("m_onRaycastMove", &RaycastMovementHandle::onRaycastMove);
}

}  // namespace game
