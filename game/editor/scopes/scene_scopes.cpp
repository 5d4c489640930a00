#include "game/editor/scopes/scene_scopes.h"

#include <unordered_map>
#include <unordered_set>

#include "engine/core/log.h"
#include "engine/physics/physics.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/scopes/others_work.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game::BuildSceneScopes {
namespace {

constexpr double kFrameShare = 0.016;  // seconds
constexpr int kAtOnce = 300;           // objects

std::unordered_set<TreeId> levelNumbers;

// What was there before anything of the world was shown.
struct Base {
    std::unordered_set<ObjectId> things;              // that belong to the level's mode, whose ids differ on each machine
    std::unordered_map<std::string, Vec3> positions;  // of the scene's own objects
    WorldTrees ofScene;                               // these objects themselves
} base;

struct Looks {
    std::size_t hash;
    WorldTree tree;
    bool operator==(const Looks& other) const { return hash == other.hash && tree.Objects() == other.tree.Objects(); }
};
using AllLooks = std::map<TreeId, Looks>;

// What the player sees of the world.
struct View {
    AllLooks shown;                       // what each tree looked like when it was last handed over or received
    std::unordered_set<TreeId> arriving;  // trees that are still being loaded, so some of their objects may be missing
    std::set<TreeId> passedOver;          // trees that others have changed, while the player was changing them here
} view;

Looks LooksOf(const WorldTree& tree) {
    const Bytes bytes = ToBinary(*tree.objects);
    return {std::hash<std::string_view>()(AsText(bytes)), tree};
}

const RuntimeEntityBase& TopOf(const RuntimeEntityBase& entity) {
    const RuntimeEntityBase* top = &entity;
    for (const Transform* above = entity.GetTransform().Parent(); above; above = above->Parent())
        if (const auto* parent = above->Get<RuntimeEntityBase>()) top = parent;
    return *top;
}

std::string PredefinedIdOf(const RuntimeEntityBase& entity) {
    return RuntimeEditableEntity::GetPredefinedObjectIdOrNull(&entity.GetObject()).value_or("");
}

TreeId IdOf(const RuntimeEntityBase& entity) {
    if (const auto* link = dynamic_cast<const DeletedObjectLink*>(&entity)) return NumberOfDeleted(link->ObjectId());
    const std::string known = PredefinedIdOf(entity);
    return known.empty() ? TreeId(ObjectIdentification::GetIdentifier(entity.GetObject())) : NumberOfPredefined(known);
}

bool IsBuilt(const RuntimeEntityBase& top) {
    return !base.things.contains(ObjectIdentification::GetIdentifierOrDefault(top.GetObject()));
}

// Fillers work these out from what stands around them. Each game does that for itself, and has knocked over other things there,
// so it is nobody's change.
void ForgetWorkedOut(SavedEntity& entity) {
    for (const char* filler : {"gapfiller_data", "water_data"})
        if (const auto found = entity.propertyMaps.find(filler); found != entity.propertyMaps.end())
            found->second.erase("points"), found->second.erase("generationSuccessful");
}

WorldTrees Capture(const std::unordered_set<TreeId>* only = nullptr, std::unordered_set<TreeId>* standing = nullptr) {
    // the ids of the topmost objects; 0 if it is not to be captured
    std::unordered_map<const RuntimeEntityBase*, TreeId> ids;
    auto all = SavedEntityCollection::CreateDataFromSceneObjects(true, [&](const RuntimeEntityBase& entity) {
        const auto [top, isNew] = ids.try_emplace(&TopOf(entity));
        if (isNew && IsBuilt(*top->first)) top->second = IdOf(*top->first);
        if (only && !only->contains(top->second)) top->second = 0;
        if (standing && top->second) standing->insert(top->second);
        // asked for its effect: it gives the object an id if it has none
        if (top->second) ObjectIdentification::GetIdentifier(entity.GetObject());
        return top->second != 0;
    });
    std::ranges::for_each(all.entities, &ForgetWorkedOut);
    WorldTrees trees = Split(all);
    std::erase_if(trees, [](const WorldTree& tree) { return !tree.id; });  // drops trees whose parents can't be saved
    return trees;
}

// ---- Taking objects away

std::unordered_map<TreeId, Ref<RuntimeEntityBase>> FindTops() {
    std::unordered_map<TreeId, Ref<RuntimeEntityBase>> tops;
    for (RuntimeEntityBase* entity : SerializationHelper::FindAllEntities())
        if (&TopOf(*entity) == entity && IsBuilt(*entity)) tops[IdOf(*entity)] = entity;
    return tops;
}

// Objects of the scene can't be made anew, so they are taken out of a group before it is deleted.
void ClearBelow(RuntimeEntityBase& top) {
    std::vector<Ref<RuntimeEntityBase>> built;
    for (RuntimeEntityBase* entity :
         SerializationHelper::GetChildEntities(top.GetObject(), false, Inactive::Include, true)) {
        if (PredefinedIdOf(*entity).empty()) built.push_back(entity);
        else if (!PredefinedIdOf(TopOf(*entity)).empty()) continue;
        else entity->GetTransform().SetParent(nullptr, Keep::World);
    }
    for (const auto& entity : built)
        if (entity) DestroyNow(&entity->GetObject());
}

void Remove(RuntimeEntityBase& top, bool forGood) {
    ClearBelow(top);
    if (!PredefinedIdOf(top).empty()) return;
    auto* const link = dynamic_cast<DeletedObjectLink*>(&top);
    if (link && forGood) link->RestoreDeletedObject(false);
    else DestroyNow(&top.GetObject());
}

// Destroys an object that stands in another tree from now on. Others that hang on it, but are not wanted there, stay.
void TakeAway(SceneObject& object, const std::unordered_set<TreeId>& wanted) {
    for (RuntimeEntityBase* entity : SerializationHelper::GetChildEntities(object, false, Inactive::Include, true)) {
        const auto* const above = entity->GetTransform().Parent()->Get<RuntimeEntityBase>();
        const bool goesToo = wanted.contains(IdOf(*entity)) && PredefinedIdOf(*entity).empty();
        if (!goesToo && above && wanted.contains(IdOf(*above))) entity->GetTransform().SetParent(nullptr, Keep::World);
    }
    DestroyNow(&object);
}

// The selection, for when others have changed something in it: that is then made anew.
std::vector<ObjectId> SelectedIds() {
    std::vector<ObjectId> ids;
    for (const Ref<SceneObject>& object : Selection::Selected())
        if (object) ids.push_back(ObjectIdentification::GetIdentifier(*object));
    return ids;
}
void SelectAgain(const std::vector<ObjectId>& ids) {
    if (ids.empty() || Selection::FirstSelected()) return;
    std::vector<SceneObject*> objects;
    for (const ObjectId id : ids) objects.push_back(ObjectIdentification::TryFind(id));
    Selection::SelectObjects(objects);
}

// Who has just come may have heard of one half of a move only, and have a thing in two trees. It stands where it was put last, and the
// other tree is shown without it. Returns such trees: they look different once the other half has come.
std::set<TreeId> ShowOnce(WorldTrees& trees) {
    std::map<TreeId, const WorldTree*> last;
    for (const WorldTree& tree : trees)
        for (const TreeId object : tree.Objects())
            if (const WorldTree*& in = last.try_emplace(object, &tree).first->second; tree.edit > in->edit) in = &tree;
    std::set<TreeId> halves;
    WorldTrees all;
    for (const WorldTree& tree : trees) {
        std::set<TreeId> elsewhere;
        for (const TreeId object : tree.Objects())
            if (last.at(object) != &tree) elsewhere.insert(object);
        if (elsewhere.empty()) {
            all.push_back(tree);
            continue;
        }
        halves.insert(tree.id);
        // What hangs on such a thing waits, too. As a tree of its own, nobody would ever take it away again.
        std::ranges::copy_if(Without(tree, elsewhere), std::back_inserter(all),
                             [&](const WorldTree& left) { return left.id == tree.id; });
    }
    if (!halves.empty()) trees = std::move(all);
    return halves;
}

// Whether something has a number that belongs to what nobody has built, such as the ground, which would go instead. Numbers don't
// meet by chance, so a game has lied.
bool TakesOurNumbers(const WorldTree& tree) {
    return std::ranges::any_of(tree.Objects(), [](TreeId id) {
        const SceneObject* const here = id > 0 ? ObjectIdentification::TryFind(ObjectId(id)) : nullptr;
        const auto* const entity = here ? here->Get<RuntimeEntityBase>() : nullptr;
        return here && (!entity || base.things.contains(ObjectId(id)) || !PredefinedIdOf(*entity).empty());
    });
}

// Loads a portion of a world's objects. If the world gets too large, the portions before this one stay.
Task<> Load(SavedEntityCollection some) {
    try {
        co_await std::move(some).LoadEntitiesToScene(true, kFrameShare, Budgets::kWorldParts);
    } catch (const FormatError& error) {
        Log::Warning(std::string("[BuildSceneScopes] A part of this world cannot be shown: ") + error.what());
    }
}

}  // namespace

