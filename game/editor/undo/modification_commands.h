#pragma once

#include <map>
#include <string>

#include "game/editor/entities/object_identification.h"
#include "game/editor/undo/undo_manager.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/framework/scene/hierarchy.h"

// The edits that change values and poses. Each is made after its edit, for UndoManager::PushAction.
namespace game {

// Saved members of an object's components have changed. Only these are written when it runs.
class PropertyModificationCommand final : public UndoOperation {
public:
    // Null: there is no difference. The first one only compares values that both sides have.
    static UndoOperationPtr TryCreateCommand(const engine::SceneObject&, const PropertyMaps& oldValues,
                                             const PropertyMaps& newValues);
    static UndoOperationPtr TryCreateCommand(const engine::SceneObject&, const std::string& componentId,
                                             const PropertyMap& oldValues, const PropertyMap& newValues);

    explicit PropertyModificationCommand(ObjectId object) : objectId_(object) {}
    std::string ToString() const override;
    void AddObjects(std::set<ObjectId>& into) const override { into.insert(objectId_); }

private:
    bool TryRedo() override { return Load(newValues_); }
    bool TryUndo() override { return Load(oldValues_); }
    bool GiveWayTo(OthersWork&) override;
    void Compare(const std::string& guid, const PropertyMap& before, const PropertyMap& after, bool includeMismatchKeys);
    bool Load(const PropertyMaps&) const;

    ObjectId objectId_;
    PropertyMaps oldValues_, newValues_;  // both hold the same keys
};

// An object was moved, turned or scaled.
class TransformModificationCommand final : public UndoOperation {
public:
    static UndoOperationPtr Create(const engine::SceneObject&, const TransformState& oldState);
    // null: nothing has changed
    static UndoOperationPtr TryCreateIfChanged(const engine::SceneObject&, const TransformState& oldState);

    // For edits of several objects: call Add for each before the edit.
    class Builder final : public IUndoOperationBuilder {
    public:
        void Add(const engine::SceneObject&);
        UndoOperationPtr Build() override;

    private:
        std::map<ObjectId, TransformState> map_;
    };

    TransformModificationCommand(ObjectId object, const TransformState& oldState, const TransformState& newState)
        : objectId_(object), oldState_(oldState), newState_(newState) {}
    std::string ToString() const override;
    void AddObjects(std::set<ObjectId>& into) const override { into.insert(objectId_); }

private:
    bool TryRedo() override { return Move(oldState_, newState_); }
    bool TryUndo() override { return Move(newState_, oldState_); }
    bool GiveWayTo(OthersWork&) override;
    bool Move(const TransformState& from, const TransformState& to) const;

    ObjectId objectId_;
    TransformState oldState_, newState_;
};

}  // namespace game
