#pragma once

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "game/editor/entity_data/pose_data.h"
#include "game/editor/scopes/plot_data.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/editor/scopes/world_record.h"

namespace game {

inline std::shared_ptr<SavedEntityCollection> Things(TreeId id, const std::string& name, engine::Vec3 position,
                                                     int children = 0) {
    auto objects = std::make_shared<SavedEntityCollection>();
    for (int i = 0; i <= children; i++) {
        objects->runtimeIdentifiers.push_back(ObjectId(id + i * 1'000'000'000LL));
        SavedEntity& entity = objects->entities.emplace_back();
        entity.parentIndex = i ? 0 : -1;
        const auto prop = std::make_shared<PropEntityRestorationData>();
        prop->assetProxy = AssetProxy::FromResourcePath("Props/Obstacles/drum");
        prop->objectName = name;
        prop->localPosition = i ? engine::Vec3{0, 1, 0} : position;
        entity.data = prop;
    }
    return objects;
}

inline std::shared_ptr<SavedEntityCollection> Plot(TreeId number, const std::string& id, engine::Vec3 position,
                                                   std::string user = {}, int most = 200) {
    auto objects = Things(number, "Build Plot", position);
    static_cast<PropEntityRestorationData&>(*objects->entities[0].data).assetProxy =
        AssetProxy::FromResourcePath("Props/Misc/build_plot");
    objects->entities[0].propertyMaps[std::string(PlotData::kDataGuid)] = {
        {"plotId", engine::Value(id)},      {"plotWidth", engine::Value(40.f)},      {"plotHeight", engine::Value(20.f)},
        {"plotDepth", engine::Value(40.f)}, {"assignedUserId", engine::Value(user)}, {"maxObjects", engine::Value(most)}};
    return objects;
}

// Builders who make random changes, as the editor would, and know only an older state: they place things, move, turn, resize,
// rename, copy, group and delete them, tick their boxes, and take their own changes back. Plots aren't theirs to change.
class Builder {
public:
    Builder(int number, std::mt19937& random) : random_(random), next_(number * 1'000'000) {}

    // `own`: changes that the others may not have yet. The builder sees them all the same.
    void Look(const WorldRecord& record, const WorldTrees& own = {}) {
        now_.clear();
        for (const auto& [id, tree] : record.Trees())
            if (!std::ranges::count(own, id, &WorldTree::id)) See(tree);
        for (const WorldTree& tree : own) See(tree);
        seen_ = now_;
    }
    void Change() {
        const unsigned what = random_() % 18;
        if (what == 0) return Revert(undo_, redo_);
        if (what == 1) return Revert(redo_, undo_);
        const State before = now_;
        Edit(what);
        if (Step step = Between(now_, before); !step.empty()) undo_.push_back(std::move(step)), redo_.clear();
    }
    WorldTrees Push() {
        WorldTrees changes;
        const Trees before = TreesOf(seen_), now = TreesOf(now_);
        const auto isAsBefore = [&](TreeId id) { return now_.at(id) == seen_.at(id); };
        for (const auto& [id, members] : now) {
            const auto was = before.find(id);
            if (was == before.end()) changes.push_back(ChangeBetween({}, Make(now_, members)));
            else if (was->second != members || !std::ranges::all_of(members, isAsBefore))
                changes.push_back(ChangeBetween(Make(seen_, was->second), Make(now_, members)));
        }
        for (const auto& [id, members] : before)
            if (!now.contains(id)) changes.push_back(ChangeBetween(Make(seen_, members), {.id = id}));
        seen_ = now_;
        return changes;
    }
    void LeaveEditor() { undo_.clear(), redo_.clear(); }

    std::set<TreeId> deleted, groups;  // groups go with their last member, whoever takes that out

private:
    struct Thing {
        TreeId parent = 0;
        SavedEntity record = {};  // its data is replaced, never changed

        bool operator==(const Thing& other) const {
            return parent == other.parent && record.data == other.record.data &&
                   record.propertyMaps == other.record.propertyMaps;
        }
    };
    using State = std::map<TreeId, Thing>;
    using Trees = std::map<TreeId, std::vector<TreeId>>;  // the members of each, parents first
    struct Reversal {
        std::optional<Thing> from, to;  // nothing: it isn't there
    };
    using Step = std::map<TreeId, Reversal>;

    void See(const WorldTree& tree) {
        const std::vector<TreeId> ids = tree.Objects();
        if (ids.empty() || tree.objects->entities[0].propertyMaps.contains(std::string(PlotData::kDataGuid))) return;
        for (std::size_t i = 0; i < ids.size(); i++) {
            const SavedEntity& record = tree.objects->entities[i];
            Thing& thing = now_[ids[i]] = {record.parentIndex < 0 ? 0 : ids[std::size_t(record.parentIndex)], record};
            for (const char* repeated : {TransformData::kDataGuid, "obj_name_property"})  // pose and name, once more
                thing.record.propertyMaps.erase(repeated);
        }
    }

    // ---- Changes

    void Edit(unsigned what) {
        const TreeId one = Any(), other = Any();
        if (what < 5 || !one) now_[++next_].record = Things(next_, "built by data", Somewhere())->entities[0];
        else if (what == 5 && one != other) {
            now_[++next_].record.data = std::make_shared<EntityGroupRestorationData>();
            now_[next_].record.data->objectName = "built group";
            now_[one].parent = now_[other].parent = next_;
            groups.insert(next_);
        } else if (what == 6 && !IsUnder(other, one)) now_[one].parent = other;
        else if (what == 7) now_[one].parent = 0;
        else if (what == 8 && random_() % 3 == 0) Delete(one);
        else if (what == 9) Copy(Top(one));
        else if (what == 10)
            Change(one, [&](EntityRestoreData& data) { data.objectName = "built as " + std::to_string(random_()); });
        else if (what == 11) Change(one, [&](EntityRestoreData& data) { data.localRotation.y = float(random_() % 360); });
        else if (what == 12)
            Change(one, [wide = 1 + float(random_() % 3)](EntityRestoreData& data) {
                data.localScale = {wide, 1, wide};  // as even water can be
            });
        else if (what == 13)
            now_.at(one).record.propertyMaps["visibility_data"]["visible"] = engine::Value(random_() % 2 == 0);
        else if (what == 14 && IsGroup(other) && !IsUnder(other, one)) now_[one].parent = other;
        else Change(Top(one), [&](EntityRestoreData& data) { data.localPosition = Somewhere(); });
        DropEmptyGroups();
    }
    template <class F> void Change(TreeId id, F change) {
        std::shared_ptr<EntityRestoreData>& data = now_.at(id).record.data;
        data = CopyOf(*data);
        change(*data);
    }
    void Copy(TreeId top) {
        std::map<TreeId, TreeId> copies;
        const State before = now_;
        const Trees trees = TreesOf(before);
        for (const TreeId id : trees.at(top)) {
            copies[id] = ++next_;
            now_[next_] = {id == top ? 0 : copies.at(before.at(id).parent), before.at(id).record};
            if (IsGroup(next_)) groups.insert(next_);
        }
    }
    void Delete(TreeId top) {
        std::vector<TreeId> gone;
        for (const auto& [id, thing] : now_)
            if (IsUnder(id, top)) gone.push_back(id);
        for (const TreeId id : gone) now_.erase(id), deleted.insert(id);
    }
    void DropEmptyGroups() {
        while (std::erase_if(now_, [&](const auto& one) {
            return IsGroup(one.first) &&
                   std::ranges::none_of(now_, [&](auto& member) { return member.second.parent == one.first; });
        })) {
        }
    }

    // ---- Undo and redo

    static Step Between(const State& from, const State& to) {
        Step step;
        for (const auto& [id, thing] : from)
            if (!to.contains(id)) step[id] = {thing, {}};
        for (const auto& [id, thing] : to) {
            const auto was = from.find(id);
            if (was == from.end()) step[id] = {{}, thing};
            else if (was->second != thing) step[id] = {was->second, thing};
        }
        return step;
    }
    // Takes back what nobody else has changed since.
    void Revert(std::vector<Step>& steps, std::vector<Step>& others) {
        if (steps.empty()) return;
        const State before = now_;
        std::map<TreeId, TreeId> parents;
        for (const auto& [id, reversal] : steps.back()) {
            const auto& [from, to] = reversal;
            const auto here = now_.find(id);
            if ((here != now_.end()) != from.has_value()) continue;
            if (from && here->second.parent != from->parent) continue;
            if (from && !here->second.record.data->Equals(*from->record.data)) continue;
            if (from && here->second.record.propertyMaps != from->record.propertyMaps) continue;
            if (to) parents[id] = to->parent, now_[id] = {0, to->record}, deleted.erase(id);
            else now_.erase(here), deleted.insert(id);
        }
        for (auto& [id, thing] : now_)
            if (!now_.contains(thing.parent)) thing.parent = 0;
        for (const auto& [id, parent] : parents)
            if (now_.contains(parent) && !IsUnder(parent, id)) now_[id].parent = parent;
        DropEmptyGroups();
        steps.pop_back();
        if (Step step = Between(now_, before); !step.empty()) others.push_back(std::move(step));
    }

    // ---- What there is

    engine::Vec3 Somewhere() { return {float(random_() % 100), 0, 0}; }
    TreeId Any() { return now_.empty() ? 0 : std::next(now_.begin(), long(random_() % now_.size()))->first; }
    bool IsGroup(TreeId id) const { return dynamic_cast<const EntityGroupRestorationData*>(now_.at(id).record.data.get()); }
    bool IsUnder(TreeId id, TreeId top) const {
        while (id && id != top) id = now_.at(id).parent;
        return id == top;
    }
    TreeId Top(TreeId id) const {
        while (now_.at(id).parent) id = now_.at(id).parent;
        return id;
    }
    static Trees TreesOf(const State& state) {
        Trees below, trees;
        for (const auto& [id, thing] : state) below[thing.parent].push_back(id);
        for (const TreeId top : below[0]) {
            std::vector<TreeId>& members = trees[top] = {top};
            for (std::size_t i = 0; i < members.size(); i++)
                if (const auto found = below.find(members[i]); found != below.end())
                    members.insert(members.end(), found->second.begin(), found->second.end());
        }
        return trees;
    }
    static WorldTree Make(const State& state, const std::vector<TreeId>& members) {
        auto objects = std::make_shared<SavedEntityCollection>();
        for (const TreeId id : members) {
            const Thing& thing = state.at(id);
            objects->runtimeIdentifiers.push_back(ObjectId(id));
            objects->entities.push_back(thing.record);
            objects->entities.back().parentIndex =
                id == members[0] ? -1 : int(std::ranges::find(members, thing.parent) - members.begin());
        }
        return {.id = members[0], .objects = std::move(objects)};
    }

    std::mt19937& random_;
    TreeId next_;
    State seen_, now_;
    std::vector<Step> undo_, redo_;
};

}  // namespace game
