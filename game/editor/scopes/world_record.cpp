#include "game/editor/scopes/world_record.h"

#include <algorithm>
#include <cmath>

#include "engine/core/date_time.h"
#include "engine/types/codec.h"
#include "game/editor/scopes/plot_data.h"

using namespace engine;

namespace game {

// ---- Trees

static constexpr const char *kMark = "world_tree", *kId = "id", *kEdit = "edit";
static constexpr float kSmallest = 0.01f / 1.001f, kLargest = 100 * 1.001f, kSlack = 0.02f;

static Mat4 PoseOf(const SavedEntity& entity) {
    const auto turned = [](Vec3 at, Vec3 angles, Vec3 scale) { return Mat4::Pose(at, Quat::Euler(angles), scale); };
    if (entity.data) return turned(entity.data->localPosition, entity.data->localRotation, entity.data->localScale);
    const CommonEntityData& known = entity.predefinedObjData;
    return turned(known.localPosition, known.localRotation, known.localScale);
}

static std::vector<Mat4> PosesOf(const SavedEntityCollection& objects) {
    std::vector<Mat4> poses;
    for (const SavedEntity& entity : objects.entities)
        poses.push_back(entity.parentIndex < 0 ? PoseOf(entity) : poses.at(entity.parentIndex) * PoseOf(entity));
    return poses;
}

Vec3 WorldTree::Position() const { return objects ? PoseOf(objects->entities.front()).Point({}) : Vec3(); }

bool WorldTree::operator==(const WorldTree& other) const {
    if (id != other.id || !objects || !other.objects) return id == other.id && !objects && !other.objects;
    return objects == other.objects || ToBinary(*objects) == ToBinary(*other.objects);
}

WorldTrees Split(const SavedEntityCollection& all, const std::function<TreeId(int)>& idOf) {
    WorldTrees trees;
    std::vector<std::shared_ptr<SavedEntityCollection>> contents;
    std::vector<std::pair<std::size_t, int>> places;  // of each entity: its tree, and where it is in there
    for (int i = 0; i < all.EntityCount(); i++) {
        SavedEntity entity = all.entities[i];
        if (entity.parentIndex >= i) throw FormatError("A child in a world stands before its parent.");
        if (entity.parentIndex < 0) {
            places.emplace_back(trees.size(), 0);
            contents.push_back(std::make_shared<SavedEntityCollection>());
            trees.push_back({.id = idOf(i), .objects = contents.back()});
        } else {
            const auto [tree, parent] = places[entity.parentIndex];
            places.emplace_back(tree, contents[tree]->EntityCount());
            entity.parentIndex = parent;
        }
        contents[places.back().first]->entities.push_back(std::move(entity));
    }
    return trees;
}

SceneEditData Pack(const WorldTrees& trees) {
    SceneEditData level;
    auto& entities = level.sceneEntityData.entities;
    for (const WorldTree& tree : trees) {
        const int first = int(entities.size());
        if (tree.objects) entities.insert(entities.end(), tree.objects->entities.begin(), tree.objects->entities.end());
        else entities.emplace_back();
        for (std::size_t i = std::size_t(first) + 1; i < entities.size(); i++) entities[i].parentIndex += first;
        entities[first].propertyMaps[kMark] = {{kId, Value(tree.id)}, {kEdit, Value(tree.edit)}};
    }
    return level;
}

static int64_t NumberIn(const PropertyMap& mark, const char* key) {
    const auto found = mark.find(key);
    const int64_t* const number = found == mark.end() ? nullptr : found->second.As<int64_t>();
    if (!number) throw FormatError("An object of a world has no number.");
    return *number;
}

WorldTrees Unpack(const SceneEditData& level) {
    WorldTrees trees = Split(level.sceneEntityData, [](int) { return TreeId(); });
    for (WorldTree& tree : trees) {
        auto objects = std::make_shared<SavedEntityCollection>(*tree.objects);
        SavedEntity& root = objects->entities.front();
        const auto mark = root.propertyMaps.extract(kMark);
        if (mark.empty()) throw FormatError("An object of a world has no number.");
        tree.id = NumberIn(mark.mapped(), kId);
        tree.edit = NumberIn(mark.mapped(), kEdit);
        if (root.data || root.IsPredefinedObject()) tree.objects = objects;
        else tree.objects = nullptr;
    }
    return trees;
}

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

bool WorldRecord::Apply(WorldTree tree) {
    lastEdit_ = std::max(lastEdit_, tree.edit);
    WorldTree& known = trees_[tree.id];
    if (known.id && known.edit >= tree.edit) return false;
    known = std::move(tree);
    arranged_ = false;
    return true;
}

bool WorldRecord::ComesTooLate(const WorldTree& change) const {
    const WorldTree* const known = Find(change.id);
    return known && !known->objects && change.objects && change.edit < known->edit;
}

// Also by the clock: a host who lost his line may still save while the next session of the world goes on.
int64_t WorldRecord::NextEdit() {
    return lastEdit_ = std::max(lastEdit_ + 1, int64_t(DateTime::Now().UnixSeconds() * 1000));
}

void WorldRecord::Arrange() const {
    if (std::exchange(arranged_, true)) return;
    plots_.clear();
    scopes_.clear();
    std::set<TreeId> marking;
    std::map<std::string, PlotArea> plots;
    for (const auto& [id, tree] : trees_)
        for (PlotArea& plot : PlotsIn(tree)) marking.insert(id), plots.try_emplace(plot.id, std::move(plot));
    for (auto& [id, plot] : plots) plots_.push_back(std::move(plot));

    std::map<std::string, int> counts;
    for (const auto& [id, tree] : trees_) {
        if (!tree.objects) continue;
        std::string& scope = scopes_[id];
        if (marking.contains(id)) continue;
        for (const PlotArea& plot : plots_) {
            if (!plot.Contains(tree.Position())) continue;
            const int more = tree.objects->EntityCount();
            if (counts[plot.id] + more > plot.maxObjects) continue;
            counts[plot.id] += more;
            scope = plot.id;
            break;
        }
    }
}

const std::vector<PlotArea>& WorldRecord::Plots() const { return Arrange(), plots_; }

std::string WorldRecord::ScopeOf(TreeId id) const {
    Arrange();
    const auto found = scopes_.find(id);
    return found == scopes_.end() ? std::string() : found->second;
}

// ---- Who may build

static bool IsScaleAllowed(const Mat4& pose) {
    for (const Vec3 axis : {Vec3::Right(), Vec3::Up(), Vec3::Forward()})
        if (const float scale = Length(pose.Vector(axis)); !(scale >= kSmallest && scale <= kLargest)) return false;
    return true;
}

static bool Fits(const PlotArea& plot, const WorldTree& tree, const WorldRecord::WhereIs& whereIs) {
    if (!tree.objects) return true;
    if (!PlotsIn(tree).empty() || tree.objects->EntityCount() > plot.maxObjects) return false;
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

bool WorldRecord::MayChange(const std::string& userId, const WorldTree& changed, const WhereIs& whereIs) const {
    if (userId.empty()) return false;
    const WorldTree* const known = Find(changed.id);
    for (const PlotArea& plot : Plots()) {
        if (plot.assignedUserId != userId || damaged.contains(plot.id)) continue;
        if (known && known->objects && ScopeOf(changed.id) != plot.id) continue;  // it is somebody else's
        if (!Fits(plot, changed, whereIs)) continue;
        int count = changed.objects ? changed.objects->EntityCount() : 0;
        for (const auto& [id, scope] : scopes_)
            if (scope == plot.id && id != changed.id) count += trees_.at(id).objects->EntityCount();
        if (count <= plot.maxObjects || !changed.objects) return true;
    }
    return false;
}

// ---- Files

void WorldRecord::NoteStored(const std::string& scope, const WorldTrees& trees) {
    File& file = files_[scope];
    file.clear();
    for (const WorldTree& tree : trees) file[tree.id] = {tree.edit, bool(tree.objects)};
}

// What had been stored as it is here, and is in no file any more, was deleted by somebody else.
WorldTrees WorldRecord::Read(const Files& files) {
    File before, now;
    for (const auto& [scope, file] : files_) before.insert(file.begin(), file.end());
    files_.clear();
    WorldTrees learned;
    for (const auto& [scope, trees] : files) {
        NoteStored(scope, trees);
        now.insert(files_[scope].begin(), files_[scope].end());
        for (const WorldTree& tree : trees)
            if (Apply(tree)) learned.push_back(tree);
    }
    for (const auto& [id, stored] : before) {
        WorldTree& known = trees_.at(id);
        if (!damaged.empty() || now.contains(id) || !known.objects || known.edit != stored.edit) continue;
        known = {.id = id, .edit = NextEdit()};
        learned.push_back(known);
        arranged_ = false;
    }
    return learned;
}

void WorldRecord::ForgetScope(const std::string& scope) { files_.erase(scope); }

// Whether another file still has an older state, which would come back with the next load.
bool WorldRecord::IsElsewhere(TreeId id, const std::string& scope) const {
    return std::ranges::any_of(files_, [&](const auto& file) {
        const auto found = file.second.find(id);
        return file.first != scope && found != file.second.end() && found->second.isThere;
    });
}

// Trees that have left this scope stay in its file until the other file has them.
std::vector<TreeId> WorldRecord::Leaving(const std::string& scope) const {
    std::vector<TreeId> leaving;
    if (const auto file = files_.find(scope); file != files_.end())
        for (const auto& [id, stored] : file->second) {
            const WorldTree& tree = trees_.at(id);
            const std::string now = ScopeOf(id);
            if (!tree.objects || now == scope) continue;
            const auto other = files_.find(now);
            if (other == files_.end() || !other->second.contains(id) || other->second.at(id).edit != tree.edit)
                leaving.push_back(id);
        }
    return leaving;
}

WorldTrees WorldRecord::ToStore(const std::string& scope) const {
    Arrange();
    WorldTrees trees;
    for (const auto& [id, in] : scopes_)
        if (in == scope) trees.push_back(trees_.at(id));
    for (const TreeId id : Leaving(scope)) trees.push_back(trees_.at(id));
    if (const auto file = files_.find(scope); file != files_.end())
        for (const auto& [id, stored] : file->second)
            if (!trees_.at(id).objects && IsElsewhere(id, scope)) trees.push_back(trees_.at(id));
    return trees;
}

std::set<std::string> WorldRecord::Unsaved() const {
    Arrange();
    std::map<std::string, File> wanted;
    for (const auto& [scope, file] : files_) {
        File& here = wanted[scope];
        for (const TreeId id : Leaving(scope)) here[id] = file.at(id);
        for (const auto& [id, stored] : file)
            if (!trees_.at(id).objects && IsElsewhere(id, scope)) here[id] = {trees_.at(id).edit, false};
    }
    for (const auto& [id, scope] : scopes_) wanted[scope][id] = {trees_.at(id).edit, true};
    std::set<std::string> unsaved;
    for (const auto& [scope, trees] : wanted) {
        const auto file = files_.find(scope);
        if (!damaged.contains(scope) && (file == files_.end() || file->second != trees)) unsaved.insert(scope);
    }
    return unsaved;
}

}  // namespace game
