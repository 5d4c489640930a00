#include "game/modes/match/scripted/level_objects.h"

#include <algorithm>
#include <cmath>

#include "engine/core/utf16.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/run/scripts/level_references.h"

using namespace engine;

namespace game {

ScriptObjectKey ScriptObjectKey::Of(int32_t hash, Vec3 place) {
    const auto tenths = [](float metres) {
        return int16_t(std::clamp(std::nearbyint(metres * 10), float(INT16_MIN), float(INT16_MAX)));
    };
    return {hash, tenths(place.x), tenths(place.y), tenths(place.z)};
}

int32_t StableHash(std::string_view text) {
    uint32_t hash = 0x811C9DC5;
    for (const char16_t unit : ToUtf16(text)) hash = (hash ^ unit) * 16777619;
    return hash ? int32_t(hash) : 1;
}

ScriptLevelObjects::ScriptLevelObjects() {
    for (const RuntimeEditableEntity* entity : Find::All<RuntimeEditableEntity>(Inactive::Include)) {
        SceneObject& object = entity->GetObject();
        const ScriptObjectKey key =
            ScriptObjectKey::Of(StableHash(ScriptEntityId::SharedKey(object)), object.GetTransform().Position());
        byHash_.emplace(key.hash, Entry{&object, key});
        keys_[&object] = key;
    }
}

ScriptObjectKey ScriptLevelObjects::KeyOf(const SceneObject& object) const {
    const auto found = keys_.find(&object);
    return found == keys_.end() ? ScriptObjectKey() : found->second;
}

SceneObject* ScriptLevelObjects::Find(const ScriptObjectKey& wanted) const {
    const auto distance = [&](const ScriptObjectKey& key) {
        const Vec3 apart{float(key.x - wanted.x), float(key.y - wanted.y), float(key.z - wanted.z)};
        return Dot(apart, apart);
    };
    const Entry* best = nullptr;
    for (auto [each, end] = byHash_.equal_range(wanted.hash); each != end; ++each)
        if (each->second.object && (!best || distance(each->second.key) < distance(best->key))) best = &each->second;
    return best ? best->object.Get() : nullptr;
}

}  // namespace game
