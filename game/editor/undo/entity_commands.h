#pragma once

#include <optional>
#include <set>
#include <string>

#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/undo_manager.h"
#include "game/framework/scene/hierarchy.h"

// The edits that change what there is and what it is called. Each is made for UndoManager::PushAction.
namespace game {

// An entity has come or gone, with all below it. The link is the one that stands for a predefined object while it is gone.
class EntityLifetimeCommand final : public UndoOperation {
public:
    static UndoOperationPtr ForActivationEvent(const RuntimeEditableEntity&,
                                               const DeletedObjectLink* = nullptr);  // call it after the object has appeared
    static UndoOperationPtr ForDeletionEvent(const RuntimeEditableEntity&,
                                             const DeletedObjectLink* = nullptr);  // call it before the object is destroyed

    // Copies an object, in the same way as a deleted one is restored: from its saved data. Things that a prop has created
    // itself aren't copied, since the copy creates its own. nullptr: the object has no saved data.
    static engine::SceneObject* Copy(const RuntimeEditableEntity&);

    EntityLifetimeCommand(const RuntimeEditableEntity&, const DeletedObjectLink*, bool creationEvent);
    std::string ToString() const override;
    void AddObjects(std::set<ObjectId>& into) const override { into.insert({entityId_, parentId_, linkId_}); }

private:
    bool TryRedo() override { return creationEvent_ ? Restore() : Delete(); }
    bool TryUndo() override { return creationEvent_ ? Delete() : Restore(); }
    bool GiveWayTo(OthersWork&) override;
    void Capture(const RuntimeEditableEntity&);
    void LetGoOfOthersObjects(const engine::SceneObject& from) const;
    bool Delete();
    bool Restore();
    engine::SceneObject* MakeAnew(engine::Transform* parent, DeletedObjectLink*) const;
    void RestoreChildren(engine::SceneObject&) const;
    static bool Fail(std::string_view why);

    CommonEntityData commonData_;
    PropertyMaps propertyMaps_;
    // 0 means, in this order: it and its children get new ids; it has no parent; it has no link
    ObjectId entityId_, parentId_ = 0, linkId_;
    bool creationEvent_, isGroup_;
    bool isFrame_;  // a group that was made around things which stay when it goes
    bool wasSelected_;
    AssetProxy assetData_;
    std::optional<SavedEntityCollection> childEntities_;
    TransformState place_;              // in the world, for when its parent is gone
    std::set<ObjectId> othersObjects_;  // others have put them here or changed them, so they stay when this goes
};

class EntityReparentedCommand final : public UndoOperation {
public:
    // Call it after the move
    static UndoOperationPtr Create(const engine::SceneObject&, const engine::Transform* oldParent);
    static UndoOperationPtr Reparent(engine::SceneObject&,
                                     // Also moves the object. Its pose in the world stays the same
                                     engine::Transform* newParent);

    EntityReparentedCommand(ObjectId object, ObjectId oldParent, ObjectId newParent)
        : objectId_(object), oldParentId_(oldParent), newParentId_(newParent) {}
    std::string ToString() const override;
    void AddObjects(std::set<ObjectId>& into) const override { into.insert({objectId_, oldParentId_, newParentId_}); }

private:
    bool TryRedo() override { return MoveTo(newParentId_); }
    bool TryUndo() override { return MoveTo(oldParentId_); }
    bool GiveWayTo(OthersWork&) override;
    bool MoveTo(ObjectId parent) const;

    ObjectId objectId_, oldParentId_, newParentId_;
};

class ObjectRenameCommand final : public UndoOperation {
public:
    static UndoOperationPtr Create(const engine::SceneObject&, std::string oldName);  // call this after renaming the object

    ObjectRenameCommand(ObjectId object, std::string oldName, std::string newName)
        : objectId_(object), oldName_(std::move(oldName)), newName_(std::move(newName)) {}
    std::string ToString() const override;
    void AddObjects(std::set<ObjectId>& into) const override { into.insert(objectId_); }

private:
    bool TryRedo() override { return Rename(newName_); }
    bool TryUndo() override { return Rename(oldName_); }
    bool GiveWayTo(OthersWork&) override;
    bool Rename(const std::string&) const;

    ObjectId objectId_;
    std::string oldName_, newName_;
};

}  // namespace game