void NumberLevel(SavedEntityCollection& level) {
    level.runtimeIdentifiers = NumbersOfLevel(level);
    levelNumbers = {level.runtimeIdentifiers.begin(), level.runtimeIdentifiers.end()};
}

WorldTrees MarkLoadedAsBaseContent() {
    base = {}, view = {};
    ObjectIdentification::BeginSharing();
    for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
        const std::string known = PredefinedIdOf(*entity);
        const ObjectId id = ObjectIdentification::GetIdentifier(entity->GetObject());
        if (!known.empty()) base.positions.try_emplace(known, entity->GetTransform().Position());
        else if (!levelNumbers.contains(TreeId(id))) base.things.insert(id);
    }
    WorldTrees level;
    for (WorldTree& tree : Capture()) {
        view.shown[tree.id] = LooksOf(tree);
        if (levelNumbers.contains(tree.id)) level.push_back(std::move(tree));
        else base.ofScene.push_back(std::move(tree));
    }
    return level;
}

WorldTrees OfScene() { return base.ofScene; }

static WorldTrees Take(const std::unordered_set<TreeId>* only) {
    std::map<TreeId, Looks> before;
    if (!only) before = std::exchange(view.shown, {});
    else
        for (const TreeId id : *only) before.insert(view.shown.extract(id));
    WorldTrees changes;
    std::unordered_set<TreeId> standing;
    for (WorldTree& tree : Capture(only, &standing)) {
        if (view.arriving.contains(tree.id)) continue;
        const Looks& looks = view.shown[tree.id] = LooksOf(tree);
        const auto was = before.find(tree.id);
        if (was != before.end() && was->second == looks) continue;
        changes.push_back(ChangeBetween(was == before.end() ? WorldTree() : was->second.tree, std::move(tree)));
    }
    for (const auto& [id, looks] : before)
        if (!standing.contains(id)) changes.push_back(ChangeBetween(looks.tree, {.id = id}));
    return changes;
}

