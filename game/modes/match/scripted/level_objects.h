#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class SceneObject;
}

namespace game {

// How the host of a match names a thing to the others, who have built the same level: by a hash of what scripts know it by,
// and by where it stood at first, in tenths of a metre.
struct ScriptObjectKey {
    int32_t hash = 0;  // 0: none
    int16_t x = 0, y = 0, z = 0;

    static ScriptObjectKey Of(int32_t hash, engine::Vec3 place);  // what lies further out than 3,276 m counts as there
    bool operator==(const ScriptObjectKey&) const = default;
};
int32_t StableHash(std::string_view text);  // hashes the text's UTF-16 units. Never returns 0

// The objects of a level as they stood when the match began.
class ScriptLevelObjects {
public:
    ScriptLevelObjects();

    ScriptObjectKey KeyOf(const engine::SceneObject&) const;  // an empty key if the object isn't part of the level
    // If several objects have the name, the nearest to the key's place
    engine::SceneObject* Find(const ScriptObjectKey&) const;

private:
    struct Entry {
        engine::Ref<engine::SceneObject> object;
        ScriptObjectKey key;
    };
    std::multimap<int32_t, Entry> byHash_;
    std::map<const engine::SceneObject*, ScriptObjectKey> keys_;
};

}  // namespace game
