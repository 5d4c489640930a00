#include "game/editor/undo/entity_commands.h"

#include <fmt/format.h>

#include <tuple>

#include "engine/scene/transform.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/scopes/others_work.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/editor/scopes/typed_pose.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

using ObjectIdentification::TryFind;

static ObjectId IdOf(const Component* component) {
    return component ? ObjectIdentification::GetIdentifier(component->GetObject()) : 0;
}

UndoOperationPtr EntityLifetimeCommand::ForActivationEvent(const RuntimeEditableEntity& entity,
                                                           const DeletedObjectLink* link) {
    return std::make_shared<EntityLifetimeCommand>(entity, link, true);
}

UndoOperationPtr EntityLifetimeCommand::ForDeletionEvent(const RuntimeEditableEntity& entity,
                                                         const DeletedObjectLink* link) {
    return std::make_shared<EntityLifetimeCommand>(entity, link, false);
}

EntityLifetimeCommand::EntityLifetimeCommand(const RuntimeEditableEntity& entity, const DeletedObjectLink* link,
                                             bool creationEvent)
    : entityId_(IdOf(&entity)),
      linkId_(IdOf(link)),
      creationEvent_(creationEvent),
      isGroup_(entity.IsEntityGroup()),
      isFrame_(isGroup_ && entity.GetTransform().Children().empty()),
      wasSelected_(Selection::IsSelected(&entity.GetObject())),
      assetData_(entity.AssetData()) {
    if (!creationEvent) Capture(entity);
}

SceneObject* EntityLifetimeCommand::Copy(const RuntimeEditableEntity& entity) {
    if (!entity.IsEntityGroup() && entity.assetProxy.IsEmpty()) return nullptr;
    EntityLifetimeCommand saved(entity, nullptr, false);
    saved.entityId_ = 0;
    return saved.MakeAnew(entity.GetTransform().Parent(), nullptr);
}

// Always captured at the object's last moment: a group that was duplicated has children by then, which a redo must bring
// back.
void EntityLifetimeCommand::Capture(const RuntimeEditableEntity& entity) {
    commonData_ = CommonEntityData::FromObject(entity.GetObject());
    propertyMaps_ = SerializationHelper::SaveDataToPropertyMaps(entity.GetObject());
    parentId_ = IdOf(entity.GetTransform().Parent());
    place_ = TransformState::Create(entity.GetTransform());
    childEntities_ = SavedEntityCollection::CreateRestorationDataForDoomedChildren(entity.GetTransform(), true);
}

bool EntityLifetimeCommand::Fail(std::string_view why) {
    LogUndoMessage(true, why);
    return false;
}

bool EntityLifetimeCommand::GiveWayTo(OthersWork& work) {
    if (const bool isDeleted = creationEvent_ == HasBeenUndone(); isDeleted && work.HasPutBack(entityId_)) {
        work.SettlePutBack(entityId_);
        return false;
    }
    othersObjects_.merge(work.Below(entityId_));
    if (parentId_ && work.HasDeleted(parentId_)) {
        parentId_ = 0;
        commonData_.localPosition = place_.position, commonData_.localRotation = place_.rotation.Angles();
    }
    // It comes back where it was in its group, and not in the world.
    if (parentId_ && work.MoveOf(parentId_) && !work.HasChanged(parentId_, kOrigin)) {
        propertyMaps_.erase(kTypedPose);
        if (childEntities_)
            for (SavedEntity& child : childEntities_->entities) child.propertyMaps.erase(kTypedPose);
    }
    // What others have changed is there, so this step could only delete it.
    return !work.HasDeleted(entityId_) && (isFrame_ || !work.HasChanged(entityId_));
}

void EntityLifetimeCommand::LetGoOfOthersObjects(const SceneObject& from) const {
    if (othersObjects_.empty()) return;
    // parents first: what hangs on one of them stays there
    for (const RuntimeEntityBase* below : SerializationHelper::GetChildEntities(from, false, Inactive::Include, true))
        if (othersObjects_.contains(IdOf(below)) && below->GetTransform().IsUnder(from.GetTransform()))
            below->GetTransform().SetParent(from.GetTransform().Parent(), Keep::World);
}

