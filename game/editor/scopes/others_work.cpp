#include "game/editor/scopes/others_work.h"

#include <algorithm>

#include "game/editor/scopes/tree_changes.h"

using namespace engine;

namespace game {

OthersWork::OthersWork(WorldTrees before, WorldTrees after)
    : trees_(std::move(after)), now_(ThingsOf(trees_)), changed_(Differences(before, trees_)) {
    const Things old = ThingsOf(before);
    for (const WorldTree& tree : before)
        if (std::ranges::count(trees_, tree.id, &WorldTree::id))
            for (const TreeId id : tree.Objects())
                if (!now_.contains(id)) gone_.insert(id);
    for (const auto& [id, thing] : now_) {
        const auto was = old.find(id);
        if (was == old.end()) back_.insert(id);
        else if (!IsSame(was->second.pose, thing.pose)) moved_[id] = {was->second.pose, thing.pose, PoseOf(*thing.record)};
    }
}

bool OthersWork::HasChanged(ObjectId id) const {
    for (auto one = changed_.lower_bound({TreeId(id), ""}); one != changed_.end() && one->first == TreeId(id); ++one)
        if (one->second != kOrigin) return true;
    return false;
}

bool OthersWork::IsBelow(TreeId id, TreeId top) const {
    while (id && id != top) {
        const auto found = now_.find(id);
        id = found == now_.end() ? 0 : found->second.parent;
    }
    return id == top;
}

std::set<ObjectId> OthersWork::Below(ObjectId top) const {
    std::set<ObjectId> below;
    const auto add = [&](TreeId id) {
        if (id != TreeId(top) && IsBelow(id, TreeId(top))) below.insert(ObjectId(id));
    };
    for (const TreeId id : back_) add(id);
    for (const auto& [id, aspect] : changed_)
        if (aspect != kOrigin) add(id);
    return below;
}

const OthersWork::Move* OthersWork::MoveOf(ObjectId id) const {
    const auto found = moved_.find(TreeId(id));
    return found == moved_.end() ? nullptr : &found->second;
}

const Thing* OthersWork::Now(ObjectId id) const {
    const auto found = now_.find(TreeId(id));
    return found == now_.end() ? nullptr : &found->second;
}

void OthersWork::SettleMove(ObjectId top) {
    const auto found = moved_.find(TreeId(top));
    if (found == moved_.end()) return;
    const Mat4 move = found->second.after * Inverse(found->second.before);
    for (const char* aspect : {kPlace, kTurn, kSize}) Settle(top, aspect);
    for (auto& [id, gone] : moved_)
        if (IsBelow(id, TreeId(top))) gone.before = move * gone.before;
    std::erase_if(moved_, [](const auto& one) { return IsSame(one.second.before, one.second.after); });
}

void OthersWork::SettleOrigin(ObjectId group) {
    for (const char* aspect : {kPlace, kOrigin}) Settle(group, aspect);
    moved_.erase(TreeId(group));
}

void OthersWork::SettlePutBack(ObjectId top) {
    std::erase_if(back_, [&](TreeId id) { return IsBelow(id, TreeId(top)); });
}

}  // namespace game
