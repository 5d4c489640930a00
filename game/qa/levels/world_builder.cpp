#include "game/qa/levels/world_builder.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/scene/transform.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/group_selection_helper.h"

using namespace engine;

namespace game {

static bool IsMarked(std::string_view name) { return name.starts_with(WorldBuilder::kMark); }

// ---- Building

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
    if (what < 11) {
        const TransformState before = TransformState::Create(one->GetTransform());
        one->GetTransform().SetPosition(Somewhere());
        UndoManager::PushAction(TransformModificationCommand::Create(*one, before));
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
Vec3 WorldBuilder::Somewhere() { return {float(random_() % 200) - 100, 0, float(random_() % 200) - 100}; }

SceneObject& WorldBuilder::Place() {
    const unsigned what = random_() % 50;
    const char* const kind = what == 0 ? "Props/Misc/build_plot" : what < 15 ? "Props/Obstacles/drum" : "Props/Ramps/kicker";
    SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(kind));
    prop.SetName(NewName());
    prop.GetTransform().SetPosition(Somewhere());
    return prop;
}

// ---- What stands there

static std::string At(Vec3 position) {
    const auto round = [](float metres) { return RoundToInt(metres * 10) / 10.f + 0.f; };
    return fmt::format("{} {} {}", round(position.x), round(position.y), round(position.z));
}

Standing StandingInScene() {
    Standing standing;
    for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
        if (!IsMarked(entity->Name())) continue;
        const Transform* const parent = entity->GetTransform().Parent();
        standing.emplace(std::string(entity->Name()),
                         parent ? parent->GetObject().Name() : At(entity->GetTransform().Position()));
    }
    return standing;
}

Standing StandingIn(const WorldRecord& record) {
    Standing standing;
    for (const auto& [id, tree] : record.Trees()) {
        if (!tree.objects) continue;
        const auto& all = tree.objects->entities;
        for (const SavedEntity& entity : all)
            if (entity.data && IsMarked(entity.data->objectName))
                standing.emplace(entity.data->objectName,
                                 entity.parentIndex < 0 ? At(tree.Position()) : all[entity.parentIndex].data->objectName);
    }
    return standing;
}

std::string Difference(const Standing& here, const Standing& stored) {
    std::vector<Standing::value_type> more, less;
    std::ranges::set_difference(here, stored, std::back_inserter(more));
    std::ranges::set_difference(stored, here, std::back_inserter(less));
    std::string first;
    if (!more.empty()) first += fmt::format(", like {} ({})", more[0].first, more[0].second);
    if (!less.empty()) first += fmt::format(", not {} ({})", less[0].first, less[0].second);
    return fmt::format("{} stand here and {} in the files; {} only here, {} only there{}", here.size(), stored.size(),
                       more.size(), less.size(), first);
}

}  // namespace game