bool EntityLifetimeCommand::Delete() {
    SceneObject* const object = TryFind(entityId_);
    if (!object) return Fail("Unable to find entity object.");
    const bool wasSelected = Selection::RemoveFromSelection(object);
    auto* const entity = object->Get<RuntimeEditableEntity>();
    if (!entity) return Fail("Unable to find entity component on identified object.");

    LetGoOfOthersObjects(*object);
    Capture(*entity);
    const DeletedObjectLink* const link = entity->DeleteEntity(false);
    if (!linkId_) return !link || Fail("Entity deletion unexpectedly returned a deleted object link.");
    if (!link) return Fail("Unable to maintain persistent identifier; no deleted object link was returned.");
    ObjectIdentification::SetIdentifier(link->GetObject(), linkId_);
    if (wasSelected) Selection::AddToSelection(&link->GetObject());
    return true;
}

bool EntityLifetimeCommand::Restore() {
    if (entityId_ && TryFind(entityId_)) return false;  // somebody else has put it back
    SceneObject* const parent = TryFind(parentId_);
    if (parentId_ && !parent) return Fail("Unable to find parent object.");
    SceneObject* const linkObject = TryFind(linkId_);
    if (linkId_ && !linkObject) return Fail(fmt::format("Failed to find deletion link object with id {}.", linkId_));
    auto* const link = linkObject ? linkObject->Get<DeletedObjectLink>() : nullptr;
    if (linkObject && !link) return Fail("Failed to find DeletedObjectLink component on the link object.");

    if (link) Selection::RemoveFromSelection(linkObject);
    SceneObject* const restored = MakeAnew(parent ? &parent->GetTransform() : nullptr, link);
    if (!restored) return Fail("Failed to restore object.");
    if (wasSelected_) Selection::SelectObject(restored);
    return true;
}

SceneObject* EntityLifetimeCommand::MakeAnew(Transform* parent, DeletedObjectLink* link) const {
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const object = isGroup_ ? &RuntimeEditableEntity::CreateEntityGroup(false, parent, false).GetObject()
                                         : RuntimeEditableEntity::LoadEntityFromSavedData(assetData_, parent, {});
    auto* const entity = object ? object->Get<RuntimeEditableEntity>() : nullptr;
    if (!entity) return nullptr;
    if (entityId_) ObjectIdentification::SetIdentifier(*object, entityId_);

    CommonEntityData common = commonData_;
    if (!entity->EntityCanBeRenamed()) common.objectName.reset();
    common.ApplyToObject(*object);
    SerializationHelper::RestoreDataFromPropertyMaps(*object, propertyMaps_);
    if (childEntities_) RestoreChildren(*object);
    if (link) {
        entity->predefinedObjectId = link->ObjectId();
        DestroyNow(&link->GetObject());
    }
    return object;
}

// What others have put elsewhere since stays there, and what hung on it here goes where that was.
void EntityLifetimeCommand::RestoreChildren(SceneObject& object) const {
    std::map<ObjectId, SceneObject*> elsewhere;
    for (const ObjectId id : childEntities_->runtimeIdentifiers)
        if (SceneObject* const there = entityId_ ? TryFind(id) : nullptr) elsewhere[id] = there;
    childEntities_->RestoreDeletedEntitiesAsChildren(object.GetTransform(), entityId_ != 0);
    for (const auto& [id, there] : elsewhere) {
        SceneObject* const copy = TryFind(id);
        if (!copy || copy == there) continue;
        for (const RuntimeEntityBase* below : SerializationHelper::GetChildEntities(*copy, false, Inactive::Include, true))
            if (below->GetTransform().Parent() == &copy->GetTransform())
                below->GetTransform().SetParent(copy->GetTransform().Parent(), Keep::World);
        DestroyNow(copy);
        ObjectIdentification::SetIdentifier(*there, id);
    }
}

