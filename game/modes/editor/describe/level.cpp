#include "game/modes/editor/describe/level.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/record.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"
#include "game/framework/util/trim.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/objects/course/triggers.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/scripting/assistant/text.h"

using namespace engine;

namespace game {
namespace {

std::vector<RuntimeEditableEntity*> LevelObjects() {
    std::vector<RuntimeEditableEntity*> shown;
    for (RuntimeEditableEntity* each : Find::All<RuntimeEditableEntity>(Inactive::Include))
        if (each->CanBeShownInHierarchy()) shown.push_back(each);
    return shown;
}

template <class T> bool Has(const SceneObject& object) { return object.Get<T>(Where::Below, Inactive::Include); }

std::string TypeOf(const RuntimeEditableEntity& entity) {
    const SceneObject& object = entity.GetObject();
    if (entity.IsEntityGroup()) return "group";
    if (Has<CheckpointTrigger>(object)) return "checkpoint";
    if (Has<FinishTrigger>(object)) return "finish";
    if (Has<SpawnData>(object)) return "spawn";
    for (const Behaviour* each : object.GetAll<Behaviour>(Where::Below, Inactive::Include))
        if (RecordOf(*each).ShortName().ends_with("ZoneData")) return "zone";
    return KrbAiLevel::TypeWord(object.Name());
}

std::optional<Vec3> ViewPoint() {
    const auto* const cameras = RuntimeSceneEditor::Instance() ? Find::First<SceneEditorCameras>() : nullptr;
    if (!cameras) return std::nullopt;
    const Transform& camera = cameras->ActiveCamera().GetObject().GetTransform();
    const Vec3 ahead = camera.DirectionToWorld(Vec3::Forward());
    const auto hit = Physics::Raycast({camera.Position(), ahead}, 500);
    return hit ? hit->point : camera.Position();
}

Json::List Rounded(Vec3 value) {
    const auto tenths = [](float part) { return std::nearbyint(double(part) * 10) / 10; };
    return {tenths(value.x), tenths(value.y), tenths(value.z)};
}

}  // namespace

std::string KrbAiLevel::TypeWord(std::string_view name) {
    const auto dropDigits = [](std::string_view text) { return text.substr(0, text.find_last_not_of("0123456789") + 1); };
    std::string_view word = name;
    if (word.ends_with(')')) {  // "Crate (2)"
        const std::string_view number = word.substr(0, word.size() - 1), before = dropDigits(number);
        if (before.size() < number.size() && before.ends_with('(')) word = before.substr(0, before.size() - 1);
    } else if (word = dropDigits(word); word.size() < name.size())  // "Crate_02"
        word = word.substr(0, word.find_last_not_of(" \t_") + 1);
    std::string type = AiText::Lowered(Trim(word));
    std::ranges::replace(type, ' ', '_');
    return type.empty() ? "object" : type;
}

AiLevelSnapshot KrbAiLevel::Snapshot() {
    AiLevelSnapshot level;
    level.findHint = R"(World.Find("<name>"); World.FindAll("<name prefix>") for numbered copies)";
    if (const auto* const saves = SceneEditorSaveDataHelper::Instance(); saves && saves->DraftLevel())
        level.name = saves->DraftLevel()->Name();

    Vec3 least, most;
    for (const RuntimeEditableEntity* each : LevelObjects()) {
        const SceneObject& object = each->GetObject();
        const Vec3 at = object.GetTransform().Position();
        if (level.objects.empty()) least = most = at;
        least = {std::min(least.x, at.x), std::min(least.y, at.y), std::min(least.z, at.z)};
        most = {std::max(most.x, at.x), std::max(most.y, at.y), std::max(most.z, at.z)};
        AiLevelObject described{object.Name(), TypeOf(*each), at};
        if (object.Tag() != "Untagged") described.tags.push_back(object.Tag());
        if (each->notVisible) described.tags.push_back("hidden");
        level.objects.push_back(std::move(described));
    }
    if (!level.objects.empty()) level.size = most - least;

    const SceneObject* const selected = Selection::FirstSelected();
    const auto* const entity = selected ? selected->Get<RuntimeEditableEntity>(Where::Above, Inactive::Include) : nullptr;
    if (entity) level.selected = entity->GetObject().Name();
    level.here = entity ? entity->GetObject().GetTransform().Position() : ViewPoint();

    if (const auto* const scripts = Find::First<ScriptedModeData>(Inactive::Include))
        for (const ScriptEntries* list : {&scripts->Modes(), &scripts->Mods()})
            for (const ScriptEntryPtr& each : *list)
                level.entries.push_back(
                    {each->name,
                     std::string(list == &scripts->Modes() ? ScriptedModeData::ModeKind : ScriptedModeData::ModKind),
                     each->path, each->enabled, each->values});
    return level;
}

std::optional<Json::Map> KrbAiLevel::Details(const std::string& name) {
    const auto all = LevelObjects();
    const auto found = std::ranges::find_if(all, [&](auto* each) { return each->GetObject().Name() == name; });
    if (found == all.end()) return std::nullopt;
    const SceneObject& object = (*found)->GetObject();
    const Transform& place = object.GetTransform();

    std::set<std::string_view> names;
    for (const Behaviour* each : object.GetAll<Behaviour>(Where::Below, Inactive::Include))
        if (!dynamic_cast<const RuntimeEditableEntity*>(each)) names.insert(RecordOf(*each).ShortName());
    Json::Map details{{"rotation", Rounded(place.EulerAngles())},
                      {"scale", Rounded(place.WorldScale())},
                      {"components", Json::List(names.begin(), names.end())},
                      {"children", place.Children().size()}};

    if (const Bounds box = GetRendererBounds(object); box != Bounds())
        details.Set("bounds", Json::Map{{"center", Rounded(box.centre)}, {"size", Rounded(box.half * 2)}});
    if (const Transform* const parent = place.Parent())
        if (const auto* group = parent->GetObject().Get<RuntimeEditableEntity>(Where::Above, Inactive::Include))
            details.Set("group", group->GetObject().Name());
    return details;
}

}  // namespace game
