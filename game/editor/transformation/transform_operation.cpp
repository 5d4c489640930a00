#include "game/editor/transformation/transform_operation.h"

#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {
namespace {

void AddWithMembers(TransformationItems& items, SceneObject& object, Vec3 worldPivot, TransformationType type) {
    const auto* entity = object.Get<RuntimeEditableEntity>();
    if (!entity || !entity->IsEntityGroup()) {
        items.emplace_back(object, object.GetTransform().PointToLocal(worldPivot));
        return;
    }
    for (Transform* child : object.GetTransform().Children())
        if (TransformationProtections::Can(type, child->GetObject()))
            AddWithMembers(items, child->GetObject(), worldPivot, type);
}

EntityTransformChangeData ChangeOf(const TransformationItem& item, RuntimeEntityBase& entity) {
    const TransformState now = TransformState::Create(item.GetTransform());
    item.Untransform();
    const TransformSnapshot previous = TransformSnapshot::Capture(*item.target);
    TransformationUtils::ResetTransform(item.GetTransform(), now);
    return {&entity, previous, TransformSnapshot::Capture(*item.target)};
}

}  // namespace

TransformationItem::TransformationItem(SceneObject& object, Vec3 pivot)
    : target(&object),
      state(TransformState::Create(object.GetTransform())),
      localPivot(pivot),
      initialWorldPivot_(GetCurrentWorldPivot()) {}

void TransformationItem::MoveWorldPivotToPoint(Vec3 point) const {
    GetTransform().SetPosition(GetTransform().Position() + point - GetCurrentWorldPivot());
}

void TransformationItem::SetScaleAboutPivot(Vec3 localScale) const {
    const Vec3 pivot = GetCurrentWorldPivot();
    GetTransform().SetLocalScale(localScale);
    MoveWorldPivotToPoint(pivot);
}

void TransformableSelection::GetSelection(TransformationItems& results, TransformationType type) {
    results.clear();
    for (const Ref<SceneObject>& object : Selection::SelectedAncestors()) {
        if (!object || !TransformationProtections::Can(type, *object)) continue;
        if (type == TransformationType::Position) results.emplace_back(*object, Vec3{});
        else AddWithMembers(results, *object, TransformationUtils::GetPivotPoint(*object), type);
    }
}

TransformationItems TransformableSelection::GetSelection(TransformationType type) {
    TransformationItems items;
    GetSelection(items, type);
    return items;
}

const TransformationItem* TransformOperation::First() const {
    auto items = Items();
    return items.empty() ? nullptr : &items.front();
}

void TransformOperation::NotifyTransformationModified() {
    transformChanged_ = true;
    for (const TransformationItem& item : Items()) {
        auto* entity = item.target->Get<RuntimeEntityBase>();
        if (!entity) continue;
        const TransformSnapshot current = TransformSnapshot::Capture(*item.target);
        const TransformSnapshot previous{current.bounds, item.state.position, item.state.rotation,
                                         item.state.rotation * Vec3::Forward()};
        RuntimeEditorEvents::NotifyEntityTransformChanging(entity, {previous, current});
    }
}

TransformOperation::Objects TransformOperation::CommitTransformChanges(const Objects& invalid) {
    if (!std::exchange(transformChanged_, false)) return {};

    Objects changed;
    std::vector<UndoOperationPtr> commands;
    std::vector<EntityTransformChangeData> changes;
    for (const TransformationItem& item : Items()) {
        if (std::ranges::count(invalid, item.target)) {
            item.Untransform();
        } else if (UndoOperationPtr command = TransformModificationCommand::TryCreateIfChanged(*item.target, item.state)) {
            changed.push_back(item.target);
            commands.push_back(std::move(command));
            if (auto* entity = item.target->Get<RuntimeEntityBase>()) changes.push_back(ChangeOf(item, *entity));
        }
        SceneObjectUtils::ResetObjectPosition(*item.target);
    }
    if (commands.empty()) return {};
    UndoManager::PushAction(std::make_shared<AggregateUndoOperation>(std::move(commands)));
    RuntimeEditorEvents::NotifyEntityTransformChanged(changes);
    return changed;
}

}  // namespace game