WorldTrees TakeLocalChanges() { return Take(nullptr); }

WorldTrees TakeChangesOf(const std::set<ObjectId>& objects) {
    // What was passed over looks different, whoever has done it.
    std::unordered_set<TreeId> trees(view.passedOver.begin(), view.passedOver.end());
    const auto addTreeOf = [&](ObjectId id) {
        const SceneObject* const object = id ? ObjectIdentification::TryFind(id) : nullptr;
        if (const auto* entity = object ? object->Get<RuntimeEntityBase>() : nullptr) trees.insert(IdOf(TopOf(*entity)));
    };
    for (const ObjectId id : objects) addTreeOf(id);
    for (const auto& [id, looks] : view.shown) {
        const std::vector<ObjectId>& members = looks.tree.objects->runtimeIdentifiers;
        const bool isOfScene = id < 0;  // there are few of these, and their ids say nothing
        if (isOfScene || std::ranges::any_of(members, [&](ObjectId member) { return objects.contains(member); })) {
            trees.insert(id);
            for (const ObjectId member : members) addTreeOf(member);  // some may have gone elsewhere with the edit
        }
    }
    return Take(&trees);
}

bool HasPassedOver() { return !view.passedOver.empty(); }
std::set<TreeId> TakePassedOver() { return std::exchange(view.passedOver, {}); }

// ---- Showing

// Whether this player has changed the tree, and others don't know that yet.
static bool IsChangedHere(TreeId id, const AllLooks& now) {
    const auto here = now.find(id);
    const auto before = view.shown.find(id);
    const bool isThere = here != now.end(), wasThere = before != view.shown.end();
    return isThere != wasThere || (isThere && here->second != before->second);
}

// The trees in which each tree's objects stand now, apart from itself.
static std::map<TreeId, std::set<TreeId>> Sources(const WorldTrees& trees) {
    std::map<TreeId, std::set<TreeId>> sources;
    for (const WorldTree& tree : trees)
        for (const TreeId id : tree.Objects()) {
            const SceneObject* const here = id > 0 ? ObjectIdentification::TryFind(ObjectId(id)) : nullptr;
            const auto* const entity = here ? here->Get<RuntimeEntityBase>() : nullptr;
            const TreeId in = entity ? IdOf(TopOf(*entity)) : tree.id;
            if (in != tree.id) sources[tree.id].insert(in);
        }
    return sources;
}

