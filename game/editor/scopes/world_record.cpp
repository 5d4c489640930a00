#include "game/editor/scopes/world_record.h"

#include <algorithm>
#include <ranges>

#include "engine/core/date_time.h"
#include "game/editor/scopes/merging.h"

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

uint64_t WorldRecord::SumOf(const WorldTree& tree) const {
    const uint64_t mixed = (uint64_t(tree.id) ^ uint64_t(tree.edit) * 0x9E3779B97F4A7C15u) * 0xD6E8FEB86659FD93u;
    return IsWorkOfPlayers(tree) ? mixed ^ mixed >> 32 : 0;
}

TreeId WorldRecord::OtherTreeOf(TreeId object) const {
    const auto trees = doubled_.find(object);
    if (trees == doubled_.end()) return 0;
    const WorldTree* last = nullptr;
    for (const TreeId id : trees->second) {
        const WorldTree& tree = trees_.at(id);
        const bool isThere = id != TreeOf(object) && std::ranges::count(tree.Objects(), object);
        if (isThere && (!last || tree.edit > last->edit)) last = &tree;
    }
    return last ? last->id : 0;
}

std::set<TreeId> WorldRecord::WithTwins(std::set<TreeId> trees) const {
    std::vector<TreeId> toAsk(trees.begin(), trees.end());
    while (!toAsk.empty() && !doubled_.empty()) {
        const WorldTree* const tree = Find(toAsk.back());
        toAsk.pop_back();
        if (!tree) continue;
        for (const TreeId object : tree->Objects()) {
            const auto found = doubled_.find(object);
            if (found == doubled_.end()) continue;
            std::set<TreeId> twins = found->second;
            twins.insert(TreeOf(object));
            for (const TreeId twin : twins)
                if (std::ranges::count(trees_.at(twin).Objects(), object) && trees.insert(twin).second)
                    toAsk.push_back(twin);
        }
    }
    return trees;
}

void WorldRecord::Put(WorldTree tree) {
    tree.brought.clear(), tree.took.clear(), tree.changed.reset();
    lastEdit_ = std::max(lastEdit_, tree.edit);
    WorldTree& known = trees_[tree.id];
    for (const TreeId object : known.Objects())
        if (TreeId& in = treeOf_[object]; in == tree.id) in = OtherTreeOf(object);
    treeOf_.try_emplace(tree.id);
    for (const TreeId object : tree.Objects())
        if (const TreeId before = std::exchange(treeOf_[object], tree.id); before && before != tree.id)
            doubled_[object].insert(before);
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
    // The server may have heard that a thing has left its place, and not where it went. Only this change knows it then.
    std::set<TreeId> nowhere;
    for (const TreeId object : waited.brought)
        if (!TreeOf(object)) nowhere.insert(object);
    return NewIn(waited, nowhere);
}

bool WorldRecord::IsNew(TreeId object) const {
    if (!treeOf_.contains(object)) return true;
    if (TreeOf(object)) return false;
    const WorldTree* const known = Find(object);
    return known && !known->objects && !known->edit;  // the host has said that it never was there
}

WorldTrees WorldRecord::NewIn(const WorldTree& change, const std::set<TreeId>& made) const {
    if (!change.objects) return {};
    const auto isNew = [&](TreeId object) { return IsNew(object) || (made.contains(object) && !TreeOf(object)); };
    std::set<TreeId> others;
    for (const TreeId object : change.Objects())
        if (!change.brought.contains(object) || !isNew(object)) others.insert(object);
    WorldTrees fresh = Without(change, others);
    std::erase_if(fresh, [](const WorldTree& tree) { return !tree.objects; });
    for (WorldTree& tree : fresh)
        for (const TreeId object : tree.Objects()) tree.brought.insert(object);
    return fresh;
}

// ---- Changes

WorldTrees WorldRecord::Commit(WorldTrees changes) {
    // Removed trees come first, since their objects may be part of another tree now.
    std::ranges::partition(changes, [](const WorldTree& change) { return !change.objects; });
    std::set<TreeId> touched;
    for (const WorldTree& sent : changes) {
        const WorldTree* const here = Find(sent.id);
        CommitOne(here ? Merged(sent, *here) : sent, touched);
    }
    WorldTrees all;
    for (const TreeId id : touched) all.push_back(trees_.at(id));
    return all;
}

void WorldRecord::CommitOne(const WorldTree& change, std::set<TreeId>& touched) {
    // If the tree is part of another one now, it is there already. Some objects that hung on it may have been deleted.
    const bool isElsewhere = !change.objects && !change.took.contains(change.id);
    WorldTrees trees = isElsewhere ? WorldTrees() : WithoutWhatLeft(change);
    LeaveWhatOthersAttached(change, isElsewhere, touched);
    for (WorldTree& tree : trees) {
        // An object stands in one tree only. If this is a part of the change, another tree may have its number by now.
        std::map<TreeId, std::set<TreeId>> inOthers;
        for (const TreeId object : tree.Objects())
            if (const TreeId in = TreeOf(object); in && (in != tree.id || tree.id != change.id)) inOthers[in].insert(object);
        for (const auto& [id, objects] : inOthers) TakeOut(id, objects, touched);
        PutNew(std::move(tree), touched);
    }
}

// What others have attached to a tree stands on its own where it is, if the builder didn't know of it.
void WorldRecord::LeaveWhatOthersAttached(const WorldTree& change, bool isElsewhere, std::set<TreeId>& touched) {
    const WorldTree* const here = Find(change.id);
    if (!here || !here->objects) return;
    const std::vector<TreeId> present = change.Objects();
    std::set<TreeId> known(present.begin(), present.end());
    known.insert(change.took.begin(), change.took.end());
    if (!isElsewhere) known.insert(change.id);
    if (!std::ranges::all_of(here->Objects(), [&](TreeId object) { return known.contains(object); }))
        TakeOut(change.id, known, touched);
}

// Objects that others have moved to another tree meanwhile stay there, and what they have deleted stays deleted.
WorldTrees WorldRecord::WithoutWhatLeft(const WorldTree& change) const {
    std::set<TreeId> left;
    for (const TreeId object : change.Objects())
        if (!change.brought.contains(object) && treeOf_.contains(object) && TreeOf(object) != change.id) left.insert(object);
    if (left.empty()) return {change};
    WorldTrees trees = Without(change, left);
    std::erase_if(trees, [](const WorldTree& tree) { return !tree.objects; });
    return trees;
}

void WorldRecord::TakeOut(TreeId tree, const std::set<TreeId>& objects, std::set<TreeId>& touched) {
    for (WorldTree& left : Without(trees_.at(tree), objects)) PutNew(std::move(left), touched);
}

void WorldRecord::PutNew(WorldTree tree, std::set<TreeId>& touched) {
    const WorldTree* const here = Find(tree.id);
    if (!tree.objects && !(here && here->objects)) return;
    tree.edit = NextEdit();
    touched.insert(tree.id);
    Put(std::move(tree));
}

// At least the clock's time: a host who lost the connection may still save while the next session of the world goes on.
int64_t WorldRecord::NextEdit() {
    constexpr int64_t kPlayers = 64;  // at least as many as a session has. Each has every 64th number
    const int64_t least = std::max(lastEdit_ + 1, int64_t(DateTime::Now().UnixSeconds() * 1000));
    return lastEdit_ = least + ((player - least) % kPlayers + kPlayers) % kPlayers;
}

}  // namespace game
