#include "game/editor/saving/scene_edit_data.h"

#include <algorithm>
#include <typeinfo>

#include "engine/types/codec.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {
namespace {

// Far beyond what anybody builds, and within what the game can load.
constexpr Limits kFileLimits{.memory = 128 << 20, .depth = 64};
constexpr std::size_t kMostEntities = 50'000, kLongestName = 4096;

std::size_t CheckedCount(const SavedEntityCollection& collection) {
    std::size_t count = collection.m_entities.size();
    for (const SavedEntity& entity : collection.m_entities) {
        const std::string name = entity.m_data ? entity.m_data->m_objectName : std::string();
        if (std::max(name.size(), entity.m_predefinedObjData.objectName.value_or("").size()) > kLongestName)
            throw FormatError("A name in the level is too long.");
        const auto* link = dynamic_cast<const DeletionLinkRestorationData*>(entity.m_data.get());
        if (link && link->m_childEntitiesData) count += CheckedCount(*link->m_childEntitiesData);
    }
    return count;
}

bool IsPartOf(const PropertyMap& own, const PropertyMap& other) {
    return std::ranges::all_of(own, [&](const auto& named) {
        const auto found = other.find(named.first);
        const bool isList = named.second.Type() && named.second.Type()->AsList();
        return found != other.end() && !isList && found->second == named.second;
    });
}

}  // namespace

EntityRestoreData::EntityRestoreData(const SceneObject& object) : m_objectName(object.Name()) {
    const CommonEntityData pose = CommonEntityData::FromObject(object);
    m_localPosition = pose.localPosition, m_localRotation = pose.localRotation, m_localScale = pose.localScale;
}

SceneObject* EntityRestoreData::RestoreEntity(Transform* parent) const {
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject* const entity = LoadEntity(parent);
    if (!entity) return nullptr;
    CommonEntityData{m_objectName, m_localPosition, m_localRotation, m_localScale}.ApplyToObject(*entity);
    for (IRestoreCallback* callback : entity->GetAll<IRestoreCallback>(Where::Below)) callback->OnRestore();
    return entity;
}

SceneObject* PropEntityRestorationData::LoadEntity(Transform* parent) const {
    return RuntimeEditableEntity::LoadEntityFromSavedData(m_assetProxy, parent, m_objectName);
}

SceneObject* EntityGroupRestorationData::LoadEntity(Transform* parent) const {
    return &RuntimeEditableEntity::CreateEntityGroup(false, parent, false).GetObject();
}

SceneObject* DeletionLinkRestorationData::LoadEntity(Transform* parent) const {
    return &DeletedObjectLink::Create(*this, parent).GetObject();
}

bool EntityRestoreData::Equals(const EntityRestoreData& other) const {
    return typeid(*this) == typeid(other) && m_objectName == other.m_objectName &&
           Near(m_localPosition, other.m_localPosition) && Near(m_localRotation, other.m_localRotation) &&
           Near(m_localScale, other.m_localScale);
}

bool PropEntityRestorationData::Equals(const EntityRestoreData& other) const {
    return EntityRestoreData::Equals(other) &&
           m_assetProxy == static_cast<const PropEntityRestorationData&>(other).m_assetProxy;
}

bool DeletionLinkRestorationData::Equals(const EntityRestoreData& other) const {
    if (!EntityRestoreData::Equals(other)) return false;
    const auto& link = static_cast<const DeletionLinkRestorationData&>(other);
    if (m_existingObjectId != link.m_existingObjectId || bool(m_childEntitiesData) != bool(link.m_childEntitiesData))
        return false;
    return !m_childEntitiesData || m_childEntitiesData->Equals(*link.m_childEntitiesData);
}

bool SavedEntity::Equals(const SavedEntity& other) const {
    if (m_parentIndex != other.m_parentIndex || m_predefinedObjectId != other.m_predefinedObjectId ||
        m_predefinedObjData != other.m_predefinedObjData || bool(m_data) != bool(other.m_data))
        return false;
    if (m_data && !m_data->Equals(*other.m_data)) return false;
    return std::ranges::equal(m_propertyMaps, other.m_propertyMaps, [](const auto& own, const auto& others) {
        return own.first == others.first && IsPartOf(own.second, others.second);
    });
}

bool SavedEntityCollection::Equals(const SavedEntityCollection& other) const {
    return std::ranges::equal(m_entities, other.m_entities, &SavedEntity::Equals) &&
           m_runtimeIdentifiers == other.m_runtimeIdentifiers;
}

Bytes SceneEditData::ToBytes() const { return ToBinary(*this); }

SceneEditData SceneEditData::FromBytes(Span bytes) {
    auto level = FromAuto<SceneEditData>(bytes, kFileLimits);
    if (CheckedCount(level.m_sceneEntityData) > kMostEntities) throw FormatError("The level has too many objects.");
    return level;
}

float SceneEditData::CalculateSimilarityTo(const SceneEditData& baseTemplate) const {
    const auto& own = m_sceneEntityData.m_entities;
    const auto& theirs = baseTemplate.m_sceneEntityData.m_entities;
    if (theirs.empty()) return 0;
    const auto matched = std::ranges::count_if(theirs, [&](const SavedEntity& original) {
        return std::ranges::any_of(own, [&](const SavedEntity& entity) { return entity.Equals(original); });
    });
    return float(matched) / float(std::max(own.size(), theirs.size()));
}

void EntityRestoreData::Describe(Type<EntityRestoreData>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityRestoreData").Storable();
    t.Field("m_objectName", &EntityRestoreData::m_objectName);
    t.Field("m_localPosition", &EntityRestoreData::m_localPosition);
    t.Field("m_localRotation", &EntityRestoreData::m_localRotation);
    t.Field("m_localScale", &EntityRestoreData::m_localScale);
}

void PropEntityRestorationData::Describe(Type<PropEntityRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.PropEntityRestorationData").Base<EntityRestoreData>().Storable();
    t.Field("m_assetProxy", &PropEntityRestorationData::m_assetProxy);
}

void EntityGroupRestorationData::Describe(Type<EntityGroupRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityGroupRestorationData").Base<EntityRestoreData>().Storable();
}

void DeletionLinkRestorationData::Describe(Type<DeletionLinkRestorationData>& t) {
    t.Name("VYRGames.RuntimeEditor.DeletionLinkRestorationData").Base<EntityRestoreData>().Storable();
    t.Field("m_existingObjectId", &DeletionLinkRestorationData::m_existingObjectId);
    t.Field("m_childEntitiesData", &DeletionLinkRestorationData::m_childEntitiesData);
}

void SavedEntity::Describe(Type<SavedEntity>& t) {
    t.Name("VYRGames.RuntimeEditor.SavedEntity").Storable();
    t.Field("m_parentIndex", &SavedEntity::m_parentIndex);
    t.Field("m_predefinedObjectId", &SavedEntity::m_predefinedObjectId);
    t.Field("m_predefinedObjData", &SavedEntity::m_predefinedObjData);
    t.Field("m_data", &SavedEntity::m_data);
    t.Field("m_propertyMaps", &SavedEntity::m_propertyMaps);
}

void SavedEntityCollection::Describe(Type<SavedEntityCollection>& t) {
    t.Name("VYRGames.RuntimeEditor.SavedEntityCollection").Storable();
    t.Field("m_entities", &SavedEntityCollection::m_entities);
}

void SceneEditData::Describe(Type<SceneEditData>& t) {
    t.Name("VYRGames.RuntimeEditor.SceneEditData").Storable();
    t.Field("m_sceneEntityData", &SceneEditData::m_sceneEntityData);
}

}  // namespace VYRGames::RuntimeEditor
