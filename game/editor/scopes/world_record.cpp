#include "game/editor/scopes/world_record.h"

#include <algorithm>
#include <cmath>

#include "engine/core/date_time.h"
#include "game/editor/scopes/plot_data.h"
#include "game/editor/scopes/tree_changes.h"

using namespace engine;

namespace game {

static constexpr float kSmallest = 0.01f / 1.001f, kLargest = 100 * 1.001f, kSlack = 0.02f;
static constexpr int64_t kRemembersDeleted = 30 * 24 * 3600 * 1000LL;  // ms, as edits are

static int64_t Milliseconds() { return int64_t(DateTime::Now().UnixSeconds() * 1000); }

// ---- Plots

bool PlotArea::Contains(Vec3 point, float slack) const {
    const Vec3 inside = toLocal.Point(point), half = (size + Vec3::One() * slack) * 0.5f;
    return std::abs(inside.x) <= half.x && std::abs(inside.y) <= half.y && std::abs(inside.z) <= half.z;
}

static std::vector<PlotArea> PlotsIn(const WorldTree& tree) {
    std::vector<PlotArea> plots;
    if (!tree.objects) return plots;
    std::vector<Mat4> poses;
    for (int i = 0; i < tree.objects->EntityCount(); i++) {
        const auto& maps = tree.objects->entities[i].propertyMaps;
        const auto found = maps.find(std::string(PlotData::kDataGuid));
        if (found == maps.end()) continue;
        if (poses.empty()) poses = PosesOf(*tree.objects);
        PlotArea plot = PlotData::AreaOf(found->second);
        plot.position = poses[i].Point({});
        plot.toLocal = Inverse(poses[i]);
        if (!plot.id.empty()) plots.push_back(std::move(plot));
    }
    return plots;
}

// ---- The record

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
    // In a large world, all else is where it was.
    arranged_ = arranged_ && IsOnOpenGround(known) && IsOnOpenGround(tree);
    if (arranged_ && tree.objects) places_[tree.id] = {};
    else if (arranged_) places_.erase(tree.id);
    known = std::move(tree);
}

// Whether it is no plot and stands on none.
bool WorldRecord::IsOnOpenGround(const WorldTree& tree) const {
    if (!tree.objects) return true;
    const Vec3 position = tree.Position();
    return PlotsIn(tree).empty() &&
           std::ranges::none_of(plots_, [&](const PlotArea& plot) { return plot.Contains(position); });
}

