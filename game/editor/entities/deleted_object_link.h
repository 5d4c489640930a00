#pragma once

#include <optional>
#include <string>

#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"

namespace game {

// Stands where a predefined object was deleted. It is saved with the level, so that the object goes again at each load, and
// it can bring the object back.
class DeletedObjectLink final : public RuntimeEntityBase, public IObjectTreeViewable {
public:
    // `sourceObj` is about to be deleted
    static DeletedObjectLink& Create(std::string id, RuntimeEditableEntity& sourceObj);
    static DeletedObjectLink& Create(const DeletionLinkRestorationData&, engine::Transform* parent);

    // Takes down all that is needed to make the source again.
    void Initialize(RuntimeEditableEntity& source, bool destroyEntityAfterInit = true);

    // Brings the object back under the link's parent, and destroys the link. nullptr: the link hasn't found its object, or
    // the level has no room for it.
    engine::SceneObject* RestoreDeletedObject(bool pushUndoCommand = true);

    const std::string& ObjectId() const { return existingObjectId_; }
    const std::optional<SavedEntityCollection>& ChildEntityData() const { return childEntitiesData_; }

    // Object trees use these, to give a restored object the row that it had before.
    static DeletedObjectLink* Current();            // the link whose object is being restored now
    static RuntimeEditableEntity* CurrentSource();  // the object for which a link is being made now

    bool EntityCanBeDuplicated() const override { return false; }
    std::shared_ptr<EntityRestoreData> EncapsulateSaveableData() const override;
    UndoOperationPtr CompleteDuplication(bool createUndo) override;

    bool IsDropTarget() const override { return false; }
    bool CanBeSelectedInHierarchy() const override { return true; }
    bool CanBeShownInHierarchy() const override { return true; }
    bool IsEnabledInHierarchy() const override { return true; }
    LanguageKey TreeName() const override;

    static void Describe(engine::Type<DeletedObjectLink>&);

private:
    static DeletedObjectLink& Create(std::string name, std::string id, std::optional<SavedEntityCollection> children,
                                     engine::Transform* parent);
    engine::SceneObject* Restore(bool pushUndoCommand);

    std::string existingObjectId_;
    std::optional<SavedEntityCollection> childEntitiesData_;
    std::shared_ptr<EntityRestoreData> entityData_;
    PropertyMaps propertyMaps_;
};

}  // namespace game
