#pragma once

#include <ranges>
#include <vector>

#include "game/editor/transformation/transformation_utils.h"

namespace game {

// An object that a tool is about to change, with its state before that.
class TransformationItem {
public:
    TransformationItem(engine::SceneObject&, engine::Vec3 localPivot);

    engine::Ref<engine::SceneObject> target;
    TransformState state;
    engine::Vec3 localPivot;  // the point about which the object turns and scales

    engine::Transform& GetTransform() const { return target->GetTransform(); }
    engine::Vec3 GetCurrentWorldPivot() const { return GetTransform().PointToWorld(localPivot); }
    engine::Vec3 GetInitialWorldPivot() const { return initialWorldPivot_; }
    void MoveWorldPivotToPoint(engine::Vec3) const;
    void SetScaleAboutPivot(engine::Vec3 localScale) const;
    void Untransform() const { TransformationUtils::ResetTransform(GetTransform(), state); }

private:
    engine::Vec3 initialWorldPivot_;
};
using TransformationItems = std::vector<TransformationItem>;

namespace TransformableSelection {

// The selected objects that allow this change, each tree once. A group moves as a whole; to turn and to scale, its members
// stand in for it, with the group's pivot.
void GetSelection(TransformationItems& results, TransformationType);
TransformationItems GetSelection(TransformationType);

}  // namespace TransformableSelection

// One change of several objects, from its live preview to its undo step.
class TransformOperation {
public:
    explicit TransformOperation(TransformationItems items) : items_(std::move(items)) {}

    // Skips items whose object was destroyed.
    auto Items() const {
        return items_ | std::views::filter([](const TransformationItem& item) { return bool(item.target); });
    }
    const TransformationItem* First() const;  // nullptr: there is none

    bool TransformChanged() const { return transformChanged_; }
    void NotifyTransformationModified();  // call it after each step of the drag that has changed something

    // Turns all changes into one undo step, and returns the changed objects. Objects in `invalid` go back to where they
    // were.
    using Objects = std::vector<engine::Ref<engine::SceneObject>>;
    Objects CommitTransformChanges(const Objects& invalid = {});

private:
    TransformationItems items_;
    bool transformChanged_ = false;
};

}  // namespace game
