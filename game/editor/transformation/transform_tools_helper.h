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
    engine::WiredEvent<engine::SceneObject*> onTransformationChanged;                     // for each object of a step
    engine::Event<engine::Transform&, ValidationArgs&> beforeCommitTransformationChange;  // invalid: it goes back
    bool overrideInteractable = false;  // another tool is at work: the position handles are not available

    void StartDragEvent(TransformationItems items) { dragTransformOp_.emplace(std::move(items)); }
    void EndDrag(bool cancelled);
    bool IsDragging() const { return dragTransformOp_.has_value(); }
    TransformOperation* DragOperation() { return dragTransformOp_ ? &*dragTransformOp_ : nullptr; }
    bool IsComponentPartOfSelection(const engine::Component&) const;  // its object is being dragged, or holds one that is

    // Without a drag: changes each item of the selection, as one undo step.
    void TransformSelection(TransformationType, const std::function<void(const TransformationItem&)>& change);
    void ResetLocalRotationForSelection();
    void ResetScaleForSelection();
    void CommitTransformOperationChanges(TransformOperation&);

    bool IsIncrementing() const { return isIncrementing_; }  // gizmos turn and scale in steps
    void ToggleTransformIncrement(bool enabled) { isIncrementing_ = enabled; }

    // Its first scale times this factor, within its own limits, or else within those beside the helper.
    engine::Vec3 GetLocalScale(const TransformationItem&, engine::Vec3 dragDelta) const;
    static engine::Vec3 ApplyScaleLimits(engine::Vec3 scale, const ScalingLimits&);  // what is mirrored stays so

    void OnAwake() override;

    static void Describe(engine::Type<TransformToolsHelper>&);

private:
    void CancelDrag() { EndDrag(true); }
    bool RefusesWhileDragging(std::string_view command) const;
    TransformOperation::Objects CheckCurrentTransformChangeIsLegal(const TransformOperation&) const;  // gives what is not

    std::optional<TransformOperation> dragTransformOp_;
    bool isIncrementing_ = false;
};

class TransformToolsHelperScaleLimits final : public engine::Behaviour {
public:
    ScalingLimits scaleLimits;

    static void Describe(engine::Type<TransformToolsHelperScaleLimits>&);
};

}  // namespace game
