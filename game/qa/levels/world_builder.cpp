#include "game/qa/levels/world_builder.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <set>

#include "engine/assets/assets.h"
#include "engine/scene/transform.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/scopes/thing.h"
#include "game/editor/scopes/typed_pose.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/qa/levels/chance_builder.h"

using namespace engine;

namespace game {

static bool IsMarked(std::string_view name) { return name.starts_with(WorldBuilder::kMark); }

// ---- Building

// Some are enough for one builder, since each takes a while to load.
WorldBuilder::WorldBuilder(int player, Vec3 reach) : player_(player), reach_(reach), random_(unsigned(player)) {
    constexpr int kKinds = 12;
    const auto& catalogue = Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list;
    for (int i = 0; i < kKinds; i++) kinds_.push_back(catalogue[random_() % catalogue.size()]->asset);
}

static std::vector<RuntimeEntityBase*> Tops() {
    auto entities = SerializationHelper::FindAllEntities();
    std::erase_if(entities, [](const RuntimeEntityBase* entity) {
        return !IsMarked(entity->Name()) || entity->GetTransform().Parent();
    });
    return entities;
}

// Takes something out of a group, or puts something into it.
static void Regroup(SceneObject& one, SceneObject& other) {
    const auto step = UndoManager::BeginAggregationScope();
    const auto children = other.GetTransform().Children();
    if (!other.Get<RuntimeEditableEntity>()->IsEntityGroup()) return;
    if (&one != &other) Grouping::AddToGroup(std::vector{Ref(&one)}, other);
    else if (children.size() > 1) Grouping::Reparent(children.front()->GetObject(), nullptr);
}

Ref<SceneObject> WorldBuilder::Change() {
    const auto tops = Tops();
    const unsigned what = random_() % 20;
    if (tops.size() < 8 || what < 7) return &Place();
    const Ref<SceneObject> one = &tops[random_() % tops.size()]->GetObject();
    const Ref<SceneObject> other = &tops[random_() % tops.size()]->GetObject();
    if (what < 10) {
        const TransformState before = TransformState::Create(one->GetTransform());
        if (random_() % 3) one->GetTransform().SetPosition(Somewhere());
        else if (random_() % 2) one->GetTransform().SetRotation(Quat::Euler({0, float(random_() % 360), 0}));
        else one->GetTransform().SetLocalScale(Vec3::One() * (1 + float(random_() % 10) / 10));
        if (const auto step = TransformModificationCommand::TryCreateIfChanged(*one, before)) UndoManager::PushAction(step);
    } else if (what == 10) {
        const PropertyMaps before = SerializationHelper::SaveDataToPropertyMaps(*one);
        Disturb(*one, random_);
        const PropertyMaps after = SerializationHelper::SaveDataToPropertyMaps(*one);
        if (const auto step = PropertyModificationCommand::TryCreateCommand(*one, before, after))
            UndoManager::PushAction(step);
    } else if (what < 13) SceneObjectUtils::DestroyObject(one.Get(), false);
    else if (what == 13 && one != other) Grouping::CreateGroup(std::vector{one, other}, NewName());
    else if (what == 14) Regroup(*one, *other);
    else if (what == 15) Copy(*one);
    else if (what < 18) UndoManager::Undo();
    else UndoManager::Redo();
    return {};
}

void WorldBuilder::NotePlacing(const Ref<SceneObject>& placed) {
    if (placed) UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*placed->Get<RuntimeEditableEntity>()));
}

void WorldBuilder::Copy(const SceneObject& original) {
    const SceneObject* const copy = original.Get<RuntimeEditableEntity>()->DuplicateEntity();
    for (RuntimeEntityBase* entity : SerializationHelper::GetChildEntities(*copy, true, Inactive::Include, true))
        entity->SetName(NewName());
}

