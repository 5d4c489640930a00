#pragma once

#include <functional>
#include <optional>

#include "engine/scene/wired_event.h"
#include "game/editor/entities/markers.h"
#include "game/editor/transformation/transform_operation.h"
#include "game/framework/core/validation.h"

namespace game {

// Runs the drags of all handles and gizmos on its object and below it. A drag ends as one undo step, or as if it had never
// been; a change of the selection cancels it.
class TransformToolsHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<engine::SceneObject*> onTransformationChanged;  // raised for each object that a step changes
    // Handlers can call the change invalid. The object then moves back
    engine::Event<engine::Transform&, ValidationArgs&> beforeCommitTransformationChange;
    bool overrideInteractable = false;  // another tool is at work: the position handles are not available

    void StartDragEvent(TransformationItems items) { dragTransformOp_.emplace(std::move(items)); }
    void EndDrag(bool cancelled);
    bool IsDragging() const { return dragTransformOp_.has_value(); }
    TransformOperation* DragOperation() { return dragTransformOp_ ? &*dragTransformOp_ : nullptr; }
    // Whether a dragged object is that of the component, or lies below it
    bool IsComponentPartOfSelection(const engine::Component&) const;

    // Changes each item of the selection as one undo step. Not for drags.
    void TransformSelection(TransformationType, const std::function<void(const TransformationItem&)>& change);
    void ResetLocalRotationForSelection();
    void ResetScaleForSelection();
    void CommitTransformOperationChanges(TransformOperation&);

    bool IsIncrementing() const { return isIncrementing_; }  // gizmos turn and scale in steps
    void ToggleTransformIncrement(bool enabled) { isIncrementing_ = enabled; }

    // The scale from before the drag times this factor, within the object's own limits. Without any, the limits of the
    // component beside the helper apply.
    engine::Vec3 GetLocalScale(const TransformationItem&, engine::Vec3 dragDelta) const;
    static engine::Vec3 ApplyScaleLimits(engine::Vec3 scale, const ScalingLimits&);  // keeps mirrored objects mirrored

    void OnAwake() override;

    static void Describe(engine::Type<TransformToolsHelper>&);

private:
    void CancelDrag() { EndDrag(true); }
    bool RefusesWhileDragging(std::string_view command) const;
    // returns the objects whose change is not allowed
    TransformOperation::Objects CheckCurrentTransformChangeIsLegal(const TransformOperation&) const;

    std::optional<TransformOperation> dragTransformOp_;
    bool isIncrementing_ = false;
};

class TransformToolsHelperScaleLimits final : public engine::Behaviour {
public:
    ScalingLimits scaleLimits;

    static void Describe(engine::Type<TransformToolsHelperScaleLimits>&);
};

}  // namespace game
