// Who may build where: players without more rights, on their own plots alone. What counts is what would stand afterwards, not what
// was sent, since others may have changed the same things, and since games can lie about what they have changed.
#include <algorithm>
#include <array>
#include <ranges>

#include "engine/types/codec.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/editor/scopes/typed_pose.h"
#include "game/editor/scopes/world_record.h"

using namespace engine;

namespace game {
namespace {

constexpr float kSmallest = 0.01f / 1.001f, kLargest = 100 * 1.001f, kSlack = PlotArea::kEdge;

bool IsScaleAllowed(const Mat4& pose) {
    return std::ranges::all_of(std::array{Vec3::Right(), Vec3::Up(), Vec3::Forward()}, [&](Vec3 axis) {
        const float scale = Length(pose.Vector(axis));
        return scale >= kSmallest && scale <= kLargest;
    });
}

// Where games show the objects, and how large. If that differs from their own poses, a game has lied.
std::vector<Mat4> ShownPosesOf(const SavedEntityCollection& objects) {
    std::vector<Mat4> poses;
    for (const SavedEntity& entity : objects.entities)
        poses.push_back(ShownPose(entity, entity.parentIndex < 0 ? Mat4() : poses[std::size_t(entity.parentIndex)]));
    return poses;
}

// Whether an object lies on the plot, wherever it is shown.
bool Fits(const PlotArea& plot, const SavedEntity& entity, const Mat4& pose, const Mat4& shown,
          const WorldRecord::WhereIs& whereIs) {
    const auto* const link = dynamic_cast<const DeletionLinkRestorationData*>(entity.data.get());
    if (link || entity.IsPredefinedObject()) {
        const auto present = whereIs(link ? link->existingObjectId : entity.predefinedObjectId);
        if (!present || !plot.Contains(*present, kSlack)) return false;
    }
    return !IsPlot(entity) && std::ranges::all_of(std::array{pose, shown}, [&](const Mat4& one) {
        return plot.Contains(one.Point({}), kSlack) && (link || IsScaleAllowed(one));
    });
}

}  // namespace

// The trees that a change can touch, as a record of their own: a large world would take long to copy.
WorldRecord WorldRecord::Around(const WorldTree& change) const {
    WorldRecord around;
    const auto add = [&](TreeId id) {
        if (const WorldTree* const known = around.Find(id) ? nullptr : Find(id)) around.Put(*known);
    };
    add(change.id);
    for (const TreeId object : change.Objects()) {
        add(TreeOf(object));
        if (treeOf_.contains(object)) around.treeOf_.try_emplace(object);
    }
    return around;
}

// Whether the plot's file would be larger than the server takes, so that nothing there could be stored any more. Few things are
// large, so this is seldom worked out.
bool WorldRecord::IsTooHeavy(const PlotArea& plot, const WorldRecord& before, const WorldRecord& after) const {
    constexpr std::size_t kMuch = 8 << 10, kLargestFile = 10 << 20;  // bytes
    const auto weightIn = [&](const WorldTree& tree) {
        return tree.objects && Map().PlotAt(tree.Position()) == plot.id ? ToBinary(*tree.objects).size() : 0;
    };
    std::size_t weight = 0, was = 0;
    for (const auto& [id, tree] : after.Trees()) weight += weightIn(tree);
    if (weight <= kMuch) return false;
    for (const auto& [id, tree] : before.Trees()) was += weightIn(tree);
    if (weight <= was) return false;
    for (const auto& [id, tree] : trees_)
        if (Map().PlotOf(id) == plot.id && !after.Find(id)) weight += weightIn(tree);
    return weight > kLargestFile;
}

static WorldTrees AllIn(const WorldRecord& record) {
    const auto trees = std::views::values(record.Trees());
    return {trees.begin(), trees.end()};
}

WorldRecord::Refusal WorldRecord::Refuses(const std::string& userId, const WorldTree& change, const WhereIs& whereIs,
                                          const WorldTrees& accepted) const {
    std::vector<PlotArea> own;
    for (const PlotArea& plot : Plots())
        if (!userId.empty() && plot.assignedUserId == userId && !damaged_.contains(plot.id)) own.push_back(plot);
    if (own.empty()) return Refusal::Elsewhere;

    const WorldRecord before = Around(change);
    WorldRecord after = before;
    after.Commit({change});
    const WorldChanges changes = ChangesBetween(AllIn(before), AllIn(after));
    const auto isOthers = [&](TreeId object) {
        const TreeId tree = before.TreeOf(object);
        return tree && !std::ranges::count(own, Map().PlotOf(tree), &PlotArea::id);
    };
    for (const auto& touched : {changes.gone, changes.different, changes.regrouped})
        if (std::ranges::any_of(touched, isOthers)) return Refusal::Elsewhere;

    for (const auto& [id, tree] : after.Trees()) {
        if (!tree.objects) continue;
        const bool isNewState = !before.Find(id) || before.Find(id)->edit != tree.edit;
        if (isNewState && !CanBeShared(tree)) return Refusal::NoRoom;
        const auto plot = std::ranges::find(own, Map().PlotAt(tree.Position()), &PlotArea::id);
        const std::vector<TreeId> objects = tree.Objects();
        const std::vector<Mat4> poses = PosesOf(*tree.objects), shown = ShownPosesOf(*tree.objects);
        for (std::size_t i = 0; i < objects.size(); i++) {
            // What others have put into a group stays where it is when that goes, also outside the plot.
            const bool isLeftBehind = before.TreeOf(objects[i]) == before.TreeOf(id);
            if (changes.regrouped.contains(objects[i]) && plot == own.end() && !isLeftBehind) return Refusal::Elsewhere;
            if (!changes.different.contains(objects[i])) continue;
            if (plot == own.end() || !Fits(*plot, tree.objects->entities[i], poses[i], shown[i], whereIs))
                return Refusal::Elsewhere;
        }
    }
    const bool hasRoom = std::ranges::all_of(own, [&](const PlotArea& plot) {
        const auto countIn = [&](const WorldTree& tree) {
            return tree.objects && tree.edit && Map().PlotAt(tree.Position()) == plot.id ? tree.objects->EntityCount() : 0;
        };
        int more = 0, moreBefore = 0;
        for (const auto& [id, tree] : after.Trees()) more += countIn(tree);
        for (const auto& [id, tree] : before.Trees()) more -= countIn(tree);
        for (const WorldTree& tree : accepted) {
            if (before.Find(tree.id)) continue;
            const WorldTree* const known = Find(tree.id);
            moreBefore += (tree.objects && Map().PlotAt(tree.Position()) == plot.id ? tree.objects->EntityCount() : 0) -
                          (known ? countIn(*known) : 0);
        }
        if (more > 0 && Map().CountOn(plot.id) + moreBefore + more > plot.maxObjects) return false;
        return !change.objects || !IsTooHeavy(plot, before, after);
    });
    return hasRoom ? Refusal::None : Refusal::NoRoom;
}

}  // namespace game
