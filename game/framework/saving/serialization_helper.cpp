#include "game/framework/saving/serialization_helper.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/member.h"
#include "game/framework/saving/missing_prop.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {
namespace {

using Members = std::map<std::string, const Member*>;
using Modifications = std::vector<MemberModification>;

std::unordered_map<const TypeRecord*, Members> _saveablePropertyCache;
int _loadingCounter = 0;
const Modifications* _onDataLoadModifications = nullptr;

auto& Restorable() {
    static std::map<std::string, const TypeRecord*, std::less<>> types;
    return types;
}

const Component& ComponentOf(const ISaveableComponentData& data) { return dynamic_cast<const Component&>(data); }

// If two members have the same key, the later in this list wins: public members after others, and those of a base class
// last.
Members FindSaveableProperties(const TypeRecord& type) {
    Members members;
    for (const bool isPublic : {false, true})
        for (const TypeRecord* owner = &type; owner; owner = owner->Base())
            for (const Member& member : owner->Members()) {
                const Saveable* const saveable = member.Mark<Saveable>();
                if (!saveable || saveable->key.empty() || member.IsPublic() != isPublic) continue;
                if (!members.insert_or_assign(std::string(saveable->key), &member).second)
                    Log::Error(fmt::format(
                        "Potential data loss warning! Type {} has more than one serializable member with key {}.",
                        type.Name(), saveable->key));
            }
    return members;
}

const Value* Lookup(const PropertyMaps& maps, const std::string& guid, const std::string& key) {
    const auto map = maps.find(guid);
    if (map == maps.end()) return nullptr;
    const auto value = map->second.find(key);
    return value == map->second.end() ? nullptr : &value->second;
}

const Value* StoredValue(const PropertyMaps& maps, const std::string& guid, const std::string& key, const Member& member) {
    if (const Value* value = Lookup(maps, guid, key)) return value;
    const auto* former = member.Mark<FormerlySaveableAs>();
    return former ? Lookup(maps, std::string(former->dataGuid), former->key.empty() ? key : std::string(former->key))
                  : nullptr;
}

bool Apply(const Component& component, const Member& member, const Value& value, Modifications& changes) {
    const Kind kind = member.Type().GetKind();
    if (value.IsNone() && kind != Kind::Optional && kind != Kind::Class && kind != Kind::Any) return false;
    Value old = member.Get(component);
    try {
        member.Set(component, value);
    } catch (const ArgumentError& error) {
        Log::Warning(fmt::format("A saved value was passed over: {}", error.what()), &component);
        return false;
    }
    if (old != value) changes.push_back({const_cast<Component*>(&component), &member, std::move(old), value});
    return true;
}

void TellLoaded(ISaveableComponentData& data, const Modifications& changes) {
    struct Published {
        ~Published() { _onDataLoadModifications = before; }
        const Modifications* before;
    } const published{std::exchange(_onDataLoadModifications, &changes)};
    data.OnDataLoaded();
}

void ReattachRegisteredComponents(SceneObject& object, const PropertyMaps& maps) {
    for (const auto& [guid, values] : maps) {
        const TypeRecord* const type = RestorableComponentRegistry::TryGet(guid);
        if (type && !SerializationHelper::ComponentsContainGuid(object.GetAll<ISaveableComponentData>(), guid))
            object.Add(*type);
    }
}

void LoadOwnComponents(SceneObject& object, const PropertyMaps& maps, SerializationHelper::LoadedIds& loaded) {
    if (auto* missing = object.Get<MissingProp>()) missing->Keep(maps);
    SerializationHelper::LoadDataFromPropertyMaps(object.GetAll<ISaveableComponentData>(), maps, loaded);
}

void TellCompleted(SerializationHelper::Saveables components, const SerializationHelper::LoadedIds& loaded) {
    for (ISaveableComponentData* data : components) {
        const Component& component = ComponentOf(*data);
        if (!component.IsDestroyed() && component.GetObject().ActiveInHierarchy())
            data->OnDataLoadCompleted(loaded.contains(component.InstanceId()));
    }
}

}  // namespace

void RestorableComponentRegistry::Register(std::string dataGuid, const TypeRecord& type) {
    if (!dataGuid.empty()) Restorable()[std::move(dataGuid)] = &type;
}

