#include "game/editor/saving/level_cost.h"

#include <string>
#include <unordered_map>

#include "engine/assets/assets.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {
namespace {

struct TemplateCost {
    std::size_t parts = 0;
    const Budget* few = nullptr;
};

// Counts all parts of a template: a stack of crates has many.
TemplateCost Reckon(const std::string& path) {
    TemplateCost cost;
    const auto* const made = path.empty() ? nullptr : Assets::Load<SceneObject>(path);
    if (!made) return cost;
    for (const Component* part : made->GetAll<Component>(Where::Below, Inactive::Include)) {
        cost.parts++;
        const auto* const more = dynamic_cast<const IBringsMore*>(part);
        if (!more) continue;
        cost.parts += more->PartsToCome();
        if (more->OneOfFew()) cost.few = more->OneOfFew();
    }
    return cost;
}

const TemplateCost& CostOf(const std::string& path) {
    static std::unordered_map<std::string, TemplateCost> known;
    const auto [cost, isNew] = known.try_emplace(path);
    if (isNew) cost->second = Reckon(path);
    return cost->second;
}

}  // namespace

void LevelCost::Add(const AssetProxy& prop) {
    const TemplateCost& cost = CostOf(prop.TemplatePath());
    parts_ += cost.parts;
    if (cost.few) few_[cost.few]++;
}

void LevelCost::Add(const SceneObject& object) {
    for (const RuntimeEntityBase* entity : SerializationHelper::GetChildEntities(object, true, Inactive::Include, false)) {
        objects_++;
        if (const auto* prop = dynamic_cast<const RuntimeEditableEntity*>(entity)) Add(prop->assetProxy);
    }
}

void LevelCost::Add(const SavedEntityCollection& collection) {
    for (const SavedEntity& entity : collection.entities) {
        objects_ += !entity.IsPredefinedObject();
        if (const auto* prop = dynamic_cast<const PropEntityRestorationData*>(entity.data.get())) Add(prop->assetProxy);
    }
}

LevelCost LevelCost::OfScene() {
    LevelCost all;
    for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
        all.objects_++;
        const auto* const prop = dynamic_cast<const RuntimeEditableEntity*>(entity);
        if (prop && !prop->IsPredefinedObject()) all.Add(prop->assetProxy);
    }
    return all;
}

void LevelCost::Check(const Budget& parts) const {
    Budgets::kObjects.Check(objects_);
    parts.Check(parts_);
}

bool LevelCost::TryAdd(const LevelCost& more) {
    const Budget& parts = BuildSceneScopes::isBuilding ? Budgets::kWorldParts : Budgets::kParts;
    if (!Budgets::kObjects.Allows(objects_ + more.objects_) || !parts.Allows(parts_ + more.parts_)) return false;
    for (const auto& [budget, count] : more.few_)
        if (!budget->Allows(few_[budget] + count)) return false;
    objects_ += more.objects_, parts_ += more.parts_;
    for (const auto& [budget, count] : more.few_) few_[budget] += count;
    return true;
}

void LevelCost::TellThatAllIsFull() {
    DialogUtil::ShowInfoDialog({"editor_full", "That would be too much for this level. Delete something first."});
}

}  // namespace game