void WorldRecord::Begin(WorldTrees level) {
    for (WorldTree& tree : level) {
        tree.edit = 0;
        level_[tree.id] = tree;
        if (!Find(tree.id)) Put(std::move(tree));
    }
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
int64_t WorldRecord::NextEdit() { return lastEdit_ = std::max(lastEdit_ + 1, Milliseconds()); }

void WorldRecord::Arrange() const {
    if (std::exchange(arranged_, true)) return;
    plots_.clear();
    places_.clear();
    std::set<TreeId> marking;
    std::map<std::string, PlotArea> plots;
    for (const auto& [id, tree] : trees_)
        for (PlotArea& plot : PlotsIn(tree)) marking.insert(id), plots.try_emplace(plot.id, std::move(plot));
    for (auto& [id, plot] : plots) plots_.push_back(std::move(plot));

    std::map<std::string, int> counts;
    for (const auto& [id, tree] : trees_) {
        if (!tree.objects) continue;
        Place& place = places_[id];
        if (marking.contains(id)) continue;
        for (const PlotArea& plot : plots_) {
            if (!plot.Contains(tree.Position())) continue;
            const int more = IsAsInLevel(tree) ? 0 : tree.objects->EntityCount();
            if (place.plot.empty()) place.plot = plot.id;
            if (counts[plot.id] + more > plot.maxObjects) continue;
            counts[plot.id] += more;
            place = {plot.id, plot.id};
            break;
        }
    }
}

const std::vector<PlotArea>& WorldRecord::Plots() const { return Arrange(), plots_; }

// ---- Who may build

static bool IsScaleAllowed(const Mat4& pose) {
    for (const Vec3 axis : {Vec3::Right(), Vec3::Up(), Vec3::Forward()})
        if (const float scale = Length(pose.Vector(axis)); !(scale >= kSmallest && scale <= kLargest)) return false;
    return true;
}

static bool Fits(const PlotArea& plot, const WorldTree& tree, const WorldRecord::WhereIs& whereIs) {
    if (!tree.objects) return true;
    if (!PlotsIn(tree).empty()) return false;
    const std::vector<Mat4> poses = PosesOf(*tree.objects);
    for (int i = 0; i < tree.objects->EntityCount(); i++) {
        const SavedEntity& entity = tree.objects->entities[i];
        const auto* const link = dynamic_cast<const DeletionLinkRestorationData*>(entity.data.get());
        const std::string& scenes = link ? link->existingObjectId : entity.predefinedObjectId;
        if (link || entity.IsPredefinedObject()) {
            const auto present = whereIs(scenes);
            if (!present || !plot.Contains(*present, kSlack)) return false;
        }
        if (!plot.Contains(poses[i].Point({}), kSlack) || !(link || IsScaleAllowed(poses[i]))) return false;
    }
    return true;
}

const std::string& WorldRecord::PlotOf(TreeId id) const {
    static const std::string none;
    const auto found = places_.find(id);
    return found == places_.end() ? none : found->second.plot;
}

// Objects that came with the level count only once somebody has changed them.
bool WorldRecord::Counts(TreeId object) const {
    const TreeId tree = TreeOf(object);
    return tree && !IsAsInLevel(trees_.at(tree));
}

WorldRecord::Refusal WorldRecord::Refuses(const std::string& userId, const WorldTree& changed, const WhereIs& whereIs,
                                          const WorldTrees& accepted) const {
    Refusal refusal = Refusal::Elsewhere;
    if (userId.empty()) return refusal;
    const WorldTree* const known = Find(changed.id);
    const std::vector<TreeId> objects = changed.Objects();
    for (const PlotArea& plot : Plots()) {
        if (plot.assignedUserId != userId || damaged.contains(plot.id)) continue;
        if (known && known->objects && PlotOf(changed.id) != plot.id) continue;  // this tree stands on another player's plot
        const auto isHis = [&](TreeId object) { return !TreeOf(object) || PlotOf(TreeOf(object)) == plot.id; };
        if (!Fits(plot, changed, whereIs) || !std::ranges::all_of(objects, isHis)) continue;
        if (std::ranges::all_of(objects, [&](TreeId object) { return Counts(object); })) return Refusal::None;
        std::set<TreeId> there(objects.begin(), objects.end()), changing = {changed.id};
        const auto add = [&](const WorldTree& tree) {
            for (const TreeId object : tree.Objects()) there.insert(object);
        };
        for (const WorldTree& tree : accepted) {
            changing.insert(tree.id);
            if (tree.objects && plot.Contains(tree.Position())) add(tree);
        }
        for (const auto& [id, place] : places_)
            if (place.plot == plot.id && !changing.contains(id) && !IsAsInLevel(trees_.at(id))) add(trees_.at(id));
        if (std::ssize(there) <= plot.maxObjects) return Refusal::None;
        refusal = Refusal::NoRoom;
    }
    return refusal;
}

// ---- Files

void WorldRecord::Add(File& file, const WorldTree& tree) {
    if (tree.edit) file.insert_or_assign(tree.id, tree);
    else file.erase(tree.id);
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
    WorldTrees together;
    for (auto& [id, tree] : file) together.push_back(std::move(tree));
    return together;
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
    for (const TreeId id : doubled) {
        const WorldTree tree = trees_.at(id);
        std::set<TreeId> gone;
        for (const TreeId object : tree.Objects())
            if (last.at(object) != id) gone.insert(object);
        for (WorldTree& left : Without(tree, gone)) {
            left.edit = tree.edit + 1;
            Put(left);
            parted.push_back(std::move(left));
        }
    }
    for (const auto& [object, id] : last) treeOf_[object] = id;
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

// Objects that moved to a tree of another scope. They stay in this file until the other file has them.
std::set<TreeId> WorldRecord::Leaving(const std::string& scope) const {
    std::set<TreeId> leaving;
    const auto file = files_.find(scope);
    if (file == files_.end()) return leaving;
    for (const auto& [stored, tree] : file->second) {
        if (const auto place = places_.find(stored); place != places_.end() && place->second.scope == scope)
            if (trees_.at(stored).edit == tree.edit) continue;
        for (const TreeId object : tree.Objects()) {
            const TreeId id = TreeOf(object);
            const auto place = places_.find(id);
            if (place == places_.end() || place->second.scope == scope || leaving.contains(id)) continue;
            const auto other = files_.find(place->second.scope);
            if (other == files_.end() || !other->second.contains(id) || other->second.at(id).edit != trees_.at(id).edit)
                leaving.insert(id);
        }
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
    const int64_t oldest = Milliseconds() - kRemembersDeleted;
    for (const auto& [id, tree] : trees_)
        if (!tree.objects && tree.edit && (tree.edit > oldest || level_.contains(id) || IsElsewhere(id, scope)))
            deleted.insert(id);
    return deleted;
}

WorldTrees WorldRecord::ToStore(const std::string& scope) const {
    Arrange();
    WorldTrees trees;
    for (const auto& [id, place] : places_)
        if (place.scope == scope && !IsAsInLevel(trees_.at(id))) trees.push_back(trees_.at(id));
    for (const TreeId id : Leaving(scope)) trees.push_back(trees_.at(id));
    for (const TreeId id : Deleted(scope)) trees.push_back(trees_.at(id));
    return trees;
}

std::map<std::string, WorldRecord::Wanted> WorldRecord::AllWanted() const {
    Arrange();
    std::map<std::string, Wanted> wanted{{std::string(kFrame), {}}};
    for (const auto& [scope, file] : files_) wanted[scope];
    Wanted& frame = wanted[std::string(kFrame)];
    auto place = places_.begin();
    for (const auto& [id, tree] : trees_) {
        if (!tree.objects) continue;
        const std::string& scope = place++->second.scope;
        if (!IsAsInLevel(tree)) (scope.empty() ? frame : wanted[scope]).push_back(&tree);
    }
    for (auto& [scope, here] : wanted) {
        Wanted others, all;
        const auto file = files_.find(scope);
        for (const TreeId id : Leaving(scope)) {
            const auto stored = file->second.find(id);
            others.push_back(stored == file->second.end() ? &trees_.at(id) : &stored->second);
        }
        for (const TreeId id : Deleted(scope)) others.push_back(&trees_.at(id));
        std::ranges::sort(others, {}, &WorldTree::id);
        std::ranges::merge(here, others, std::back_inserter(all), {}, &WorldTree::id, &WorldTree::id);
        here = std::move(all);
    }
    return wanted;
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
        if (!damaged.contains(scope) && !isAsStored) unsaved.insert(scope);
    }
    return unsaved;
}

}  // namespace game