std::string EntityLifetimeCommand::ToString() const {
    std::string text =
        fmt::format("EntityLifetimeCommand {{ creation={} | entityId={}", creationEvent_ ? "True" : "False", entityId_);
    if (parentId_) text += fmt::format(" | parentId={}", parentId_);
    if (linkId_) text += fmt::format(" | linkId={}", linkId_);
    const int children = childEntities_ ? childEntities_->EntityCount() : 0;
    return text + " | data=" + (isGroup_ ? fmt::format("group ({} children)", children) : assetData_.ToString()) + " }";
}

UndoOperationPtr EntityReparentedCommand::Create(const SceneObject& obj, const Transform* oldParent) {
    return std::make_shared<EntityReparentedCommand>(IdOf(&obj.GetTransform()), IdOf(oldParent),
                                                     IdOf(obj.GetTransform().Parent()));
}

UndoOperationPtr EntityReparentedCommand::Reparent(SceneObject& obj, Transform* newParent) {
    const Transform* const oldParent = obj.GetTransform().Parent();
    obj.GetTransform().SetParent(newParent, Keep::World);
    return Create(obj, oldParent);
}

bool EntityReparentedCommand::GiveWayTo(OthersWork& work) {
    if (work.HasDeleted(objectId_)) return false;
    const auto& [former, left] =
        HasBeenUndone() ? std::tie(newParentId_, oldParentId_) : std::tie(oldParentId_, newParentId_);
    const Thing* const now = work.Now(objectId_);
    const ObjectId parent = now ? ObjectId(now->parent) : left;
    if (!work.Keeps(objectId_, kParent, parent == left, parent == former)) return false;
    return !work.HasDeleted(former) && !work.HasDeleted(left);
}

bool EntityReparentedCommand::MoveTo(ObjectId parentId) const {
    SceneObject *const object = TryFind(objectId_), *const parent = TryFind(parentId);
    if (!object || (parentId && !parent)) {
        LogUndoMessage(true, fmt::format("Failed to find object with id {}.", object ? parentId : objectId_));
        return false;
    }
    object->GetTransform().SetParent(parent ? &parent->GetTransform() : nullptr, Keep::World);
    return true;
}

std::string EntityReparentedCommand::ToString() const {
    return fmt::format("EntityReparentedCommand {{ m_objectId={} | m_oldParentId={} | m_newParentId={} }}", objectId_,
                       oldParentId_, newParentId_);
}

UndoOperationPtr ObjectRenameCommand::Create(const SceneObject& obj, std::string oldName) {
    return std::make_shared<ObjectRenameCommand>(ObjectIdentification::GetIdentifier(obj), std::move(oldName), obj.Name());
}

bool ObjectRenameCommand::GiveWayTo(OthersWork& work) {
    if (work.HasDeleted(objectId_)) return false;
    const auto& [former, left] = HasBeenUndone() ? std::tie(newName_, oldName_) : std::tie(oldName_, newName_);
    const Thing* const now = work.Now(objectId_);
    const std::string name = now ? NameOf(*now->record) : left;
    return work.Keeps(objectId_, kName, name == left, name == former);
}

// Renames the object. Old names are restored exactly, since the name that a prop came with may have letters that players
// can't type.
bool ObjectRenameCommand::Rename(const std::string& name) const {
    SceneObject* const object = TryFind(objectId_);
    if (!object) {
        LogUndoMessage(true, fmt::format("Failed to find object with identifier {}", objectId_));
        return false;
    }
    object->SetName(name);
    RuntimeEditorEvents::NotifyEntityRenamed(object->Get<RuntimeEntityBase>());
    return true;
}

std::string ObjectRenameCommand::ToString() const {
    return fmt::format("ObjectRenameCommand {{objectId={} | oldName={} | newName={} }}", objectId_, oldName_, newName_);
}

}  // namespace game