const TypeRecord* RestorableComponentRegistry::TryGet(std::string_view dataGuid) {
    const auto found = Restorable().find(dataGuid);
    return found == Restorable().end() ? nullptr : found->second;
}

namespace SerializationHelper {

const Members& GetSaveableProperties(const TypeRecord& type) {
    const auto [entry, isNew] = _saveablePropertyCache.try_emplace(&type);
    if (isNew) entry->second = FindSaveableProperties(type);
    return entry->second;
}

bool ComponentsContainGuid(Saveables components, std::string_view guid) {
    return std::ranges::any_of(components, [&](const ISaveableComponentData* data) { return data->DataGuid() == guid; });
}

void GetPropertyMap(const ISaveableComponentData& data, PropertyMap& into) {
    const Component& component = ComponentOf(data);
    for (const auto& [key, member] : GetSaveableProperties(RecordOf(component))) into[key] = member->Get(component);
}

PropertyMaps SaveDataToPropertyMaps(Saveables components) {
    PropertyMaps maps;
    for (const ISaveableComponentData* data : components) {
        if (!data) continue;
        const Component& component = ComponentOf(*data);
        if (GetSaveableProperties(RecordOf(component)).empty()) continue;
        if (const std::string guid = data->DataGuid(); !guid.empty()) GetPropertyMap(*data, maps[guid] = {});
        else
            Log::Error(fmt::format("Unable to save properties for object of type {} at path {} (Returned null data GUID).",
                                   RecordOf(component).Name(), GetHierarchyPath(component.GetTransform())));
    }
    return maps;
}

PropertyMaps SaveDataToPropertyMaps(const SceneObject& object) {
    PropertyMaps maps = SaveDataToPropertyMaps(object.GetAll<ISaveableComponentData>());
    if (const auto* missing = object.Get<MissingProp>())
        maps.insert(missing->propertyMaps.begin(), missing->propertyMaps.end());
    return maps;
}

void LoadDataFromPropertyMaps(Saveables components, const PropertyMaps& maps, LoadedIds& loaded) {
    const LoadingScope loading;
    Modifications changes;
    for (ISaveableComponentData* data : components) {
        const Component& component = ComponentOf(*data);
        const std::string guid = data->DataGuid();
        if (guid.empty() || component.IsDestroyed()) continue;
        bool found = maps.contains(guid);
        for (const auto& [key, member] : GetSaveableProperties(RecordOf(component)))
            if (const Value* value = StoredValue(maps, guid, key, *member))
                found |= Apply(component, *member, *value, changes);
        if (!found) continue;
        loaded.insert(component.InstanceId());
        TellLoaded(*data, changes);
    }
}

void LoadDataFromPropertyMaps(SceneObject& object, const PropertyMaps& maps, LoadedIds& loaded) {
    ReattachRegisteredComponents(object, maps);
    LoadOwnComponents(object, maps, loaded);
}

void LoadDataFromPropertyMaps(Saveables components, const PropertyMaps& maps) {
    LoadedIds loaded;
    LoadDataFromPropertyMaps(components, maps, loaded);
    TellCompleted(components, loaded);
}

void LoadDataFromPropertyMaps(SceneObject& object, const PropertyMaps& maps) {
    LoadedIds loaded;
    LoadOwnComponents(object, maps, loaded);
    CompleteLoad(loaded);
}

void RestoreDataFromPropertyMaps(SceneObject& object, const PropertyMaps& maps) {
    ReattachRegisteredComponents(object, maps);
    LoadDataFromPropertyMaps(object, maps);
}

void CompleteLoad(const LoadedIds& loaded) { TellCompleted(Find::All<ISaveableComponentData>(), loaded); }

bool WasMemberLoaded(const Object& target, const Member& member) {
    return _onDataLoadModifications && std::ranges::any_of(*_onDataLoadModifications, [&](const MemberModification& change) {
               return change.target.Id() == target.InstanceId() && change.member == &member;
           });
}

LoadingScope::LoadingScope() { _loadingCounter++; }
LoadingScope::~LoadingScope() { _loadingCounter--; }
bool IsLoading() { return _loadingCounter > 0; }

}  // namespace SerializationHelper
}  // namespace game
