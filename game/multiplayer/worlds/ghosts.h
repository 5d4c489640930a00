#pragma once

#include <map>
#include <string>

#include "engine/core/maths.h"
#include "engine/net/session/ids.h"
#include "engine/scene/scene_object.h"

namespace game {

// What other players are moving or placing right now, before it arrives as a change: a shape to see through, one for each.
class BuildGhostRegistry {
public:
    ~BuildGhostRegistry() { ClearAll(); }

    void Show(engine::PlayerRef, const std::string& prop, engine::Vec3 position, engine::Quat rotation, engine::Vec3 scale);
    void Clear(engine::PlayerRef);
    void ClearAll();
    void Tick();  // those that have fallen silent go

private:
    struct Ghost {
        engine::Ref<engine::SceneObject> root;
        std::string prop;
        double updatedAt = 0;
    };
    std::map<engine::PlayerRef, Ghost> ghosts_;
};

}  // namespace game
