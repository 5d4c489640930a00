// What is stored of a world: a file for the frame, and one for each plot.
#include <algorithm>
#include <ranges>

#include "engine/core/date_time.h"
#include "game/editor/scopes/world_record.h"

using namespace engine;

namespace game {

static constexpr int64_t kRemembersDeleted = 30 * 24 * 3600 * 1000LL;  // ms, as edits are

void WorldRecord::Add(File& file, const WorldTree& addition) {
    if (addition.edit) file.insert_or_assign(addition.id, addition);
    else file.erase(addition.id);
}

void WorldRecord::NoteStored(const std::string& scope, const WorldTrees& trees) {
    files_[scope].clear();
    NoteAdded(scope, trees);
}

void WorldRecord::NoteAdded(const std::string& scope, const WorldTrees& trees) {
    for (const WorldTree& tree : trees) Add(files_[scope], tree);
}

WorldTrees WorldRecord::Together(const WorldTrees& whole, const WorldTrees& additions) {
    File file;
    for (const WorldTrees& trees : {std::cref(whole), std::cref(additions)})
        for (const WorldTree& tree : trees) Add(file, tree);
    const auto together = std::views::values(file);
    return {together.begin(), together.end()};
}

// Removes copies that an interrupted save has left. If an object went from one file to another, it may be in both; it then
// belongs where it came last. All peers get the same result.
WorldTrees WorldRecord::PartTwins() {
    std::map<TreeId, TreeId> last;
    std::set<TreeId> doubled;
    for (const auto& [id, tree] : trees_)
        for (const TreeId object : tree.Objects()) {
            const auto [in, isNew] = last.try_emplace(object, id);
            if (isNew) continue;
            const bool isLater = std::pair(tree.edit, id) > std::pair(trees_.at(in->second).edit, in->second);
            doubled.insert(isLater ? std::exchange(in->second, id) : id);
        }
    WorldTrees parted;
    std::set<TreeId> alone;
    for (const TreeId id : doubled) {
        const WorldTree& tree = trees_.at(id);
        std::set<TreeId> gone;
        for (const TreeId object : tree.Objects())
            if (last.at(object) != id) gone.insert(object);
        for (WorldTree& left : Without(tree, gone)) {
            const WorldTree* const known = Find(left.id);
            left.edit = std::max(tree.edit, known ? known->edit : 0) + 1;
            if (left.objects) alone.insert(left.id);
            parted.push_back(std::move(left));
        }
    }
    // What hung on a copy may stand alone now, under the number of a tree that is gone.
    std::erase_if(parted, [&](const WorldTree& tree) { return !tree.objects && alone.contains(tree.id); });
    for (const WorldTree& tree : parted) Put(tree);
    for (const auto& [id, tree] : trees_)
        for (const TreeId object : tree.Objects()) treeOf_[object] = id;
    return parted;
}

// What is in no file wasn't deleted by others, since that leaves a mark: the files are older, and get it with the next save.
WorldTrees WorldRecord::Read(const Files& files, const std::set<std::string>& scopes) {
    std::erase_if(files_, [&](const auto& file) { return !scopes.contains(file.first); });
    WorldTrees learned;
    takenAway_.clear();
    for (const auto& [scope, trees] : files) {
        NoteStored(scope, trees);
        for (const WorldTree& tree : trees)
            if (Apply(tree)) learned.push_back(tree);
    }
    for (WorldTree& tree : PartTwins()) learned.push_back(std::move(tree));
    // What stood both here and in the files was deleted by nobody. If one host has moved it and another, who didn't know, has
    // changed the group that it went into, each has the other's half of the move. It then goes where it was put last.
    std::erase_if(takenAway_, [&](const auto& one) { return TreeOf(one.first) != 0; });
    if (takenAway_.empty()) return learned;
    const std::map<TreeId, const WorldTree*> stored = StandingInFiles();
    std::erase_if(takenAway_, [&](const auto& one) { return !stored.contains(one.first); });
    for (auto& [object, tree] : takenAway_)
        if (const WorldTree& other = *stored.at(object); other.edit > tree.edit) tree = other;
    for (WorldTree& tree : PutBack()) learned.push_back(std::move(tree));
    return learned;
}

// Each object with its tree. Several files may have states of one tree, of which the last counts.
std::map<TreeId, const WorldTree*> WorldRecord::StandingInFiles() const {
    std::map<TreeId, const WorldTree*> last, standing;
    for (const auto& [scope, file] : files_)
        for (const auto& [id, tree] : file)
            if (const WorldTree*& known = last[id]; !known || known->edit < tree.edit) known = &tree;
    for (const auto& [id, tree] : last)
        for (const TreeId object : tree->Objects())
            if (const WorldTree*& in = standing[object]; !in || in->edit < tree->edit) in = tree;
    return standing;
}

void WorldRecord::ForgetScope(const std::string& scope) { files_.erase(scope); }

// Whether another file still has an older state, which would come back with the next load.
bool WorldRecord::IsElsewhere(TreeId id, const std::string& scope) const {
    return std::ranges::any_of(files_, [&](const auto& file) {
        const auto found = file.second.find(id);
        return file.first != scope && found != file.second.end() && found->second.objects;
    });
}

bool WorldRecord::IsIn(const std::string& scope, TreeId id) const {
    const WorldTree* const tree = Find(id);
    return tree && tree->objects && Map().FileOf(id) == scope;
}

// Trees of files that have changed since, or belong into another file now.
std::vector<WorldRecord::Past> WorldRecord::Outdated() const {
    std::vector<Past> outdated;
    for (const auto& [scope, file] : files_)
        for (const auto& [id, tree] : file)
            if (tree.objects && !(IsIn(scope, id) && trees_.at(id).edit == tree.edit)) outdated.push_back({scope, &tree});
    return outdated;
}

// The trees of other scopes that objects have moved to. Each save may be the last, so they stay in this file until the other one
// has them: as they are here, or as they are now if the objects weren't part of them then. The same goes for objects that stand in
// a third file, in an older state of a tree that this one changes or deletes.
std::map<TreeId, const WorldTree*> WorldRecord::Leaving(const std::string& scope, const std::vector<Past>& outdated) const {
    static const File kNone;
    const auto found = files_.find(scope);
    const File& file = found == files_.end() ? kNone : found->second;
    const auto has = [](const WorldTree& tree, TreeId object) {
        return tree.objects && std::ranges::count(tree.objects->runtimeIdentifiers, ObjectId(object));
    };
    std::map<TreeId, const WorldTree*> leaving;
    const auto keep = [&](TreeId id, TreeId object) {
        const auto other = files_.find(Map().FileOf(id));
        const bool isThere =
            other != files_.end() && other->second.contains(id) && other->second.at(id).edit == trees_.at(id).edit;
        if (isThere) return;
        const auto here = file.find(id);
        const WorldTree*& kept = leaving[id];
        if (here == file.end() || !has(here->second, object)) kept = &trees_.at(id);
        else if (!kept) kept = &here->second;
    };
    const auto changesHere = [&](const Past& past) {
        const WorldTree& now = trees_.at(past.tree->id);
        const auto kept = leaving.find(now.id);
        return past.scope == scope || IsIn(scope, now.id) || (kept != leaving.end() && kept->second == &now) ||
               (!now.objects && (scope == kFrame || file.contains(now.id)));
    };
    // What stays here may itself change a tree of a third file.
    for (std::vector<Past> left = outdated; !left.empty();) {
        const auto these = std::ranges::partition(left, std::not_fn(changesHere));
        if (these.empty()) break;
        for (const Past& past : these)
            for (const TreeId object : past.tree->Objects())
                if (const TreeId id = TreeOf(object); id && !IsIn(scope, id)) keep(id, object);
        left.erase(these.begin(), these.end());
    }
    return leaving;
}

// What this file must list as deleted. An older state of it may lie in another file, in the level, or with a player who was
// cut off and hands in their work weeks later.
std::set<TreeId> WorldRecord::Deleted(const std::string& scope) const {
    std::set<TreeId> deleted;
    if (scope != kFrame) {
        if (const auto file = files_.find(scope); file != files_.end())
            for (const auto& [id, stored] : file->second)
                if (!trees_.at(id).objects && IsElsewhere(id, scope)) deleted.insert(id);
        return deleted;
    }
    const int64_t oldest = int64_t(DateTime::Now().UnixSeconds() * 1000) - kRemembersDeleted;
    for (const auto& [id, tree] : trees_)
        if (!tree.objects && tree.edit && (tree.edit > oldest || level_.contains(id) || IsElsewhere(id, scope)))
            deleted.insert(id);
    return deleted;
}

std::map<std::string, WorldRecord::Wanted> WorldRecord::AllWanted() const {
    std::map<std::string, Wanted> wanted{{std::string(kFrame), {}}};
    for (const auto& [scope, file] : files_) wanted[scope];
    for (const auto& [id, tree] : trees_)
        if (tree.objects && !IsAsInLevel(tree)) wanted[Map().FileOf(id)].push_back(&tree);
    const std::vector<Past> outdated = Outdated();
    for (auto& [scope, here] : wanted) {
        Wanted others, all;
        for (const auto& [id, kept] : Leaving(scope, outdated)) others.push_back(kept);
        for (const TreeId id : Deleted(scope)) others.push_back(&trees_.at(id));
        std::ranges::sort(others, {}, &WorldTree::id);
        std::ranges::merge(here, others, std::back_inserter(all), {}, &WorldTree::id, &WorldTree::id);
        here = std::move(all);
    }
    return wanted;
}

WorldTrees WorldRecord::ToStore(const std::string& scope) const {
    WorldTrees trees;
    const Wanted wanted = std::move(AllWanted()[scope]);
    for (const WorldTree* const tree : wanted) trees.push_back(*tree);
    return trees;
}

static bool IsStoredAs(const WorldTree& tree, const WorldTree& stored) {
    return tree.id == stored.id && tree.edit == stored.edit && bool(tree.objects) == bool(stored.objects);
}

WorldTrees WorldRecord::ToAdd(const std::string& scope) const {
    const Wanted wanted = std::move(AllWanted()[scope]);
    static const File kNone;
    const auto found = files_.find(scope);
    const File& file = found == files_.end() ? kNone : found->second;  // no temporary here: it would copy the whole file
    WorldTrees changes;
    auto stored = file.begin();
    for (const WorldTree* const tree : wanted) {
        for (; stored != file.end() && stored->first < tree->id; ++stored) changes.push_back({.id = stored->first});
        const bool isThere = stored != file.end() && stored->first == tree->id;
        if (!isThere || !IsStoredAs(*tree, stored->second)) changes.push_back(*tree);
        if (isThere) ++stored;
    }
    for (; stored != file.end(); ++stored) changes.push_back({.id = stored->first});
    return changes;
}

std::set<std::string> WorldRecord::Unsaved() const {
    std::set<std::string> unsaved;
    for (const auto& [scope, trees] : AllWanted()) {
        const auto file = files_.find(scope);
        const auto isStored = [](const WorldTree* tree, const auto& stored) { return IsStoredAs(*tree, stored.second); };
        const bool isAsStored = file == files_.end() ? trees.empty() : std::ranges::equal(trees, file->second, isStored);
        if (!damaged_.contains(scope) && !isAsStored) unsaved.insert(scope);
    }
    return unsaved;
}

}  // namespace game
