#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object.h"

namespace engine {
class SceneObject;
}

namespace game {

// An object of a level whose place is compared: a placed entity, an object with a body, or a piece of scenery.
struct ReplayLevelObject {
    uint32_t key = 0;  // the hash of its identity
    bool movable = false;
    std::array<int, 3> cell{};
    engine::Ref<engine::SceneObject> live = {};
};

// The objects of a level and their places. A replay doesn't contain its level; this tells whether the level has changed
// since then.
struct ReplayLevelManifest {
    static constexpr float CellSize = 0.1f;  // metres
    static constexpr int FixedSlack = 1;     // cells by which a fixed thing may be off, and still be the same

    std::vector<ReplayLevelObject> objects;
    uint64_t fingerprint = 0;  // doesn't depend on where movable things are

    static ReplayLevelManifest Capture();  // lists all that is solid or seen in the loaded level
    static ReplayLevelManifest From(std::span<engine::SceneObject* const> units);
    void Seal();  // sorts the objects, and computes the fingerprint

    // Gives how many of the recorded things are gone.
    static int Diff(const ReplayLevelManifest& recorded, const ReplayLevelManifest& current,
                    std::vector<engine::Ref<engine::SceneObject>>& added);

    static std::string Identity(const engine::SceneObject& unit);
    static uint32_t Hash(std::string_view);
};

}  // namespace game
