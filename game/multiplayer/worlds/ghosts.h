#pragma once

#include <map>
#include <string>

#include "engine/core/maths.h"
#include "engine/net/session/ids.h"
#include "engine/scene/scene_object.h"

namespace game {

// Transparent shapes, one for each player, that show what others are moving or placing before the change itself arrives.
class BuildGhostRegistry {
public:
    ~BuildGhostRegistry() { ClearAll(); }

    void Show(engine::PlayerRef, const std::string& prop, engine::Vec3 position, engine::Quat rotation, engine::Vec3 scale);
    void Clear(engine::PlayerRef);
    void ClearAll();
    void Tick();  // removes ghosts of players who have fallen silent

private:
    struct Ghost {
        engine::Ref<engine::SceneObject> root;
        std::string prop;
        double updatedAt = 0;
    };
    std::map<engine::PlayerRef, Ghost> ghosts_;
};

}  // namespace game
