#pragma once

#include <random>
#include <set>
#include <string>
#include <utility>

#include "game/editor/entities/runtime_entity.h"
#include "game/editor/scopes/world_record.h"

namespace game {

// Builds at random in the open scene, with the editor's own steps: ramps, drums and plots come, move, are copied, grouped and
// deleted, and some of it is taken back and done again. All that it makes has names of its own.
class WorldBuilder {
public:
    static constexpr std::string_view kMark = "built ";  // the beginning of these names

    explicit WorldBuilder(int player) : player_(player), random_(unsigned(player)) {}

    // Returns the new object, if there is one. Its placing is an undo step from the next frame on: call NotePlacing then
    engine::Ref<engine::SceneObject> Change();
    static void NotePlacing(const engine::Ref<engine::SceneObject>&);

private:
    std::string NewName();
    engine::Vec3 Somewhere();
    engine::SceneObject& Place();
    void Copy(const engine::SceneObject&);

    int player_, made_ = 0;
    std::mt19937 random_;
};

// Names of objects that were built at random, each with its group, or the place where it stands.
using Standing = std::multiset<std::pair<std::string, std::string>>;
Standing StandingInScene();
Standing StandingIn(const WorldRecord&);
std::string Difference(const Standing& here, const Standing& stored);

}  // namespace game
