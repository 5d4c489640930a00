#pragma once

#include <cstddef>
#include <map>

#include "game/framework/util/budgets.h"

namespace engine {
class SceneObject;
}

// Adds up what a level's objects, and all that they bring along, cost the machine that shows them. The loader does so for
// levels, packs and the plots of a world; the editor's tools do it for each object that a player places or copies. Both keep
// to the same limits, so every level that can be built can also be loaded again.
namespace game {

struct AssetProxy;
struct SavedEntityCollection;

class LevelCost {
public:
    static LevelCost OfScene();  // the cost of the loaded level

    void Add(const AssetProxy&);
    void Add(const engine::SceneObject&);  // adds the object and all objects below it
    void Add(const SavedEntityCollection&);

    void Check(const Budget& parts = Budgets::kParts) const;  // throws TooMuch

    // For tools. False: the level would become too large. Of some things, only a certain number works at a time. Tools can't
    // add more, but the loader lets them pass, and then the last ones do nothing.
    bool TryAdd(const LevelCost& more);
    static void TellThatAllIsFull();

private:
    std::size_t objects_ = 0, parts_ = 0;
    std::map<const Budget*, std::size_t> few_;
};

}  // namespace game