// Trees that aren't shown yet: this player is changing them, or something that stands in them from now on.
static std::set<TreeId> ToPassOver(const WorldTrees& trees, const AllLooks& now) {
    std::set<TreeId> later;
    if (!isBuilding) return later;
    for (const WorldTree& tree : trees)
        if (IsChangedHere(tree.id, now)) later.insert(tree.id);
    const auto sources = Sources(trees);
    std::unordered_set<TreeId> all;
    for (const auto& [tree, in] : sources) all.insert(in.begin(), in.end());
    if (all.empty()) return later;
    AllLooks around;
    for (const WorldTree& tree : Capture(&all)) around[tree.id] = LooksOf(tree);
    for (const auto& [tree, in] : sources)
        if (std::ranges::any_of(in, [&](TreeId id) { return IsChangedHere(id, around); })) later.insert(tree);
    return later;
}

static void LeaveUndoToOthers(const WorldTrees& trees) {
    std::unordered_set<TreeId> changing;
    for (const WorldTree& tree : trees) changing.insert(tree.id);
    for (const auto& [tree, in] : Sources(trees)) changing.insert(in.begin(), in.end());
    UndoManager::LeaveToOthers({Capture(&changing), trees});
}

// All trees go before any is made anew. If a thing was taken out of one of them, what hangs on it here would stay otherwise,
// though it may have been deleted.
static void RemoveOld(const WorldTrees& trees) {
    const auto tops = FindTops();
    for (const WorldTree& tree : trees) {
        if (const auto present = tops.find(tree.id); present != tops.end() && present->second)
            Remove(*present->second, !tree.objects);
        view.shown.erase(tree.id);
    }
}

static void Append(const WorldTree& tree, SavedEntityCollection& to) {
    const std::vector<TreeId> objects = tree.Objects();
    const std::unordered_set<TreeId> own(objects.begin(), objects.end());
    for (const TreeId id : objects)
        if (SceneObject* const elsewhere = id > 0 ? ObjectIdentification::TryFind(ObjectId(id)) : nullptr)
            TakeAway(*elsewhere, own);
    const int first = to.EntityCount();
    for (std::size_t i = 0; i < objects.size(); i++) {
        SavedEntity entity = tree.objects->entities[i];
        if (i > 0) entity.parentIndex += first;
        to.runtimeIdentifiers.push_back(objects[i] > 0 ? ObjectId(objects[i]) : 0);
        to.entities.push_back(std::move(entity));
    }
}

// Stacks and fences stand like walls until somebody says that a drive has begun. For these, it had begun before they came.
static void Loosen(const std::unordered_set<TreeId>& made) {
    for (const auto& [id, top] : FindTops())
        if (top && made.contains(id))
            for (auto* part : top->GetAll<DynamicPropResetter>(Where::Below, Inactive::Include))
                part->ForceResetProps(false);
}

Task<> Show(WorldTrees trees) {
    std::erase_if(trees, &TakesOurNumbers);
    view.passedOver.merge(ShowOnce(trees));
    std::unordered_set<TreeId> wanted;
    for (const WorldTree& tree : trees) wanted.insert(tree.id);
    AllLooks now;
    for (const WorldTree& tree : Capture(&wanted)) now[tree.id] = LooksOf(tree);
    const std::set<TreeId> later = ToPassOver(trees, now);
    view.passedOver.insert(later.begin(), later.end());
    std::erase_if(trees, [&](const WorldTree& tree) {
        return later.contains(tree.id) || (tree.objects && now.contains(tree.id) && now[tree.id] == LooksOf(tree));
    });

    if (isBuilding && !trees.empty()) LeaveUndoToOthers(trees);
    const std::vector<ObjectId> selected = isBuilding ? SelectedIds() : std::vector<ObjectId>();
    RemoveOld(trees);
    SavedEntityCollection some;
    std::unordered_set<TreeId> made;
    for (const WorldTree& tree : trees) {
        if (!tree.objects) continue;
        made.insert(tree.id), view.arriving.insert(tree.id);
        Append(tree, some);
        if (some.EntityCount() >= kAtOnce) co_await Load(std::exchange(some, {}));
    }
    if (made.empty()) co_return;
    co_await Load(std::move(some));
    Loosen(made);
    Physics::Sync();
    for (const TreeId id : made) view.arriving.erase(id);
    for (const WorldTree& tree : Capture(&made)) view.shown[tree.id] = LooksOf(tree);
    SelectAgain(selected);
}

std::optional<Vec3> WhereIs(const std::string& id) {
    for (const auto* entity : Find::All<RuntimeEditableEntity>(Inactive::Include))
        if (entity->predefinedObjectId == id) return entity->GetTransform().Position();
    const auto before = base.positions.find(id);
    return before == base.positions.end() ? std::nullopt : std::optional(before->second);
}

}  // namespace game::BuildSceneScopes
