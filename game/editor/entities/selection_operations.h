#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/entities/runtime_entity.h"

namespace game {

// What buttons and keys do to the selection. What changes several objects is one undo step.
namespace SelectionOperations {

bool CanAnySelectedObjectBeDeleted();
void DestroySelectedObjects();  // links take the place of predefined ones, and the other way round
void RestoreSelectedDeletedObjects();
void DuplicateSelectedObjects();  // a metre to the right, as the camera sees it

void CreateEntityGroup();                                        // asks for its name, and whether it shall be a new one
RuntimeEditableEntity& CreateNamedGroup(std::string_view name);  // takes the selection
void AddSelectionToGroup(RuntimeEditableEntity& group);          // groups that are left empty go

// Asks the object tree to show this group. By then, the tree knows it
inline constinit engine::Event<RuntimeEditableEntity&> OnRevealGroup;

}  // namespace SelectionOperations

// The first three for templates to wire.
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
