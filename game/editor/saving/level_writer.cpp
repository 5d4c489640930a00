#include <fmt/format.h>

#include <algorithm>
#include <new>
#include <unordered_map>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {
namespace {

using Entities = std::vector<RuntimeEntityBase*>;

// Sorts by depth. Objects of one depth are sorted by age, an order that saving and loading keep.
void SortParentsFirst(Entities& entities) {
    std::ranges::sort(entities, {}, [](const RuntimeEntityBase* entity) {
        return std::pair(GetHierarchyDepth(entity->GetTransform()), entity->InstanceId());
    });
}

class Writer {
public:
    // With `root`, only what lies below it is written, and predefined objects are written in full, since they will have to
    // be made anew.
    Writer(const Transform* root, bool preserveIds) : root_(root), preserveIds_(preserveIds) {}

    SavedEntityCollection Write(const Entities& entities) && {
        for (const RuntimeEntityBase* entity : entities) Add(*entity);
        return std::move(written_);
    }

private:
    void Add(const RuntimeEntityBase& entity) {
        const SceneObject& object = entity.GetObject();
        SavedEntity record;
        record.predefinedObjectId = RuntimeEditableEntity::GetPredefinedObjectIdOrNull(&object).value_or("");
        record.parentIndex = FindParentIndex(entity.GetTransform(), !record.IsPredefinedObject());
        if (!record.IsPredefinedObject() || root_) {
            record.data = SerializationHelper::TryEncapsulate(entity);
            if (!record.data) return;
        }
        if (record.IsPredefinedObject()) {
            record.predefinedObjData = CommonEntityData::FromObject(object);
            if (!entity.EntityCanBeRenamed()) record.predefinedObjData.objectName.reset();
        }
        record.propertyMaps = SerializationHelper::SaveDataToPropertyMaps(object);

        indexOf_[&entity.GetTransform()] = written_.EntityCount();
        written_.entities.push_back(std::move(record));
        if (preserveIds_) written_.runtimeIdentifiers.push_back(ObjectIdentification::GetIdentifierOrDefault(object));
    }

    int FindParentIndex(const Transform& child, bool warn) const {
        const Transform* const parent = child.Parent();
        if (!parent || parent == root_) return -1;
        if (const auto found = indexOf_.find(parent); found != indexOf_.end()) return found->second;
        if (warn && !parent->Get<RuntimeEntityBase>())
            Log::Warning("Error occurred while saving entity " + GetHierarchyPath(child) +
                         " (failed to find RuntimeEntityBase component on parent transform which may lead to data loss).");
        return -1;
    }

    const Transform* root_;
    bool preserveIds_;
    SavedEntityCollection written_;
    std::unordered_map<const Transform*, int> indexOf_;
};

}  // namespace

Entities SerializationHelper::FindAllEntities() {
    Entities entities;
    for (RuntimeEntityBase* entity : Find::All<RuntimeEntityBase>(Inactive::Include))
        if (entity->EntityCanBeSaved() && !entity->GetObject().IsRetired()) entities.push_back(entity);
    SortParentsFirst(entities);
    return entities;
}

Entities SerializationHelper::GetChildEntities(const SceneObject& object, bool includeParent, Inactive inactive, bool sort) {
    const auto all = object.GetAll<RuntimeEntityBase>(Where::Below, inactive);
    Entities entities(all.begin(), all.end());
    if (!includeParent) std::erase(entities, object.Get<RuntimeEntityBase>());
    if (sort) SortParentsFirst(entities);
    return entities;
}

std::shared_ptr<EntityRestoreData> SerializationHelper::TryEncapsulate(const RuntimeEntityBase& entity) {
    try {
        if (auto record = entity.EncapsulateSaveableData()) return record;
        Log::Warning("Error saving entity " + GetHierarchyPath(entity.GetTransform()) + " (returned null).", &entity);
    } catch (const Error& error) {  // running out of memory is no `Error`, and must end the save
        Log::Error(fmt::format("Exception of type {} occurred while saving entity {}", error.TypeName(),
                               GetHierarchyPath(entity.GetTransform())),
                   &entity);
        Log::Exception(std::current_exception());
    }
    return nullptr;
}

SavedEntityCollection SavedEntityCollection::CreateDataFromSceneObjects(bool preserveRuntimeIds, const Filter& filter) {
    Entities entities = SerializationHelper::FindAllEntities();
    if (filter) std::erase_if(entities, [&](const RuntimeEntityBase* entity) { return !filter(*entity); });
    return Writer(nullptr, preserveRuntimeIds).Write(entities);
}

std::optional<SavedEntityCollection> SavedEntityCollection::CreateRestorationDataForDoomedChildren(const Transform& root,
                                                                                                   bool preserveRuntimeIds) {
    Entities entities = SerializationHelper::GetChildEntities(root.GetObject(), false, Inactive::Include, true);
    std::erase_if(entities, [](const RuntimeEntityBase* entity) { return !entity->EntityCanBeSaved(); });
    if (entities.empty()) return std::nullopt;
    return Writer(&root, preserveRuntimeIds).Write(entities);
}

}  // namespace game
