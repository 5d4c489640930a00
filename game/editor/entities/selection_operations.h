#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/entities/runtime_entity.h"

namespace game {

// What buttons and keys do to the selection. What changes several objects is one undo step.
namespace SelectionOperations {

bool CanAnySelectedObjectBeDeleted();
void DestroySelectedObjects();  // a deleted predefined object leaves a link behind; a deleted link brings its object back
void RestoreSelectedDeletedObjects();
void DuplicateSelectedObjects();  // places the copies a metre to the right, as the camera sees it

void CreateEntityGroup();  // asks whether to make a new group or to use another one, and for the name
// makes a group with this name, and moves the selected objects into it
RuntimeEditableEntity& CreateNamedGroup(std::string_view name);
void AddSelectionToGroup(RuntimeEditableEntity& group);  // deletes groups that are left empty

// Asks the object tree to show this group. Raised once the tree knows it
inline constinit engine::Event<RuntimeEditableEntity&> OnRevealGroup;

}  // namespace SelectionOperations

// Lets templates delete the selected objects, bring deleted ones back, and follow whether the selection can be deleted.
class DeleteSelectionHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onSelectionDeletableChanged;

    void OnStart() override;

    static void Describe(engine::Type<DeleteSelectionHelper>&);

private:
    void Evaluate();

    bool lastEvaluatedDeletableState_ = false;
};

}  // namespace game
