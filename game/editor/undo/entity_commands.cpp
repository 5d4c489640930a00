#include "game/editor/undo/entity_commands.h"

#include <fmt/format.h>

#include "engine/scene/transform.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::UndoOperations {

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
    : m_entityId(IdOf(&entity)),
      m_linkId(IdOf(link)),
      m_creationEvent(creationEvent),
      m_isGroup(entity.IsEntityGroup()),
      m_wasSelected(Selection::IsSelected(&entity.GetObject())),
      m_assetData(entity.AssetData()) {
    if (!creationEvent) Capture(entity);
}

// Always at its last moment. A group that was duplicated has children then, which a redo must bring back.
void EntityLifetimeCommand::Capture(const RuntimeEditableEntity& entity) {
    m_commonData = CommonEntityData::FromObject(entity.GetObject());
    m_propertyMaps = SerializationHelper::SaveDataToPropertyMaps(entity.GetObject());
    m_parentId = IdOf(entity.GetTransform().Parent());
    m_childEntities = SavedEntityCollection::CreateRestorationDataForDoomedChildren(entity.GetTransform(), true);
}

bool EntityLifetimeCommand::Fail(std::string_view why) {
    LogUndoMessage(true, why);
    return false;
}

bool EntityLifetimeCommand::Delete() {
    SceneObject* const object = TryFind(m_entityId);
    if (!object) return Fail("Unable to find entity object.");
    const bool wasSelected = Selection::RemoveFromSelection(object);
    auto* const entity = object->Get<RuntimeEditableEntity>();
    if (!entity) return Fail("Unable to find entity component on identified object.");

    Capture(*entity);
    const DeletedObjectLink* const link = entity->DeleteEntity(false);
    if (!m_linkId) return !link || Fail("Entity deletion unexpectedly returned a deleted object link.");
    if (!link) return Fail("Unable to maintain persistent identifier; no deleted object link was returned.");
    ObjectIdentification::SetIdentifier(link->GetObject(), m_linkId);
    if (wasSelected) Selection::AddToSelection(&link->GetObject());
    return true;
}

bool EntityLifetimeCommand::Restore() {
    SceneObject* const parent = TryFind(m_parentId);
    if (m_parentId && !parent) return Fail("Unable to find parent object.");
    SceneObject* const linkObject = TryFind(m_linkId);
    if (m_linkId && !linkObject) return Fail(fmt::format("Failed to find deletion link object with id {}.", m_linkId));
    auto* const link = linkObject ? linkObject->Get<DeletedObjectLink>() : nullptr;
    if (linkObject && !link) return Fail("Failed to find DeletedObjectLink component on the link object.");

    if (link) Selection::RemoveFromSelection(linkObject);
    SceneObject* const restored = MakeAnew(parent ? &parent->GetTransform() : nullptr, link);
    if (!restored) return Fail("Failed to restore object.");
    if (m_wasSelected) Selection::SelectObject(restored);
    return true;
}

SceneObject* EntityLifetimeCommand::MakeAnew(Transform* parent, DeletedObjectLink* link) const {
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const object = m_isGroup ? &RuntimeEditableEntity::CreateEntityGroup(false, parent, false).GetObject()
                                          : RuntimeEditableEntity::LoadEntityFromSavedData(m_assetData, parent, {});
    auto* const entity = object ? object->Get<RuntimeEditableEntity>() : nullptr;
    if (!entity) return nullptr;
    ObjectIdentification::SetIdentifier(*object, m_entityId);

    CommonEntityData common = m_commonData;
    if (!entity->EntityCanBeRenamed()) common.objectName.reset();
    common.ApplyToObject(*object);
    SerializationHelper::RestoreDataFromPropertyMaps(*object, m_propertyMaps);
    if (m_childEntities) m_childEntities->RestoreDeletedEntitiesAsChildren(object->GetTransform(), true);
    if (link) {
        entity->m_predefinedObjectId = link->ObjectId();
        DestroyNow(&link->GetObject());
    }
    return object;
}

std::string EntityLifetimeCommand::ToString() const {
    std::string text =
        fmt::format("EntityLifetimeCommand {{ creation={} | entityId={}", m_creationEvent ? "True" : "False", m_entityId);
    if (m_parentId) text += fmt::format(" | parentId={}", m_parentId);
    if (m_linkId) text += fmt::format(" | linkId={}", m_linkId);
    const int children = m_childEntities ? m_childEntities->EntityCount() : 0;
    return text + " | data=" + (m_isGroup ? fmt::format("group ({} children)", children) : m_assetData.ToString()) + " }";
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

bool EntityReparentedCommand::MoveTo(ObjectId parentId) const {
    SceneObject *const object = TryFind(m_objectId), *const parent = TryFind(parentId);
    if (!object || (parentId && !parent)) {
        LogUndoMessage(true, fmt::format("Failed to find object with id {}.", object ? parentId : m_objectId));
        return false;
    }
    object->GetTransform().SetParent(parent ? &parent->GetTransform() : nullptr, Keep::World);
    return true;
}

std::string EntityReparentedCommand::ToString() const {
    return fmt::format("EntityReparentedCommand {{ m_objectId={} | m_oldParentId={} | m_newParentId={} }}", m_objectId,
                       m_oldParentId, m_newParentId);
}

UndoOperationPtr ObjectRenameCommand::Create(const SceneObject& obj, std::string oldName) {
    return std::make_shared<ObjectRenameCommand>(ObjectIdentification::GetIdentifier(obj), std::move(oldName), obj.Name());
}

// As it was, without cleaning: the name that a prop came with may hold what a player cannot type.
bool ObjectRenameCommand::Rename(const std::string& name) const {
    SceneObject* const object = TryFind(m_objectId);
    if (!object) {
        LogUndoMessage(true, fmt::format("Failed to find object with identifier {}", m_objectId));
        return false;
    }
    object->SetName(name);
    RuntimeEditorEvents::NotifyEntityRenamed(object->Get<RuntimeEntityBase>());
    return true;
}

std::string ObjectRenameCommand::ToString() const {
    return fmt::format("ObjectRenameCommand {{objectId={} | oldName={} | newName={} }}", m_objectId, m_oldName, m_newName);
}

}  // namespace VYRGames::RuntimeEditor::UndoOperations
