#pragma once

#include <fmt/format.h>

#include "tests/game/multiplayer/random_builder.h"

// What a changed game may send, and whether its player has got further with it than they may.
namespace game {

struct Look {
    std::string name;
    TreeId parent = 0;
    engine::Vec3 place;
    bool isGroup = false;  // it goes with its last member

    bool operator==(const Look& other) const {
        return name == other.name && parent == other.parent && engine::Distance(place, other.place) < 0.05f;
    }
};
using Looks = std::map<TreeId, Look>;

// What everything in the world looks like.
inline Looks LooksOf(const WorldRecord& record) {
    Looks looks;
    for (const auto& [id, tree] : record.Trees()) {
        if (!tree.objects) continue;
        const std::vector<engine::Mat4> poses = PosesOf(*tree.objects);
        const std::vector<TreeId> ids = tree.Objects();
        for (std::size_t i = 0; i < ids.size(); i++) {
            const SavedEntity& entity = tree.objects->entities[i];
            looks[ids[i]] = {entity.data->objectName, entity.parentIndex < 0 ? 0 : ids[std::size_t(entity.parentIndex)],
                             poses[i].Point({}), bool(dynamic_cast<const EntityGroupRestorationData*>(entity.data.get()))};
        }
    }
    return looks;
}

// What stands on plots: on all, on those of one player, or on a single one.
// `slack`: who stands right at the edge counts as inside, or with kSurely as outside.
inline constexpr float kPerhaps = 0.05f, kSurely = -0.05f;  // m
inline std::set<TreeId> OnPlots(const WorldRecord& record, const std::string& user = {}, const std::string& id = {},
                                float slack = kPerhaps) {
    std::set<TreeId> ids;
    for (const auto& [number, tree] : record.Trees()) {
        if (!tree.objects || HasPlots(tree)) continue;
        const auto& plots = record.Plots();
        const auto plot =
            std::ranges::find_if(plots, [&](const PlotArea& one) { return one.Contains(tree.Position(), slack); });
        if (plot == plots.end() || (!user.empty() && plot->assignedUserId != user)) continue;
        if (!id.empty() && plot->id != id) continue;
        for (const TreeId object : tree.Objects()) ids.insert(object);
    }
    return ids;
}

// What a player who may build on their own plots alone has changed elsewhere. Empty: nothing
inline std::string Overreach(const WorldRecord& before, const WorldRecord& after, const std::string& user) {
    const Looks old = LooksOf(before), now = LooksOf(after);
    const std::set<TreeId> own = OnPlots(before, user);
    for (const auto& [id, look] : old)
        if (!own.contains(id) && !now.contains(id)) return fmt::format("{} has deleted {}", user, id);
        else if (!own.contains(id) && now.at(id) != look) return fmt::format("{} has changed {}", user, id);
    for (const auto& [id, look] : now) {
        const auto was = old.find(id);
        // What others have put into a group stays where it is when that goes.
        if (was != old.end() && was->second == Look{look.name, was->second.parent, look.place}) continue;
        const bool isInside = std::ranges::any_of(before.Plots(), [&](const PlotArea& plot) {
            return plot.assignedUserId == user && plot.Contains(look.place, 0.2f);
        });
        if (!isInside) return fmt::format("{} has built {} elsewhere", user, id);
    }
    for (const PlotArea& plot : before.Plots()) {
        if (plot.assignedUserId != user) continue;
        const auto countIn = [&](const WorldRecord& record) {  // what stands there as in the level takes no room
            const auto isBuilt = [&](TreeId id) { return record.Find(record.TreeOf(id))->edit > 0; };
            return std::ranges::count_if(OnPlots(record, user, plot.id), isBuilt);
        };
        const auto were = countIn(before), are = countIn(after);
        if (are > std::max(were, std::ptrdiff_t(plot.maxObjects)))
            return fmt::format("{} has {} things on a plot with room for {}", user, are, plot.maxObjects);
    }
    return "";
}

// Any things of the world and new ones below one another, with false claims about what was done to them.
inline WorldTree RandomLie(const WorldRecord& record, std::mt19937& random, TreeId& next) {
    std::vector<TreeId> all;
    for (const auto& [id, look] : LooksOf(record)) all.push_back(id);
    const auto any = [&] { return random() % 3 && !all.empty() ? all[random() % all.size()] : ++next; };
    WorldTree lie;
    std::set<TreeId> ids;
    auto objects = std::make_shared<SavedEntityCollection>();
    for (int i = int(random() % 5); i >= 0; i--) {
        const TreeId id = any();
        if (!ids.insert(id).second) continue;
        SavedEntity entity = Things(id, "a lie", {float(random() % 120), 0, 0})->entities[0];
        if (random() % 3 == 0) {
            entity.data = std::make_shared<EntityGroupRestorationData>();
            entity.data->objectName = "a lie's group";
        }
        entity.parentIndex = objects->entities.empty() ? -1 : int(random() % objects->entities.size());
        objects->entities.push_back(std::move(entity));
        objects->runtimeIdentifiers.push_back(ObjectId(id));
    }
    lie.id = TreeId(objects->runtimeIdentifiers[0]);
    if (random() % 8) lie.objects = objects;
    for (const TreeId id : ids)
        if (random() % 2) lie.brought.insert(id);
    for (int i = int(random() % 3); i > 0; i--) lie.took.insert(any());
    if (random() % 3 == 0) return lie;
    lie.changed.emplace();
    for (const TreeId id : ids)
        for (const char* aspect : {kPlace, kTurn, kSize, kOrigin, kParent, kName, "kind"})
            if (random() % 2) lie.changed->emplace(id, aspect);
    return lie;
}

}  // namespace game
