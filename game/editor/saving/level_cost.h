#pragma once

#include <cstddef>
#include <map>

#include "game/framework/util/budgets.h"

namespace engine {
class SceneObject;
}

// What the objects of a level cost the machine that shows them, with all that they bring along. Whoever adds some reckons
// here: the loader for levels, packs and the plots of a world, the tools for each object that a player places or copies.
// So whatever the editor lets one build can be loaded again.
namespace game {

struct AssetProxy;
struct SavedEntityCollection;

class LevelCost {
public:
    static LevelCost OfScene();  // of all that stands

    void Add(const AssetProxy&);
    void Add(const engine::SceneObject&);  // with all below it
    void Add(const SavedEntityCollection&);

    void Check(const Budget& parts = Budgets::kParts) const;  // throws TooMuch

    // For tools: false if that would be too much. Things of which only so many work count, too; a level that has more of them
    // can still be loaded, and the last ones stay idle.
    bool TryAdd(const LevelCost& more);
    static void TellThatAllIsFull();

private:
    std::size_t objects_ = 0, parts_ = 0;
    std::map<const Budget*, std::size_t> few_;
};

}  // namespace game
