#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "game/editor/entities/asset_proxy.h"
#include "game/editor/entities/object_tree_viewable.h"
#include "game/editor/undo/undo_manager.h"

namespace game {

class DeletedObjectLink;
class EntityRestoreData;

// Makes a scene object a part of the level: listed, selected, undone and saved. It tells RuntimeEditorEvents of its life.
class RuntimeEntityBase : public engine::Behaviour {
public:
    bool dontAllowEntityRename = false, dontAllowDuplication = false, dontAllowReparent = false;
    bool dontAllowSaving = false, allowOutline = true;
    bool selectable = true;  // whether tools can select it while the game runs

    virtual bool EntityCanBeDuplicated() const { return !dontAllowDuplication; }
    bool EntityCanBeReparented() const { return !dontAllowReparent; }
    bool EntityCanBeRenamed() const { return !dontAllowEntityRename; }
    bool EntityCanBeSaved() const { return !dontAllowSaving; }
    bool AllowOutline() const { return allowOutline; }

    virtual std::shared_ptr<EntityRestoreData> EncapsulateSaveableData() const = 0;  // null: the entity can't be saved

    // A copy beside this one, as an undo step. nullptr: that is not allowed.
    engine::SceneObject* DuplicateEntity();
    static void PostProcessDuplicatedChildren(engine::SceneObject& clone);
    virtual UndoOperationPtr CompleteDuplication(bool createUndo) = 0;

    // Angles come back from a rotation a little changed. So that a level does not creep with every save, an entity that has
    // not turned since it was given these is saved with them again.
    void RememberAngles(engine::Vec3 local);
    engine::Vec3 SavedAngles() const;

    void OnAwake() override;
    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnParentChanged() override;
    void OnDestroy() override;

    static void Describe(engine::Type<RuntimeEntityBase>&);

protected:
    RuntimeEntityBase();

private:
    engine::Vec3 angles_;
    engine::Quat anglesRotation_;
};

// A prop that was placed, a group, or a predefined object: one that comes with the scene, and is known there by an id.
class RuntimeEditableEntity final : public RuntimeEntityBase, public IObjectTreeViewable {
public:
    std::string predefinedObjectId;
    AssetProxy assetProxy;  // SceneObjectUtils::InstantiateProp sets it. A predefined object needs one to be deleted
    bool isEntityGroup = false;
    bool notViewable = false, notSelectable = false, notVisible = false, dontAllowDelete = false;

    const std::string& PredefinedObjectId() const { return predefinedObjectId; }
    bool IsPredefinedObject() const { return !predefinedObjectId.empty(); }
    bool EntityCanBeDeleted() const { return !dontAllowDelete; }
    bool IsEntityGroup() const { return isEntityGroup; }
    bool IsSelectable() const { return !notSelectable; }
    const AssetProxy& AssetData() const { return assetProxy; }

    // These destroy the object at once, and return the link that a predefined object leaves behind. Tools should call
    // SceneObjectUtils::DestroyObject, which also looks after the children.
    DeletedObjectLink* DeleteEntity();  // deletes it as one undo step, unless the object is protected
    DeletedObjectLink* DeleteEntity(bool pushUndoCommand);

    // Makes the prop of a saved record. Records may come from anybody, so an asset that is no prop isn't made, and a
    // stand-in takes its place. nullptr: the proxy is empty.
    static engine::SceneObject* LoadEntityFromSavedData(const AssetProxy&, engine::Transform* parent,
                                                        std::string_view debugObjectName);
    static RuntimeEditableEntity& CreateEntityGroup(bool pushUndoCommand, engine::Transform* parent, bool transferSelected);
    static std::optional<std::string> GetPredefinedObjectIdOrNull(const engine::SceneObject*);

    std::shared_ptr<EntityRestoreData> EncapsulateSaveableData() const override;
    UndoOperationPtr CompleteDuplication(bool createUndo) override;

    bool IsDropTarget() const override { return isEntityGroup; }
    bool CanBeSelectedInHierarchy() const override { return !notSelectable; }
    bool CanBeShownInHierarchy() const override { return !notViewable; }
    bool IsEnabledInHierarchy() const override { return !IsDestroyed() && GetObject().ActiveInHierarchy(); }
    LanguageKey TreeName() const override;

    static void Describe(engine::Type<RuntimeEditableEntity>&);

private:
};

}  // namespace game
