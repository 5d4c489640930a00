#pragma once

#include <optional>
#include <string>

#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/undo_manager.h"

// The edits that change what there is and what it is called. Each is made for UndoManager::PushAction.
namespace VYRGames::RuntimeEditor::UndoOperations {

// An entity has come or gone, with all below it. The link is the one that stands for a predefined object while it is gone.
class EntityLifetimeCommand final : public UndoOperation {
public:
    static UndoOperationPtr ForActivationEvent(const RuntimeEditableEntity&,
                                               const DeletedObjectLink* = nullptr);  // after it came
    static UndoOperationPtr ForDeletionEvent(const RuntimeEditableEntity&,
                                             const DeletedObjectLink* = nullptr);  // before it goes

    EntityLifetimeCommand(const RuntimeEditableEntity&, const DeletedObjectLink*, bool creationEvent);
    std::string ToString() const override;

private:
    bool TryRedo() override { return m_creationEvent ? Restore() : Delete(); }
    bool TryUndo() override { return m_creationEvent ? Delete() : Restore(); }
    void Capture(const RuntimeEditableEntity&);
    bool Delete();
    bool Restore();
    engine::SceneObject* MakeAnew(engine::Transform* parent, DeletedObjectLink*) const;
    static bool Fail(std::string_view why);

    CommonEntityData m_commonData;
    PropertyMaps m_propertyMaps;
    ObjectId m_entityId, m_parentId = 0, m_linkId;
    bool m_creationEvent, m_isGroup, m_wasSelected;
    AssetProxy m_assetData;
    std::optional<SavedEntityCollection> m_childEntities;
};

class EntityReparentedCommand final : public UndoOperation {
public:
    static UndoOperationPtr Create(const engine::SceneObject&, const engine::Transform* oldParent);  // after the move
    static UndoOperationPtr Reparent(engine::SceneObject&,
                                     engine::Transform* newParent);  // moves it too; its world pose stays

    EntityReparentedCommand(ObjectId object, ObjectId oldParent, ObjectId newParent)
        : m_objectId(object), m_oldParentId(oldParent), m_newParentId(newParent) {}
    std::string ToString() const override;

private:
    bool TryRedo() override { return MoveTo(m_newParentId); }
    bool TryUndo() override { return MoveTo(m_oldParentId); }
    bool MoveTo(ObjectId parent) const;

    ObjectId m_objectId, m_oldParentId, m_newParentId;
};

class ObjectRenameCommand final : public UndoOperation {
public:
    static UndoOperationPtr Create(const engine::SceneObject&, std::string oldName);  // after it has its new one

    ObjectRenameCommand(ObjectId object, std::string oldName, std::string newName)
        : m_objectId(object), m_oldName(std::move(oldName)), m_newName(std::move(newName)) {}
    std::string ToString() const override;

private:
    bool TryRedo() override { return Rename(m_newName); }
    bool TryUndo() override { return Rename(m_oldName); }
    bool Rename(const std::string&) const;

    ObjectId m_objectId;
    std::string m_oldName, m_newName;
};

}  // namespace VYRGames::RuntimeEditor::UndoOperations
