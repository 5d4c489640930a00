#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/core/time_scale.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

static const auto& Entries() { return Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list; }

// This prop has no effect any more, but older levels contain it.
static constexpr std::string_view kNoLongerOffered = "Props/Zones/score.prop";

TEST_F(PropsTest, TheCatalogueListsEveryRecipeWithAPictureAndAGroup) {
    std::set<std::string> listed, recipes;
    for (const auto& entry : Entries()) {
        listed.insert(entry->asset.TemplatePath() + ".prop");
        EXPECT_TRUE(entry->IsValid() && entry->group && entry->LoadPreviewImage().Resource()) << entry->DisplayName();
    }
    for (const std::string& name : Assets::Names("Props/"))
        if (name.ends_with(".prop") && name != kNoLongerOffered) recipes.insert(name);
    EXPECT_EQ(listed, recipes);
}

// Changes every saved number, switch and colour.
static void Disturb(SceneObject& prop) {
    PropertyMaps maps = SerializationHelper::SaveDataToPropertyMaps(prop);
    for (auto& [data, map] : maps)
        for (auto& [key, value] : map) {
            if (const float* number = value.As<float>()) value = *number + 0.125f;
            else if (const bool* on = value.As<bool>(); on && key != "generationSuccessful") value = !*on;
            else if (value.As<Colour>()) value = Colour{0.25f, 0.5f, 0.75f};
        }
    SerializationHelper::LoadDataFromPropertyMaps(prop, maps);
}

TEST_F(PropsTest, EveryPropComesBackFromALevelFileAsItWasSaved) {
    Logged logged(false);
    std::map<std::string, std::pair<Vec3, PropertyMaps>> saved;
    for (const auto& entry : Entries()) {
        SceneObject& prop = SceneObjectUtils::InstantiateProp(entry->asset);
        prop.SetName(entry->DisplayName());
        prop.GetTransform().SetPosition({float(saved.size() % 12) * 150, 3, float(saved.size() / 12) * 150});
        Disturb(prop);
        EXPECT_TRUE(
            saved.try_emplace(prop.Name(), prop.GetTransform().Position(), SerializationHelper::SaveDataToPropertyMaps(prop))
                .second)
            << prop.Name();
    }
    const auto editing = Timescale::Set(0);
    const Bytes file = SceneEditData{SavedEntityCollection::CreateDataFromSceneObjects()}.ToBytes();
    for (RuntimeEditableEntity* prop : Find::All<RuntimeEditableEntity>()) Destroy(&prop->GetObject());
    Frame();

    const SceneEditData level = SceneEditData::FromBytes(file);
    const Task<> load = level.sceneEntityData.LoadEntitiesToScene();
    while (!load.Done()) Frame();
    Run(0.1);
    EXPECT_EQ(Find::All<RuntimeEditableEntity>().size(), saved.size());
    for (const RuntimeEditableEntity* prop : Find::All<RuntimeEditableEntity>()) {
        const auto& [place, maps] = saved.at(prop->Name());
        EXPECT_EQ(prop->GetTransform().Position(), place) << prop->Name();
        for (const auto& [data, map] : SerializationHelper::SaveDataToPropertyMaps(prop->GetObject()))
            for (const auto& [key, value] : map)
                EXPECT_TRUE(key == "points" || value == maps.at(data).at(key)) << prop->Name() << " " << key;
    }
    EXPECT_EQ(logged.messages, "");
}

// Things that a prop creates for itself, such as a car's simplified mesh, must not be copied in addition.
TEST_F(PropsTest, ACopyOfAPropConsistsOfAsMuch) {
    const auto editing = Timescale::Set(0);
    const auto parts = [](const SceneObject& prop) {
        std::map<std::string_view, int> count;
        for (const Component* part : prop.GetAll<Component>(Where::Below, Inactive::Include))
            count[RecordOf(*part).Name()]++;
        return count;
    };
    for (const auto& entry : Entries()) {
        if (entry->DisplayName() == "Storm Clouds") continue;  // creates a random number of clouds
        SceneObject& prop = SceneObjectUtils::InstantiateProp(entry->asset);
        Frame(), Frame();
        SceneObject& copy = *prop.Get<RuntimeEditableEntity>()->DuplicateEntity();
        Frame(), Frame();
        EXPECT_EQ(parts(copy), parts(prop)) << entry->DisplayName();
        Destroy(&prop), Destroy(&copy);
    }
}

}  // namespace game