std::string WorldBuilder::NewName() { return fmt::format("{}{} {}", kMark, player_, ++made_); }
Vec3 WorldBuilder::Somewhere() {
    const auto within = [this](float reach) { return float(random_() % 201) / 100 * reach - reach; };
    return {within(reach_.x), 0, within(reach_.z)};
}

SceneObject& WorldBuilder::Place() {
    const AssetProxy kind =
        random_() % 50 ? kinds_[random_() % kinds_.size()] : AssetProxy::FromResourcePath("Props/Misc/build_plot");
    SceneObject& prop = SceneObjectUtils::InstantiateProp(kind);
    prop.SetName(NewName());
    prop.GetTransform().SetPosition(Somewhere());
    return prop;
}

// ---- What stands there

// Fillers work these out from what stands around them, each game for itself.
static bool IsWorkedOut(const std::string& key) { return key == "points" || key == "generationSuccessful"; }

static std::string TextOf(const Mat4& pose) {
    const Vec3 size{Length(pose.Vector(Vec3::Right())), Length(pose.Vector(Vec3::Up())),
                    Length(pose.Vector(Vec3::Forward()))};
    return fmt::format("at {} facing {} in size {}", Value(pose.Point({})).Text(),
                       Value(pose.Vector(Vec3::Forward())).Text(), Value(size).Text());
}

static std::string DifferenceBetween(const Thing& here, const Thing& stored) {
    if (here.parent != stored.parent) return fmt::format("hangs on {}, not on {}", here.parent, stored.parent);
    if (NameOf(*here.record) != NameOf(*stored.record)) return "is called " + NameOf(*here.record);
    // Turns are saved as angles, which lose a little each time, and in groups that were made larger, so is that.
    const float most = 0.02f * std::max(Length(stored.pose.Vector(Vec3::Right())), 1.f);  // metres
    const auto differs = [&](Vec3 axis) { return Distance(here.pose.Point(axis), stored.pose.Point(axis)) > most; };
    if (std::ranges::any_of(std::array{Vec3(), Vec3::Right(), Vec3::Up(), Vec3::Forward()}, differs))
        return fmt::format("stands {}, not {}", TextOf(here.pose), TextOf(stored.pose));
    for (const auto& [guid, values] : here.record->propertyMaps) {
        if (guid == kTypedPose || guid == "obj_name_property") continue;  // pose and name, once more
        const auto component = stored.record->propertyMaps.find(guid);
        if (component == stored.record->propertyMaps.end()) continue;  // it has its usual values
        for (const auto& [key, value] : values) {
            const auto member = component->second.find(key);
            if (!IsWorkedOut(key) && member != component->second.end() && !IsSame(value, member->second))
                return fmt::format("has {}/{} {}, not {}", guid, key, value.Text(), member->second.Text());
        }
    }
    return "";
}

static bool IsMarked(const Thing& thing) { return IsMarked(NameOf(*thing.record)); }

std::string DifferenceInScene(const WorldTrees& stored) {
    const WorldTrees trees = Split(SavedEntityCollection::CreateDataFromSceneObjects(true));
    const Things here = ThingsOf(trees), there = ThingsOf(stored);
    std::string all;
    for (const auto& [id, thing] : here)
        if (IsMarked(thing) && !there.contains(id))
            all += fmt::format("{} ({}) stands only here\n", NameOf(*thing.record), id);
    for (const auto& [id, thing] : there) {
        if (!IsMarked(thing)) continue;
        const auto now = here.find(id);
        const std::string difference = now == here.end() ? "is missing here" : DifferenceBetween(now->second, thing);
        if (!difference.empty()) all += fmt::format("{} ({}) {}\n", NameOf(*thing.record), id, difference);
    }
    return all;
}

int CountDoubles() {
    std::set<std::string_view> names;
    int doubles = 0;
    for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities())
        if (IsMarked(entity->Name()) && !names.insert(entity->Name()).second) doubles++;
    return doubles;
}

}  // namespace game
