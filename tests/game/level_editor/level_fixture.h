#pragma once

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/entity_data/pose_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/selection.h"
#include "tests/game/levels/career_fixture.h"

namespace game {

using namespace engine;

class CrateData final : public Behaviour, public ISaveableComponentData {
public:
    float weight = 1;
    std::string label;
    std::vector<Vec3> nails;
    int loads = 0;

    std::string DataGuid() const override { return "crate"; }
    void OnDataLoaded() override {
        loads++;
        if (label == "poison") throw InvalidOperation("poisoned");
    }

    static void Describe(Type<CrateData>& t) {
        t.Name("Tests.CrateData").Base<Behaviour>();
        t.Field("weight", &CrateData::weight).With(Saveable{"weight"}, FormerlySaveableAs{"box", "mass"});
        t.Field("label", &CrateData::label).With(Saveable{"label"});
        t.Field("nails", &CrateData::nails).With(Saveable{"nails"});
    }
};

// A small scene to build on, and a crate that can be placed. The scene contains "rock", "hill" with "tree" on it, and "sun",
// which can't be removed.
class LevelTest : public CareerModeTest {
protected:
    explicit LevelTest(const std::string& more = "") {  // further components of the crate
        Files::Replace(folder_ / "props/Test/crate.template",
                       AsBytes("object crate\n  RuntimeEditableEntity\n  CrateData\n" + more));
        Assets::Mount(folder_ / "props");
        BeginAnew();
    }

    static void BeginAnew() {
        Selection::ClearSelection();
        while (auto* entity = Find::First<RuntimeEntityBase>(Inactive::Include)) DestroyNow(&entity->GetObject());
        UndoManager::ClearBuffers();
        Predefine("rock", nullptr, {5, 0, 0});
        auto& hill = RuntimeEditableEntity::CreateEntityGroup(false, nullptr, false);
        hill.SetName(hill.predefinedObjectId = "hill");
        Predefine("tree", &hill.GetTransform(), {0, 3, 0});
        Predefine("sun", nullptr, {0, 90, 0}).dontAllowDelete = true;
    }
    static RuntimeEditableEntity& Predefine(std::string id, Transform* parent, Vec3 position) {
        auto& entity = *SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Test/crate"), parent)
                            .Get<RuntimeEditableEntity>();
        entity.SetName(entity.predefinedObjectId = id);
        entity.GetTransform().SetLocalPosition(position);
        return entity;
    }

    static SceneObject& Place(std::string name, Vec3 position = {}, Transform* parent = nullptr) {
        SceneObject& crate = SceneObjectUtils::InstantiateProp(AssetProxy::FromAddress("Test/crate"), parent);
        crate.SetName(std::move(name));
        crate.GetTransform().SetPosition(position);
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*crate.Get<RuntimeEditableEntity>()));
        return crate;
    }
    static SceneObject* Named(std::string_view name) {
        for (RuntimeEntityBase* entity : SerializationHelper::FindAllEntities())
            if (entity->Name() == name) return &entity->GetObject();
        return nullptr;
    }

    static Bytes Save() { return SceneEditData{SavedEntityCollection::CreateDataFromSceneObjects()}.ToBytes(); }
    template <class T> static void Finish(const Task<T>& task) {
        while (!task.Done()) Frame();
    }
    static void Load(const SceneEditData& level) {
        BeginAnew();
        Finish(level.sceneEntityData.LoadEntitiesToScene());
    }
    static void Load(const Bytes& bytes) { Load(SceneEditData::FromBytes(bytes)); }

    // Returns one line for each object, with everything that a player could notice. Positions are rounded.
    static std::vector<std::string> Listing() {
        const auto rounded = [](Vec3 v) {
            return fmt::format("{},{},{}", RoundToInt(v.x * 20 + 0.123f), RoundToInt(v.y * 20 + 0.123f),
                               RoundToInt(v.z * 20 + 0.123f));
        };
        std::vector<std::string> lines;
        for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
            const Transform& at = entity->GetTransform();
            const auto* link = entity->Get<DeletedObjectLink>();
            PropertyMaps data = SerializationHelper::SaveDataToPropertyMaps(entity->GetObject());
            data.erase(TransformData::kDataGuid);  // the same again, not rounded
            lines.push_back(GetHierarchyPath(at));
            if (link) lines.back() += " stands for " + link->ObjectId();
            else
                lines.back() += fmt::format(" id={} at={} facing={} size={} {}",
                                            entity->Get<RuntimeEditableEntity>()->predefinedObjectId, rounded(at.Position()),
                                            rounded(at.Forward()), rounded(at.WorldScale()), ToJson(data));
        }
        std::ranges::sort(lines);
        return lines;
    }

    static std::vector<std::string> Differences(const std::vector<std::string>& a, const std::vector<std::string>& b) {
        std::vector<std::string> lines;
        std::ranges::set_symmetric_difference(a, b, std::back_inserter(lines));
        return lines;
    }

    std::vector<std::string> complaints_;
    const Subscription listening_ = Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) {
        if (entry.kind != LogKind::Info) complaints_.push_back(entry.message);
    });
};

}  // namespace game
