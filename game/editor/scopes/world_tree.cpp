#include "game/editor/scopes/world_tree.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "engine/types/codec.h"
#include "game/editor/saving/level_limits.h"
#include "game/editor/scopes/typed_pose.h"

using namespace engine;

namespace game {

static constexpr const char *kMark = "world_tree", *kId = "id", *kEdit = "edit", *kBrought = "brought", *kTook = "took",
                            *kChanged = "changed";

// ---- Poses

Mat4 PoseOf(const SavedEntity& entity) {
    const auto turned = [](Vec3 at, Vec3 angles, Vec3 scale) { return Mat4::Pose(at, Quat::Euler(angles), scale); };
    if (entity.data) return turned(entity.data->localPosition, entity.data->localRotation, entity.data->localScale);
    const CommonEntityData& known = entity.predefinedObjData;
    return turned(known.localPosition, known.localRotation, known.localScale);
}

std::vector<Mat4> PosesOf(const SavedEntityCollection& objects) {
    std::vector<Mat4> poses;
    for (const SavedEntity& entity : objects.entities)
        poses.push_back(entity.parentIndex < 0 ? PoseOf(entity) : poses.at(entity.parentIndex) * PoseOf(entity));
    return poses;
}

template <class Data> static void Place(Data& data, const Mat4& pose) {
    const Vec3 right = pose.Vector(Vec3::Right()), up = pose.Vector(Vec3::Up()), forward = pose.Vector(Vec3::Forward());
    data.localPosition = pose.Point({});
    data.localRotation = Quat::Look(forward, up).Angles();
    data.localScale = {Length(right), Length(up), Length(forward)};
}

std::shared_ptr<EntityRestoreData> CopyOf(const EntityRestoreData& data) {
    if (const auto* prop = dynamic_cast<const PropEntityRestorationData*>(&data))
        return std::make_shared<PropEntityRestorationData>(*prop);
    if (const auto* group = dynamic_cast<const EntityGroupRestorationData*>(&data))
        return std::make_shared<EntityGroupRestorationData>(*group);
    return std::make_shared<DeletionLinkRestorationData>(dynamic_cast<const DeletionLinkRestorationData&>(data));
}

template <class F> static void Edit(SavedEntity& entity, F edit) {
    if (entity.IsPredefinedObject()) edit(entity.predefinedObjData);
    if (entity.data) entity.data = CopyOf(*entity.data), edit(*entity.data);
}
template <class F> static void Look(const SavedEntity& entity, F at) {
    if (entity.data) at(*entity.data);
    else at(entity.predefinedObjData);
}

void Place(SavedEntity& entity, const Mat4& pose) {
    Edit(entity, [&](auto& data) { Place(data, pose); });
}
void Turn(SavedEntity& entity, const SavedEntity& as) {
    Look(as, [&](const auto& like) { Edit(entity, [&](auto& data) { data.localRotation = like.localRotation; }); });
}
void Resize(SavedEntity& entity, const SavedEntity& as) {
    Look(as, [&](const auto& like) { Edit(entity, [&](auto& data) { data.localScale = like.localScale; }); });
}

// ---- Numbers

static TreeId Hash(std::string_view text, uint64_t hash = 14695981039346656037u) {
    for (const char letter : text) hash = (hash ^ uint8_t(letter)) * 1099511628211u;
    return TreeId(hash | uint64_t(1) << 63);
}

TreeId NumberOfPredefined(std::string_view id) { return Hash(id); }
TreeId NumberOfDeleted(std::string_view id) { return Hash(id, 1469598103934665603u); }

static TreeId NumberOf(const SavedEntity& entity, ObjectId runtime) {
    if (entity.IsPredefinedObject()) return NumberOfPredefined(entity.predefinedObjectId);
    if (const auto* link = dynamic_cast<const DeletionLinkRestorationData*>(entity.data.get()))
        return NumberOfDeleted(link->existingObjectId);
    return TreeId(runtime);
}

std::vector<ObjectId> NumbersOfLevel(const SavedEntityCollection& level) {
    std::vector<ObjectId> numbers;
    std::map<ObjectId, int> twins;
    for (const SavedEntity& entity : level.entities) {
        SavedEntityCollection alone;
        alone.entities.push_back(entity);
        alone.entities.front().parentIndex = -1;
        const auto looks = ObjectId(Hash(AsText(ToBinary(alone))));
        numbers.push_back(ObjectId(Hash(std::to_string(twins[looks]++), looks)) & ~(ObjectId(1) << 63));
    }
    return numbers;
}

// ---- Trees

Vec3 WorldTree::Position() const { return objects ? PoseOf(objects->entities.front()).Point({}) : Vec3(); }

std::vector<TreeId> WorldTree::Objects() const {
    if (!objects) return {};
    return {objects->runtimeIdentifiers.begin(), objects->runtimeIdentifiers.end()};
}

bool WorldTree::operator==(const WorldTree& other) const {
    if (id != other.id || !objects || !other.objects) return id == other.id && !objects && !other.objects;
    return objects == other.objects || (objects->runtimeIdentifiers == other.objects->runtimeIdentifiers &&
                                        ToBinary(*objects) == ToBinary(*other.objects));
}

WorldTrees Split(const SavedEntityCollection& all) {
    WorldTrees trees;
    std::vector<std::shared_ptr<SavedEntityCollection>> contents;
    std::vector<std::pair<std::size_t, int>> places;  // for each entity: its tree, and its index there
    for (int i = 0; i < all.EntityCount(); i++) {
        SavedEntity entity = all.entities[i];
        const TreeId id = NumberOf(entity, std::size_t(i) < all.runtimeIdentifiers.size() ? all.runtimeIdentifiers[i] : 0);
        if (entity.parentIndex >= i) throw FormatError("A child in a world stands before its parent.");
        if (entity.parentIndex < 0) {
            places.emplace_back(trees.size(), 0);
            contents.push_back(std::make_shared<SavedEntityCollection>());
            trees.push_back({.id = id, .objects = contents.back()});
        } else {
            const auto [tree, parent] = places[entity.parentIndex];
            places.emplace_back(tree, contents[tree]->EntityCount());
            entity.parentIndex = parent;
        }
        contents[places.back().first]->runtimeIdentifiers.push_back(ObjectId(id));
        contents[places.back().first]->entities.push_back(std::move(entity));
    }
    return trees;
}

WorldTrees Without(const WorldTree& tree, const std::set<TreeId>& gone) {
    const auto& all = tree.objects->entities;
    const std::vector<TreeId> ids = tree.Objects();
    const std::vector<Mat4> poses = PosesOf(*tree.objects);
    std::vector<bool> stays(all.size()), had(all.size()), has(all.size());
    for (std::size_t i = all.size(); i-- > 0;) {
        const bool isGroup = dynamic_cast<const EntityGroupRestorationData*>(all[i].data.get());
        stays[i] = !gone.contains(ids[i]) && !(isGroup && had[i] && !has[i]);
        if (const int parent = all[i].parentIndex; parent >= 0) had[parent] = true, has[parent] = has[parent] || stays[i];
    }
    SavedEntityCollection left;
    std::vector<int> places(all.size(), -1);
    for (std::size_t i = 0; i < all.size(); i++) {
        if (!stays[i]) continue;
        SavedEntity entity = all[i];
        const int parent = std::exchange(entity.parentIndex, all[i].parentIndex < 0 ? -1 : places[all[i].parentIndex]);
        if (parent >= 0 && entity.parentIndex < 0) Place(entity, poses[i]), TypeSizeAgain(entity);
        places[i] = left.EntityCount();
        left.entities.push_back(std::move(entity));
        left.runtimeIdentifiers.push_back(ObjectId(ids[i]));
    }
    WorldTrees trees = Split(left);
    if (!stays[0]) trees.push_back({.id = tree.id});
    return trees;
}

// ---- Changes

WorldTrees TakeOut(WorldTrees& changes, const std::function<bool(const WorldTree&)>& isRefused) {
    WorldTrees out;
    std::set<TreeId> brought;
    const auto gave = [&](const WorldTree& change) {
        return std::ranges::any_of(change.took, [&](TreeId id) { return brought.contains(id); });
    };
    for (auto go = std::ranges::partition(changes, std::not_fn(isRefused)); !go.empty();
         go = std::ranges::partition(changes, std::not_fn(gave))) {
        for (const WorldTree& change : go) brought.insert(change.brought.begin(), change.brought.end());
        std::ranges::move(go, std::back_inserter(out));
        changes.erase(go.begin(), go.end());
    }
    return out;
}

WorldTrees WithoutMoves(WorldTrees changes) {
    std::set<TreeId> brought;
    for (const WorldTree& change : changes) brought.insert(change.brought.begin(), change.brought.end());
    for (WorldTree& change : changes) std::erase_if(change.took, [&](TreeId id) { return brought.contains(id); });
    std::erase_if(changes, [](const WorldTree& change) { return !change.objects && change.took.empty(); });
    return changes;
}

// ---- As a level

static std::vector<TreeId> ListOf(const std::set<TreeId>& ids) { return {ids.begin(), ids.end()}; }
static std::vector<std::string> ListOf(const Aspects& changed) {
    std::vector<std::string> list;
    for (const auto& [id, aspect] : changed) list.push_back(std::to_string(id) + " " + aspect);
    return list;
}

SceneEditData Pack(const WorldTrees& trees) {
    SceneEditData level;
    auto& entities = level.sceneEntityData.entities;
    for (const WorldTree& tree : trees) {
        const int first = int(entities.size());
        const std::vector<TreeId> ids = tree.Objects();
        if (tree.objects) entities.insert(entities.end(), tree.objects->entities.begin(), tree.objects->entities.end());
        else entities.emplace_back();
        for (std::size_t i = std::size_t(first) + 1; i < entities.size(); i++) {
            entities[i].parentIndex += first;
            entities[i].propertyMaps[kMark] = {{kId, Value(ids[i - first])}};
        }
        PropertyMap& mark = entities[first].propertyMaps[kMark];
        mark = {{kId, Value(tree.id)}, {kEdit, Value(tree.edit)}};
        if (!tree.brought.empty()) mark[kBrought] = Value(ListOf(tree.brought));
        if (!tree.took.empty()) mark[kTook] = Value(ListOf(tree.took));
        if (tree.changed) mark[kChanged] = Value(ListOf(*tree.changed));
    }
    return level;
}

static int64_t NumberIn(const PropertyMap& mark, const char* key) {
    const auto found = mark.find(key);
    const int64_t* const number = found == mark.end() ? nullptr : found->second.As<int64_t>();
    if (!number) throw FormatError("An object of a world has no number.");
    return *number;
}

static std::set<TreeId> ListIn(const PropertyMap& mark, const char* key) {
    const auto found = mark.find(key);
    const auto* const list = found == mark.end() ? nullptr : found->second.As<std::vector<TreeId>>();
    return list ? std::set<TreeId>(list->begin(), list->end()) : std::set<TreeId>();
}

static std::optional<Aspects> ChangedIn(const PropertyMap& mark) {
    const auto found = mark.find(kChanged);
    const auto* const list = found == mark.end() ? nullptr : found->second.As<std::vector<std::string>>();
    if (!list) return {};
    Aspects changed;
    for (const std::string& text : *list) {
        TreeId id = 0;
        const char* const end = std::from_chars(text.data(), text.data() + text.size(), id).ptr;
        if (end != text.data() + text.size()) changed.emplace(id, end + 1);
    }
    return changed;
}

// For objects below the top one, which have no numbers of their own in older files.
static ObjectId NumberBelow(TreeId top, int index) {
    return ObjectId(Hash(std::to_string(top) + " " + std::to_string(index))) & ~(ObjectId(1) << 63);
}

WorldTrees Unpack(const SceneEditData& level) {
    WorldTrees trees = Split(level.sceneEntityData);
    for (WorldTree& tree : trees) {
        auto objects = std::make_shared<SavedEntityCollection>(*tree.objects);
        std::set<TreeId> ids;
        for (int i = 0; i < objects->EntityCount(); i++) {
            SavedEntity& entity = objects->entities[i];
            const auto found = entity.propertyMaps.extract(kMark);
            if (i == 0 && found.empty()) throw FormatError("An object of a world has no number.");
            const TreeId number = found.empty() ? TreeId(NumberBelow(tree.id, i)) : NumberIn(found.mapped(), kId);
            const TreeId id = NumberOf(entity, ObjectId(number));
            if (!id || !ids.insert(id).second) throw FormatError("Two objects of a world have one number.");
            objects->runtimeIdentifiers[i] = ObjectId(id);
            if (i > 0) continue;
            tree.id = id, tree.edit = NumberIn(found.mapped(), kEdit);
            tree.brought = ListIn(found.mapped(), kBrought), tree.took = ListIn(found.mapped(), kTook);
            tree.changed = ChangedIn(found.mapped());
        }
        const SavedEntity& root = objects->entities.front();
        if (root.data || root.IsPredefinedObject()) tree.objects = objects;
        else tree.objects = nullptr;
    }
    return trees;
}

// Scenes hang nothing below LevelLimits::kDeepestParent, so what lies deeper would stand elsewhere. Half of that leaves room for
// what the tree itself hangs on, and is still more than people build.
static bool IsTooDeep(const SavedEntityCollection& objects) {
    std::vector<int> depths;
    for (const SavedEntity& entity : objects.entities)
        depths.push_back(entity.parentIndex < 0 ? 1 : depths.at(entity.parentIndex) + 1);
    return std::ranges::any_of(depths, [](int depth) { return depth > LevelLimits::kDeepestParent / 2; });
}

// A file has each name once, so what another tree like this adds is shorter.
bool CanBeShared(const WorldTree& tree) {
    if (tree.objects && IsTooDeep(*tree.objects)) return false;
    const Bytes alone = Pack({tree}).ToBytes();
    if (alone.size() > kLargestTree) return false;
    const std::size_t more = Pack({tree, tree}).ToBytes().size() - alone.size();
    try {
        FromBinary<SceneEditData>(alone, {.memory = int64_t(more) * kMemoryPerByte, .depth = Budgets::kLevelFile.depth});
        return true;
    } catch (const FormatError&) {
        return false;
    }
}

}  // namespace game
