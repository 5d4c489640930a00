#include "game/editor/entities/deleted_object_link.h"

#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/undo/entity_commands.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {
namespace {

Ref<DeletedObjectLink> _current;
Ref<RuntimeEditableEntity> _currentSource;

template <class T> struct Showing {
    Showing(Ref<T>& place, T* shown) : place(place) { place = shown; }
    ~Showing() { place = nullptr; }
    Ref<T>& place;
};

}  // namespace

DeletedObjectLink* DeletedObjectLink::Current() { return _current.Get(); }
RuntimeEditableEntity* DeletedObjectLink::CurrentSource() { return _currentSource.Get(); }

DeletedObjectLink& DeletedObjectLink::Create(std::string id, RuntimeEditableEntity& sourceObj) {
    const Showing source(_currentSource, &sourceObj);
    return Create(sourceObj.Name(), std::move(id),
                  SavedEntityCollection::CreateRestorationDataForDoomedChildren(sourceObj.GetTransform(), true),
                  sourceObj.GetTransform().Parent());
}

DeletedObjectLink& DeletedObjectLink::Create(const DeletionLinkRestorationData& record, Transform* parent) {
    DeletedObjectLink& link = Create(record.m_objectName, record.m_existingObjectId, record.m_childEntitiesData, parent);
    link.m_entityData = record.deletedObject;
    link.m_propertyMaps = record.deletedData;
    return link;
}

DeletedObjectLink& DeletedObjectLink::Create(std::string name, std::string id, std::optional<SavedEntityCollection> children,
                                             Transform* parent) {
    auto& link = SceneObject::Create(std::move(name), parent).Add<DeletedObjectLink>();
    link.m_existingObjectId = std::move(id);
    link.m_childEntitiesData = std::move(children);
    return link;
}

void DeletedObjectLink::Initialize(RuntimeEditableEntity& source, bool destroyEntityAfterInit) {
    m_entityData = SerializationHelper::TryEncapsulate(source);
    m_propertyMaps = m_entityData ? SerializationHelper::SaveDataToPropertyMaps(source.GetObject()) : PropertyMaps();
    GetTransform().SetPosition(source.GetTransform().Position());
    if (destroyEntityAfterInit) DestroyNow(&source.GetObject());
}

SceneObject* DeletedObjectLink::RestoreDeletedObject(bool pushUndoCommand) {
    try {
        SceneObject* const restored = Restore(pushUndoCommand);
        DestroyNow(&GetObject());
        return restored;
    } catch (...) {
        DestroyNow(&GetObject());
        throw;
    }
}

SceneObject* DeletedObjectLink::Restore(bool pushUndoCommand) {
    if (!m_entityData) return nullptr;

    const Showing current(_current, this);
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const restored = SerializationHelper::TryLoadEntity(*m_entityData, GetTransform().Parent());
    if (!restored) return nullptr;
    SerializationHelper::RestoreDataFromPropertyMaps(*restored, m_propertyMaps);

    auto* const entity = restored->Get<RuntimeEditableEntity>();
    if (entity) entity->m_predefinedObjectId = m_existingObjectId;
    else
        Log::Error(
            "Failed to find an RuntimeEditableEntity component on the restored entity. Subsequent serialization will result "
            "in data loss or introduce a duplication of this object.",
            restored);
    if (m_childEntitiesData) m_childEntitiesData->RestoreDeletedEntitiesAsChildren(restored->GetTransform(), true);
    if (entity && pushUndoCommand) UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*entity, this));
    return restored;
}

std::shared_ptr<EntityRestoreData> DeletedObjectLink::EncapsulateSaveableData() const {
    auto record = std::make_shared<DeletionLinkRestorationData>(GetObject());
    record->m_existingObjectId = m_existingObjectId;
    record->m_childEntitiesData = m_childEntitiesData;
    record->deletedObject = m_entityData;
    record->deletedData = m_propertyMaps;
    return record;
}

UndoOperationPtr DeletedObjectLink::CompleteDuplication(bool) {
    throw InvalidOperation("A deleted object cannot be duplicated.");
}

LanguageKey DeletedObjectLink::TreeName() const { return LanguageKey("preformatted", "{0}").With(Name()); }

void DeletedObjectLink::Describe(Type<DeletedObjectLink>& t) {
    t.Name("VYRGames.RuntimeEditor.DeletedObjectLink").Base<RuntimeEntityBase>();
}

}  // namespace VYRGames::RuntimeEditor
