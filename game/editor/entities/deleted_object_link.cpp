#include "game/editor/entities/deleted_object_link.h"

#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/saving/level_cost.h"
#include "game/editor/undo/entity_commands.h"

using namespace engine;

namespace game {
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
    DeletedObjectLink& link = Create(record.objectName, record.existingObjectId, record.childEntitiesData, parent);
    link.entityData_ = record.deletedObject;
    link.propertyMaps_ = record.deletedData;
    return link;
}

DeletedObjectLink& DeletedObjectLink::Create(std::string name, std::string id, std::optional<SavedEntityCollection> children,
                                             Transform* parent) {
    auto& link = SceneObject::Create(std::move(name), parent).Add<DeletedObjectLink>();
    link.existingObjectId_ = std::move(id);
    link.childEntitiesData_ = std::move(children);
    return link;
}

void DeletedObjectLink::Initialize(RuntimeEditableEntity& source, bool destroyEntityAfterInit) {
    entityData_ = SerializationHelper::TryEncapsulate(source);
    propertyMaps_ = entityData_ ? SerializationHelper::SaveDataToPropertyMaps(source.GetObject()) : PropertyMaps();
    GetTransform().SetPosition(source.GetTransform().Position());
    if (destroyEntityAfterInit) DestroyNow(&source.GetObject());
}

SceneObject* DeletedObjectLink::RestoreDeletedObject(bool pushUndoCommand) {
    // the level must have room for them, since much may have been built meanwhile
    if (pushUndoCommand && childEntitiesData_) {
        LevelCost below;
        below.Add(*childEntitiesData_);
        if (!LevelCost::OfScene().TryAdd(below)) return LevelCost::TellThatAllIsFull(), nullptr;
    }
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
    if (!entityData_) return nullptr;

    const Showing current(_current, this);
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const restored = SerializationHelper::TryLoadEntity(*entityData_, GetTransform().Parent());
    if (!restored) return nullptr;
    SerializationHelper::RestoreDataFromPropertyMaps(*restored, propertyMaps_);

    auto* const entity = restored->Get<RuntimeEditableEntity>();
    if (entity) entity->predefinedObjectId = existingObjectId_;
    else
        Log::Error(
            "Failed to find an RuntimeEditableEntity component on the restored entity. Subsequent serialization will result "
            "in data loss or introduce a duplication of this object.",
            restored);
    if (childEntitiesData_) childEntitiesData_->RestoreDeletedEntitiesAsChildren(restored->GetTransform(), true);
    if (entity && pushUndoCommand) UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*entity, this));
    return restored;
}

std::shared_ptr<EntityRestoreData> DeletedObjectLink::EncapsulateSaveableData() const {
    auto record = std::make_shared<DeletionLinkRestorationData>(GetObject());
    record->existingObjectId = existingObjectId_;
    record->childEntitiesData = childEntitiesData_;
    record->deletedObject = entityData_;
    record->deletedData = propertyMaps_;
    return record;
}

UndoOperationPtr DeletedObjectLink::CompleteDuplication(bool) {
    throw InvalidOperation("A deleted object cannot be duplicated.");
}

LanguageKey DeletedObjectLink::TreeName() const { return LanguageKey("preformatted", "{0}").With(Name()); }

void DeletedObjectLink::Describe(Type<DeletedObjectLink>& t) {
    t.Name("VYRGames.RuntimeEditor.DeletedObjectLink").Base<RuntimeEntityBase>();
}

}  // namespace game
