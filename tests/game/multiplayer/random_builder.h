#pragma once

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "game/editor/scopes/plot_data.h"
#include "game/editor/scopes/world_record.h"

namespace game {

inline std::shared_ptr<SavedEntityCollection> Things(TreeId id, const std::string& name, engine::Vec3 position,
                                                     int children = 0) {
    auto objects = std::make_shared<SavedEntityCollection>();
    for (int i = 0; i <= children; i++) {
        objects->runtimeIdentifiers.push_back(ObjectId(id + i * 1'000'000'000LL));
        SavedEntity& entity = objects->entities.emplace_back();
        entity.parentIndex = i ? 0 : -1;
        entity.data = std::make_shared<PropEntityRestorationData>();
        auto& data = const_cast<EntityRestoreData&>(*entity.data);
        data.objectName = name;
        data.localPosition = i ? engine::Vec3{0, 1, 0} : position;
    }
    return objects;
}

inline std::shared_ptr<SavedEntityCollection> Plot(TreeId number, const std::string& id, engine::Vec3 position,
                                                   std::string user = {}, int most = 200) {
    auto objects = Things(number, "Build Plot", position);
    objects->entities[0].propertyMaps[std::string(PlotData::kDataGuid)] = {
        {"plotId", engine::Value(id)},      {"plotWidth", engine::Value(40.f)},      {"plotHeight", engine::Value(20.f)},
        {"plotDepth", engine::Value(40.f)}, {"assignedUserId", engine::Value(user)}, {"maxObjects", engine::Value(most)}};
    return objects;
}

// Builders who make random changes, and know only an older state: they move things, group them, ungroup them and delete
// them.
class Builder {
public:
    Builder(int number, std::mt19937& random) : random_(random), next_(number * 1'000'000) {}

    // `own`: changes that the others may not have yet. The builder sees them all the same.
    void Look(const WorldRecord& record, const WorldTrees& own = {}) {
        parent_.clear();
        for (const auto& [id, tree] : record.Trees())
            if (!std::ranges::count(own, id, &WorldTree::id)) See(tree);
        for (const WorldTree& tree : own) See(tree);
        seen_ = Trees();
    }
    void Change() {
        const TreeId one = Any(), other = Any();
        switch (random_() % 6) {
            case 0: parent_[++next_] = 0; break;
            case 1:  // creates a group
                if (one && one != other) parent_[++next_] = 0, parent_[one] = parent_[other] = next_;
                break;
            case 2:
                if (one && other && !IsUnder(other, one)) parent_[one] = other;
                break;
            case 3:
                if (one) parent_[one] = 0;
                break;
            case 4:
                if (one && random_() % 3 == 0) Delete(one);
                break;
            default: moved_.insert(Top(one));
        }
    }
    WorldTrees Push() {
        WorldTrees changes;
        auto now = Trees();
        for (const auto& [id, members] : now) {
            const auto before = seen_.contains(id) ? seen_.at(id) : std::vector<TreeId>();
            if (before == members && !moved_.contains(id)) continue;
            WorldTree& change = changes.emplace_back(WorldTree{.id = id, .objects = Make(members)});
            change.brought = Less(members, before), change.took = Less(before, members);
        }
        for (const auto& [id, members] : seen_)
            if (!now.contains(id)) changes.push_back({.id = id, .took = Less(members, {})});
        seen_ = std::move(now), moved_.clear();
        return changes;
    }
    std::set<TreeId> deleted;

private:
    void See(const WorldTree& tree) {
        const std::vector<TreeId> objects = tree.Objects();
        for (std::size_t i = 0; i < objects.size(); i++) {
            const int parent = tree.objects->entities[i].parentIndex;
            parent_[objects[i]] = parent < 0 ? 0 : objects[parent];
        }
    }
    TreeId Any() { return parent_.empty() ? 0 : std::next(parent_.begin(), random_() % parent_.size())->first; }
    bool IsUnder(TreeId id, TreeId top) const {
        while (id && id != top) id = parent_.at(id);
        return id == top;
    }
    TreeId Top(TreeId id) const {
        while (id && parent_.at(id)) id = parent_.at(id);
        return id;
    }
    void Delete(TreeId top) {
        std::vector<TreeId> gone;
        for (const auto& [id, parent] : parent_)
            if (IsUnder(id, top)) gone.push_back(id);
        for (const TreeId id : gone) parent_.erase(id), deleted.insert(id);
    }
    std::map<TreeId, std::vector<TreeId>> Trees() const {
        std::map<TreeId, std::vector<TreeId>> trees;
        for (const auto& [id, parent] : parent_)
            if (!parent) AddTo(trees[id], id);
        return trees;
    }
    void AddTo(std::vector<TreeId>& tree, TreeId id) const {
        tree.push_back(id);
        for (const auto& [child, parent] : parent_)
            if (parent == id) AddTo(tree, child);
    }
    std::shared_ptr<SavedEntityCollection> Make(const std::vector<TreeId>& members) const {
        auto objects = Things(members[0], "thing", {float(random_() % 100), 0, 0}, int(members.size()) - 1);
        for (std::size_t i = 0; i < members.size(); i++) {
            objects->runtimeIdentifiers[i] = ObjectId(members[i]);
            objects->entities[i].parentIndex =
                i ? int(std::ranges::find(members, parent_.at(members[i])) - members.begin()) : -1;
        }
        return objects;
    }
    static std::set<TreeId> Less(const std::vector<TreeId>& all, const std::vector<TreeId>& some) {
        std::set<TreeId> left(all.begin(), all.end());
        for (const TreeId id : some) left.erase(id);
        return left;
    }

    std::mt19937& random_;
    TreeId next_;
    std::map<TreeId, TreeId> parent_;
    std::map<TreeId, std::vector<TreeId>> seen_;
    std::set<TreeId> moved_;
};

}  // namespace game
