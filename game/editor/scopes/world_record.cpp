#include "game/editor/scopes/world_record.h"

#include <algorithm>
#include <ranges>

#include "engine/core/date_time.h"
#include "game/editor/scopes/tree_changes.h"

using namespace engine;

namespace game {

const WorldTree* WorldRecord::Find(TreeId id) const {
    const auto found = trees_.find(id);
    return found == trees_.end() ? nullptr : &found->second;
}

TreeId WorldRecord::TreeOf(TreeId object) const {
    const auto found = treeOf_.find(object);
    return found == treeOf_.end() ? 0 : found->second;
}

// What still is as in the level doesn't count.
static uint64_t SumOf(const WorldTree& tree) {
    const uint64_t mixed = (uint64_t(tree.id) ^ uint64_t(tree.edit) * 0x9E3779B97F4A7C15u) * 0xD6E8FEB86659FD93u;
    return tree.objects && tree.edit ? mixed ^ mixed >> 32 : 0;
}

void WorldRecord::Put(WorldTree tree) {
    tree.brought.clear(), tree.took.clear(), tree.changed.reset();
    lastEdit_ = std::max(lastEdit_, tree.edit);
    WorldTree& known = trees_[tree.id];
    for (const TreeId object : known.Objects())
        if (TreeId& in = treeOf_[object]; in == tree.id) in = 0;
    treeOf_.try_emplace(tree.id);
    for (const TreeId object : tree.Objects()) treeOf_[object] = tree.id;
    sum_ += SumOf(tree) - SumOf(known);
    if (HasPlots(known) || HasPlots(tree)) map_.reset();
    if (map_) map_->Update(tree);
    known = std::move(tree);
}

const PlotMap& WorldRecord::Map() const {
    if (!map_) map_.emplace(trees_, damaged_);
    return *map_;
}

void WorldRecord::Begin(WorldTrees level) {
    for (WorldTree& tree : level) {
        tree.edit = 0;
        level_[tree.id] = tree;
        if (!Find(tree.id)) Put(std::move(tree));
    }
}

WorldRecord WorldRecord::OnlyLevel() const {
    const auto trees = std::views::values(level_);
    WorldRecord level;
    level.Begin({trees.begin(), trees.end()});
    return level;
}

bool WorldRecord::Apply(WorldTree tree) {
    lastEdit_ = std::max(lastEdit_, tree.edit);
    if (const WorldTree* const known = Find(tree.id); known && known->edit >= tree.edit) return false;
    NoteTakenAway(tree);
    Put(std::move(tree));
    return true;
}

void WorldRecord::Correct(WorldTree tree) {
    NoteTakenAway(tree);
    Put(std::move(tree));
}

void WorldRecord::NoteTakenAway(const WorldTree& by) {
    const WorldTree* const known = Find(by.id);
    if (!known || !known->objects) return;
    const std::vector<TreeId> now = by.Objects();
    const std::set<TreeId> staying(now.begin(), now.end());
    for (const TreeId object : known->Objects())
        if (!staying.contains(object)) takenAway_.insert_or_assign(object, *known);
}

WorldTrees WorldRecord::PutBack() {
    std::map<std::pair<TreeId, int64_t>, WorldTree> changes;
    for (const auto& [object, tree] : std::exchange(takenAway_, {})) {
        if (TreeOf(object)) continue;
        WorldTree& change = changes.try_emplace({tree.id, tree.edit}, tree).first->second;
        change.brought.insert(object);
        change.changed.emplace();  // all else is as it is here
    }
    WorldTrees all;
    for (auto& [state, change] : changes) all.push_back(std::move(change));
    return Commit(std::move(all));
}

WorldTrees WorldRecord::OfToday(WorldTree waited) const {
    const auto isLater = [&](TreeId id) {
        const WorldTree* const known = Find(id);
        return known && known->edit > waited.edit;
    };
    std::erase_if(waited.brought, [&](TreeId object) { return isLater(TreeOf(object) ? TreeOf(object) : object); });
    // If nobody knows a tree that its builder hasn't made, it was deleted so long ago that this is forgotten.
    const bool isGone = !Find(waited.id) && !waited.brought.contains(waited.id);
    if (!isLater(waited.id) && !(waited.objects && isGone)) return {waited};
    if (!waited.objects) return {};
    std::set<TreeId> others;
    for (const TreeId object : waited.Objects())
        if (!waited.brought.contains(object) || treeOf_.contains(object)) others.insert(object);
    WorldTrees fresh = Without(waited, others);
    std::erase_if(fresh, [](const WorldTree& tree) { return !tree.objects; });
    for (WorldTree& tree : fresh)
        for (const TreeId object : tree.Objects()) tree.brought.insert(object);
    return fresh;
}

WorldTrees WorldRecord::Commit(WorldTrees changes) {
    // Removed trees come first, since their objects may be part of another tree now.
    std::ranges::partition(changes, [](const WorldTree& change) { return !change.objects; });
    std::set<TreeId> touched;
    const auto put = [&](WorldTree tree) {
        const WorldTree* const known = Find(tree.id);
        if (!tree.objects && !(known && known->objects)) return;
        tree.edit = NextEdit();
        touched.insert(tree.id);
        Put(std::move(tree));
    };
    const auto takeOut = [&](TreeId id, const std::set<TreeId>& objects) {
        for (WorldTree& left : Without(trees_.at(id), objects)) put(std::move(left));
    };
    for (const WorldTree& sent : changes) {
        const WorldTree* const here = Find(sent.id);
        const WorldTree change = here ? Merged(sent, *here) : sent;
        const std::vector<TreeId> present = change.Objects();
        // Objects that now belong to other trees stay as they are there, or stay deleted.
        std::set<TreeId> left;
        for (const TreeId id : present)
            if (!change.brought.contains(id) && treeOf_.contains(id) && TreeOf(id) != change.id) left.insert(id);
        // Objects that other players have attached to this tree meanwhile stay where they are.
        // the tree itself is elsewhere now, though some objects that hung on it were deleted
        const bool isMoved = !change.objects && !change.took.contains(change.id);
        if (const WorldTree* const known = Find(change.id); known && known->objects) {
            std::set<TreeId> heard(present.begin(), present.end());
            heard.insert(change.took.begin(), change.took.end());
            if (!isMoved) heard.insert(change.id);
            if (!std::ranges::all_of(known->Objects(), [&](TreeId id) { return heard.contains(id); }))
                takeOut(change.id, heard);
        }
        if (isMoved) continue;
        for (WorldTree& tree : left.empty() ? WorldTrees{change} : Without(change, left)) {
            if (!left.empty() && !tree.objects) continue;  // its topmost object is elsewhere, and may become a tree by this
            std::map<TreeId, std::set<TreeId>> elsewhere;
            // If this is only a part of the change, the tree that has its number by now may hold other objects, too.
            for (const TreeId id : tree.Objects())
                if (const TreeId in = TreeOf(id); in && (in != tree.id || tree.id != change.id)) elsewhere[in].insert(id);
            for (const auto& [id, objects] : elsewhere) takeOut(id, objects);
            put(std::move(tree));
        }
    }
    WorldTrees all;
    for (const TreeId id : touched) all.push_back(trees_.at(id));
    return all;
}

// At least the clock's time: a host who lost the connection may still save while the next session of the world goes on.
int64_t WorldRecord::NextEdit() {
    return lastEdit_ = std::max(lastEdit_ + 1, int64_t(DateTime::Now().UnixSeconds() * 1000));
}

}  // namespace game
