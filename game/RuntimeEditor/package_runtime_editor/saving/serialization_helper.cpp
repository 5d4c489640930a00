#include "game/RuntimeEditor/package_runtime_editor/saving/serialization_helper.h"

#include "engine/core/log.h"
#include "engine/core/object.h"
#include "engine/types/member.h"
#include "engine/types/record.h"

using namespace engine;

namespace game {

template <class F> static void EachSaveable(ISaveableComponentData& component, F visit) {
    const auto& object = dynamic_cast<const Object&>(component);
    for (const Member* member : RecordOf(object).Stored())
        if (const Saveable* saveable = member->Mark<Saveable>()) visit(object, *member, std::string(saveable->key));
}

PropertyMaps SerializationHelper::SaveDataToPropertyMaps(std::span<ISaveableComponentData* const> components) {
    PropertyMaps maps;
    for (ISaveableComponentData* component : components) {
        const std::string guid = component->DataGuid();
        if (guid.empty()) {
            Log::Error("Unable to save properties of a component: it has no data GUID");
            continue;
        }
        auto& properties = maps[guid] = {};
        EachSaveable(*component, [&](const Object& object, const Member& member, std::string key) {
            properties[std::move(key)] = member.Get(object);
        });
    }
    return maps;
}

void SerializationHelper::LoadDataFromPropertyMaps(std::span<ISaveableComponentData* const> components,
                                                   const PropertyMaps& maps) {
    for (ISaveableComponentData* component : components) {
        const auto saved = maps.find(component->DataGuid());
        if (saved == maps.end()) continue;
        EachSaveable(*component, [&](const Object& object, const Member& member, const std::string& key) {
            const auto value = saved->second.find(key);
            if (value != saved->second.end() && value->second.Type() == &member.Type()) member.Set(object, value->second);
        });
        component->OnDataLoaded();
    }
}

}  // namespace game
