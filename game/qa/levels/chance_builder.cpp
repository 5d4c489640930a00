#include "game/qa/levels/chance_builder.h"

#include <fmt/format.h>

#include <algorithm>
#include <random>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/template_store.h"

using namespace engine;

namespace game {
namespace {

class Maker {
public:
    explicit Maker(unsigned seed) : random_(seed) {}

    void SwitchModesOn() {
        for (GameModeData* mode : Find::First<GameModesData>(Inactive::Include)->AvailableModes())
            if (mode->IsEnabledByShowing()) mode->Edit([&] { mode->SetGameModeEnabled(true); });
    }

    // Adds a game mode from the script templates, with all objects that its settings ask for.
    void AddScript() {
        auto& scripts = *Find::First<ScriptedModeData>(Inactive::Include);
        const auto all = ScriptTemplateStore::Catalog().OfKind(ScriptedModeData::ModeKind);
        const ScriptTemplate& chosen = *all[Below(all.size())];
        const auto id = scripts.CreateEntry(ScriptedModeData::ModeKind, "", chosen.resource);
        if (!id) throw Error("No mode was made from " + chosen.resource);
        for (const ScriptPropertyInfo& setting : scripts.Find(*id)->Properties(ScriptEnvironment::EntryContext())) {
            if (setting.kind != ScriptPropertyKind::Object && setting.kind != ScriptPropertyKind::ObjectList) continue;
            std::vector<std::string> named;
            for (int i = 0; i < (setting.kind == ScriptPropertyKind::Object ? 1 : 3); i++)
                named.push_back(ScriptEntityId::Reference(One()->GetObject()));
            scripts.SetProperty(*id, setting.field, named.size() == 1 ? named[0] : ScriptPropertyInfo::FormatList(named));
        }
        scripts.PickMode(*id);
        Log::Info(fmt::format("[chance] It has the mode {}", chosen.label));
    }

    void Change() {
        const std::size_t what = Below(10);
        if (what < 5 || Placed().size() < 10) Place();
        else if (what < 8) Disturb(One()->GetObject(), random_);
        else SceneObjectUtils::DestroyObject(&One()->GetObject(), false);
    }

    // A start, a finish or a whole racing line: to where something else stands.
    void MoveMarker() {
        std::vector<SceneObject*> markers;
        for (const GameModeData* mode : Find::First<GameModesData>(Inactive::Include)->AvailableModes())
            if (mode->spawnGroup)
                for (const Transform* marker : mode->spawnGroup->GetTransform().Children())
                    if (marker->Get<RuntimeEditableEntity>()) markers.push_back(&marker->GetObject());
        if (markers.empty()) return;
        SceneObject& marker = *markers[Below(markers.size())];
        const TransformState before = TransformState::Create(marker.GetTransform());
        const Vec3 there = One()->GetTransform().Position() + Vec3{Around(10), 0, Around(10)};
        marker.GetTransform().SetPosition({there.x, marker.GetTransform().Position().y, there.z});
        UndoManager::PushAction(TransformModificationCommand::Create(marker, before));
    }

private:
    std::size_t Below(std::size_t end) { return random_() % end; }
    float Around(float reach) { return (float(random_() % 2001) / 1000 - 1) * reach; }

    static std::vector<RuntimeEditableEntity*> Placed() {
        std::vector<RuntimeEditableEntity*> props;
        for (auto* entity : Find::All<RuntimeEditableEntity>())
            if (!entity->IsPredefinedObject() && entity->EntityCanBeDeleted()) props.push_back(entity);
        return props;
    }

    RuntimeEditableEntity* One() {
        const auto props = Placed();
        return props[Below(props.size())];
    }

    void Place() {
        const auto& catalogue = Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list;
        const SpawnableAssetMetadata& kind = *catalogue[Below(catalogue.size())];
        SceneObject& prop = SceneObjectUtils::InstantiateProp(kind.asset);
        prop.SetName(kind.DisplayName());
        prop.GetTransform().SetPose({Around(130), 0, Around(130)}, Quat::Euler({0, Around(180), 0}));
        if (Below(4) == 0) prop.GetTransform().SetLocalScale(Vec3::One() * (1.2f + Around(0.6f)));
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*prop.Get<RuntimeEditableEntity>()));
    }

    std::mt19937 random_;
};

Task<> Build(std::vector<std::string> words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say a seed, and perhaps how many changes");
    co_await BuildByChance(unsigned(std::stoul(words[0])), words.size() == 2 ? std::stoi(words[1]) : 60);
}

//     build by chance 7 60       in the level editor: the seed, and how many changes
const TourStep build{"build by chance", &Build};

}  // namespace

void Disturb(SceneObject& prop, std::mt19937& random) {
    const auto between = [&](float least, float most) { return least + float(random() % 1001) / 1000 * (most - least); };
    PropertyMaps maps = SerializationHelper::SaveDataToPropertyMaps(prop);
    for (auto& [data, map] : maps)
        for (auto& [key, value] : map) {
            if (random() % 3) continue;
            if (const float* number = value.As<float>()) value = *number * between(0.2f, 1.8f);
            else if (const bool* on = value.As<bool>()) value = !*on;
            else if (value.As<Colour>()) value = Colour{between(0, 1), between(0, 1), between(0, 1)};
        }
    SerializationHelper::LoadDataFromPropertyMaps(prop, maps);
}

Task<> BuildByChance(unsigned seed, int changes) {
    Maker maker(seed);
    maker.SwitchModesOn();
    for (int i = 0; i < changes; i++) {
        maker.Change();
        co_await NextFrame();
        if (i == changes / 2) maker.AddScript();  // halfway, since later changes may remove some of its objects
    }
    for (int i = 0; i < 3; i++) maker.MoveMarker();
    co_await NextFrame();
}

}  // namespace game
