#pragma once

#include <random>
#include <string>
#include <vector>

#include "game/editor/entities/runtime_entity.h"
#include "game/editor/scopes/world_record.h"

namespace game {

// Builds at random in the open scene, with the editor's own steps: props and plots come, move, are turned, resized, copied,
// grouped and deleted, their settings change, and some of it is taken back and done again. All that it makes has names of its own.
class WorldBuilder {
public:
    static constexpr std::string_view kMark = "built ";  // the beginning of these names

    // `reach`: metres from the middle of the map to each side. Each builder has some of the editor's props
    explicit WorldBuilder(int player, engine::Vec3 reach = {100, 0, 100});

    // Returns the new object, if there is one. Its placing is an undo step from the next frame on: call NotePlacing then
    engine::Ref<engine::SceneObject> Change();
    static void NotePlacing(const engine::Ref<engine::SceneObject>&);

private:
    std::string NewName();
    engine::Vec3 Somewhere();
    engine::SceneObject& Place();
    void Copy(const engine::SceneObject&);

    int player_, made_ = 0;
    engine::Vec3 reach_;
    std::mt19937 random_;
    std::vector<AssetProxy> kinds_;
};

// Of all that was built at random:
int CountDoubles();  // names that stand in the scene more than once
// What stands in the scene otherwise than in these trees. All that is saved of a thing counts. Empty: nothing
std::string DifferenceInScene(const WorldTrees&);

}  // namespace game
