#pragma once

#include <array>
#include <map>
#include <string>

#include "game/editor/scopes/world_tree.h"

// The objects of some trees, one by one, and whether two of their states are the same. For comparing and merging.
namespace game {

struct Thing {
    const SavedEntity* record;
    TreeId parent;      // 0: it is on top
    engine::Mat4 pose;  // in the world

    bool IsAt(engine::Vec3 place) const;
};
using Things = std::map<TreeId, Thing>;
Things ThingsOf(const WorldTrees&);  // points into these trees

// Anything less is rounding.
bool IsMoved(const engine::Mat4& before, const engine::Mat4& after);
bool IsTurned(const engine::Mat4& before, const engine::Mat4& after);
bool IsResized(const engine::Mat4& before, const engine::Mat4& after);
bool IsSame(const engine::Mat4&, const engine::Mat4&);
bool IsSame(const engine::Value&, const engine::Value&);

std::string NameOf(const SavedEntity&);

}  // namespace game
