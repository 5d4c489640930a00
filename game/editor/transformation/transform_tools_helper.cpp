#include "game/editor/transformation/transform_tools_helper.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/undo/undo_manager.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void TransformToolsHelper::OnAwake() {
    Selection::OnSelectionChanged.Add(this, &TransformToolsHelper::CancelDrag);
    // Ends the drag, since an undo would make its starting poses wrong
    UndoManager::OnBeforeUndoRedo.Add(this, &TransformToolsHelper::CancelDrag);
}

void TransformToolsHelper::EndDrag(bool cancelled) {
    std::optional<TransformOperation> operation = std::exchange(dragTransformOp_, {});
    if (!operation || !operation->TransformChanged()) return;
    if (!cancelled) return CommitTransformOperationChanges(*operation);
    for (const TransformationItem& item : operation->Items()) {
        item.Untransform();
        SceneObjectUtils::ResetObjectPosition(*item.target);
    }
}

void TransformToolsHelper::CommitTransformOperationChanges(TransformOperation& operation) {
    if (!operation.TransformChanged()) return;
    for (const Ref<SceneObject>& changed : operation.CommitTransformChanges(CheckCurrentTransformChangeIsLegal(operation)))
        onTransformationChanged.Raise(changed.Get());
}

TransformOperation::Objects TransformToolsHelper::CheckCurrentTransformChangeIsLegal(
    const TransformOperation& operation) const {
    TransformOperation::Objects invalid;
    for (const TransformationItem& item : operation.Items()) {
        ValidationArgs validation;
        beforeCommitTransformationChange.Raise(item.GetTransform(), validation);
        if (validation.isInvalid) invalid.push_back(item.target);
    }
    return invalid;
}

bool TransformToolsHelper::IsComponentPartOfSelection(const Component& component) const {
    const auto liesIn = [&](const TransformationItem& item) {
        return item.GetTransform().IsUnder(component.GetTransform());
    };
    return dragTransformOp_ && std::ranges::any_of(dragTransformOp_->Items(), liesIn);
}

void TransformToolsHelper::TransformSelection(TransformationType type,
                                              const std::function<void(const TransformationItem&)>& change) {
    TransformOperation operation(TransformableSelection::GetSelection(type));
    for (const TransformationItem& item : operation.Items()) change(item);
    operation.NotifyTransformationModified();
    CommitTransformOperationChanges(operation);
}

void TransformToolsHelper::ResetLocalRotationForSelection() {
    if (RefusesWhileDragging("ResetLocalRotationForSelection")) return;
    TransformSelection(TransformationType::Rotation, [](const TransformationItem& item) {
        item.GetTransform().SetLocalRotation({});
        item.MoveWorldPivotToPoint(item.GetInitialWorldPivot());
    });
}

void TransformToolsHelper::ResetScaleForSelection() {
    if (RefusesWhileDragging("ResetScaleForSelection")) return;
    TransformSelection(TransformationType::Scale,
                       [](const TransformationItem& item) { item.SetScaleAboutPivot(Vec3::One()); });
}

bool TransformToolsHelper::RefusesWhileDragging(std::string_view command) const {
    if (IsDragging())
        Log::Error(fmt::format("{} was invoked while drag is in process. This is not allowed.", command), this);
    return IsDragging();
}

Vec3 TransformToolsHelper::GetLocalScale(const TransformationItem& item, Vec3 dragDelta) const {
    const Vec3 scale = TransformationUtils::CalculateScale(item.state.scale, dragDelta);
    if (const auto* own = item.target->Get<EntityScaleLimits>()) return ApplyScaleLimits(scale, own->limits);
    if (const auto* common = Get<TransformToolsHelperScaleLimits>()) return ApplyScaleLimits(scale, common->scaleLimits);
    return scale;
}

Vec3 TransformToolsHelper::ApplyScaleLimits(Vec3 scale, const ScalingLimits& limits) {
    const Vec3 least = limits.MinimumScale(), most = limits.MaximumScale();
    const auto hold = [](float value, float low, float high) {
        return std::copysign(std::clamp(std::abs(value), low, high), value);
    };
    return {hold(scale.x, least.x, most.x), hold(scale.y, least.y, most.y), hold(scale.z, least.z, most.z)};
}

void TransformToolsHelper::Describe(Type<TransformToolsHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Transformation.TransformToolsHelper").Base<Behaviour>();
    t.Field("m_onTransformationChanged", &TransformToolsHelper::onTransformationChanged);
    t.Field("OverrideInteractable", &TransformToolsHelper::overrideInteractable);
    t.Method("ToggleTransformIncrement", &TransformToolsHelper::ToggleTransformIncrement);
    t.Method("ResetLocalRotationForSelection", &TransformToolsHelper::ResetLocalRotationForSelection);
    t.Method("ResetScaleForSelection", &TransformToolsHelper::ResetScaleForSelection);
}

void TransformToolsHelperScaleLimits::Describe(Type<TransformToolsHelperScaleLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.Transformation.TransformToolsHelperScaleLimits").Base<Behaviour>();
    t.Field("m_scaleLimits", &TransformToolsHelperScaleLimits::scaleLimits);
}

}  // namespace game
