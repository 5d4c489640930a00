#include "game/editor/saving/scene_edit_data.h"

#include <algorithm>
#include <typeinfo>

#include "engine/types/codec.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/saving/level_limits.h"
#include "game/framework/util/budgets.h"

using namespace engine;

namespace game {
namespace {

std::size_t CheckedCount(const SavedEntityCollection& collection) {
    std::size_t count = collection.entities.size();
    for (const SavedEntity& entity : collection.entities) {
        const std::string name = entity.data ? entity.data->objectName : std::string();
        if (std::max(name.size(), entity.predefinedObjData.objectName.value_or("").size()) > LevelLimits::kLongestName)
            throw FormatError("A name in the level is too long.");
        const auto* link = dynamic_cast<const DeletionLinkRestorationData*>(entity.data.get());
        if (link && link->childEntitiesData) count += CheckedCount(*link->childEntitiesData);
    }
    return count;
}

bool IsPartOf(const PropertyMap& own, const PropertyMap& other) {
    return std::ranges::all_of(own, [&](const auto& named) {
        const auto found = other.find(named.first);
        return found != other.end() && found->second == named.second;
    });
}

}  // namespace

EntityRestoreData::EntityRestoreData(const SceneObject& object) : objectName(object.Name()) {
    const CommonEntityData pose = CommonEntityData::FromObject(object);
    localPosition = pose.localPosition, localRotation = pose.localRotation, localScale = pose.localScale;
}

SceneObject* EntityRestoreData::RestoreEntity(Transform* parent) const {
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const entity = LoadEntity(parent);
    if (!entity) return nullptr;
    CommonEntityData{objectName, localPosition, localRotation, localScale}.ApplyToObject(*entity);
    for (IRestoreCallback* callback : entity->GetAll<IRestoreCallback>(Where::Below)) callback->OnRestore();
    return entity;
}

SceneObject* PropEntityRestorationData::LoadEntity(Transform* parent) const {
    return RuntimeEditableEntity::LoadEntityFromSavedData(assetProxy, parent, objectName);
}

SceneObject* EntityGroupRestorationData::LoadEntity(Transform* parent) const {
    return &RuntimeEditableEntity::CreateEntityGroup(false, parent, false).GetObject();
}

SceneObject* DeletionLinkRestorationData::LoadEntity(Transform* parent) const {
    return &DeletedObjectLink::Create(*this, parent).GetObject();
}

bool EntityRestoreData::Equals(const EntityRestoreData& other) const {
    return typeid(*this) == typeid(other) && objectName == other.objectName && Near(localPosition, other.localPosition) &&
           Near(localRotation, other.localRotation) && Near(localScale, other.localScale);
}

bool PropEntityRestorationData::Equals(const EntityRestoreData& other) const {
    return EntityRestoreData::Equals(other) && assetProxy == static_cast<const PropEntityRestorationData&>(other).assetProxy;
}

bool DeletionLinkRestorationData::Equals(const EntityRestoreData& other) const {
    if (!EntityRestoreData::Equals(other)) return false;
    const auto& link = static_cast<const DeletionLinkRestorationData&>(other);
    if (existingObjectId != link.existingObjectId || bool(childEntitiesData) != bool(link.childEntitiesData)) return false;
    return !childEntitiesData || childEntitiesData->Equals(*link.childEntitiesData);
}

bool SavedEntity::Equals(const SavedEntity& other) const {
    if (parentIndex != other.parentIndex || predefinedObjectId != other.predefinedObjectId ||
        predefinedObjData != other.predefinedObjData || bool(data) != bool(other.data))
        return false;
    if (data && !data->Equals(*other.data)) return false;
    return std::ranges::equal(propertyMaps, other.propertyMaps, [](const auto& own, const auto& others) {
        return own.first == others.first && IsPartOf(own.second, others.second);
    });
}

bool SavedEntityCollection::Equals(const SavedEntityCollection& other) const {
    return std::ranges::equal(entities, other.entities, &SavedEntity::Equals) &&
           runtimeIdentifiers == other.runtimeIdentifiers;
}

Bytes SceneEditData::ToBytes() const { return ToBinary(*this); }

SceneEditData SceneEditData::FromBytes(Span bytes) {
    auto level = FromAuto<SceneEditData>(bytes, Budgets::kLevelFile);
    Budgets::kObjects.Check(CheckedCount(level.sceneEntityData));
    return level;
}

float SceneEditData::CalculateSimilarityTo(const SceneEditData& baseTemplate) const {
    const auto& own = sceneEntityData.entities;
    const auto& theirs = baseTemplate.sceneEntityData.entities;
    if (theirs.empty()) return 0;
    const auto matched = std::ranges::count_if(theirs, [&](const SavedEntity& original) {
        return std::ranges::any_of(own, [&](const SavedEntity& entity) { return entity.Equals(original); });
    });
    return float(matched) / float(std::max(own.size(), theirs.size()));
}

void EntityRestoreData::Describe(Type<EntityRestoreData>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityRestoreData").Storable();
    t.Field("m_objectName", &EntityRestoreData::objectName);
    t.Field("m_localPosition", &EntityRestoreData::localPosition);
    t.Field("m_localRotation", &EntityRestoreData::localRotation);
    t.Field("m_localScale", &EntityRestoreData::localScale);
}

void PropEntityRestorationData::Describe(Type<PropEntityRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.PropEntityRestorationData").Base<EntityRestoreData>().Storable();
    t.Field("m_assetProxy", &PropEntityRestorationData::assetProxy);
}

void EntityGroupRestorationData::Describe(Type<EntityGroupRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityGroupRestorationData").Base<EntityRestoreData>().Storable();
}

void DeletionLinkRestorationData::Describe(Type<DeletionLinkRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.DeletionLinkRestorationData").Base<EntityRestoreData>().Storable();
    t.Field("m_existingObjectId", &DeletionLinkRestorationData::existingObjectId);
    t.Field("m_childEntitiesData", &DeletionLinkRestorationData::childEntitiesData);
}

void SavedEntity::Describe(Type<SavedEntity>& t) {
    t.Name("VYRGames.RuntimeEditor.SavedEntity").Storable();
    t.Field("m_parentIndex", &SavedEntity::parentIndex);
    t.Field("m_predefinedObjectId", &SavedEntity::predefinedObjectId);
    t.Field("m_predefinedObjData", &SavedEntity::predefinedObjData);
    t.Field("m_data", &SavedEntity::data);
    t.Field("m_propertyMaps", &SavedEntity::propertyMaps);
}

void SavedEntityCollection::Describe(Type<SavedEntityCollection>& t) {
    t.Name("VYRGames.RuntimeEditor.SavedEntityCollection").Storable();
    t.Field("m_entities", &SavedEntityCollection::entities);
}

void SceneEditData::Describe(Type<SceneEditData>& t) {
    t.Name("VYRGames.RuntimeEditor.SceneEditData").Storable();
    t.Field("m_sceneEntityData", &SceneEditData::sceneEntityData);
}

}  // namespace game
