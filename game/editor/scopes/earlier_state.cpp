#include "game/editor/scopes/earlier_state.h"

#include <algorithm>

#include "game/editor/scopes/tree_changes.h"

using namespace engine;

namespace game {

static const WorldTree* Around(const WorldRecord& record, TreeId object) {
    const TreeId tree = record.TreeOf(object);
    return tree ? record.Find(tree) : nullptr;
}

static bool IsOnPlot(const WorldTree& tree, const WorldRecord& plotsOf) {
    const Vec3 position = tree.Position();
    return !HasPlots(tree) &&
           std::ranges::any_of(plotsOf.Plots(), [&](const PlotArea& plot) { return plot.Contains(position); });
}

WorldTrees Restored(const WorldRecord& now, const WorldRecord& then, int64_t latest) {
    const auto stays = [&](TreeId object) {
        const WorldTree *const here = Around(now, object), *const there = Around(then, object);
        if (!here) return there && IsOnPlot(*there, now);  // deleted by whoever builds on that plot
        return IsOnPlot(*here, now) || (!there && (here->edit <= latest || IsOnPlot(*here, then)));
    };
    WorldTrees all;
    const auto add = [&](const WorldTree& tree, bool isNow) {
        const std::vector<TreeId> objects = tree.Objects();
        std::set<TreeId> others;
        for (const TreeId object : objects)
            if (stays(object) != isNow) others.insert(object);
        if (others.empty()) all.push_back(tree);
        else if (others.size() < objects.size())
            for (WorldTree& left : Without(tree, others))
                if (left.objects) all.push_back(std::move(left));
    };
    for (const auto& [id, tree] : now.Trees())
        if (tree.objects) add(tree, true);
    for (const auto& [id, tree] : then.Trees()) {
        // It came with that, and nobody has touched it
        const bool isAsInScene = !tree.edit && !now.Find(id) && !now.TreeOf(id);
        if (tree.objects && !isAsInScene) add(tree, false);
    }
    return all;
}

WorldTrees ChangesTo(const WorldTrees& wanted, const WorldRecord& now) {
    WorldTrees changes;
    std::set<TreeId> standing;
    for (const WorldTree& tree : wanted) {
        standing.insert(tree.id);
        const WorldTree* const here = now.Find(tree.id);
        const bool isHere = here && ((tree.edit && here->edit == tree.edit) || *here == tree);
        if (!isHere) changes.push_back(ChangeBetween(here ? *here : WorldTree(), tree));
    }
    for (const auto& [id, tree] : now.Trees())
        if (tree.objects && !standing.contains(id)) changes.push_back(ChangeBetween(tree, {.id = id}));
    return changes;
}

}  // namespace game
