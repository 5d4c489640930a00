#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/entities/selection_operations.h"
#include "game/framework/saving/missing_prop.h"
#include "tests/engine/core/logged.h"
#include "tests/game/level_editor/level_fixture.h"

namespace game {
namespace {

class SavedLevelTest : public LevelTest {
protected:
    static void Build() {
        Random dice(3);
        auto& group = RuntimeEditableEntity::CreateEntityGroup(true, nullptr, false);
        group.GetTransform().SetPose({7, 1, -3}, Quat::Euler({0, 33.3f, 0}));
        for (int i = 0; i < 12; i++) {
            SceneObject& crate =
                Place("crate " + std::to_string(i), dice.InSphere() * 90, i % 2 ? &group.GetTransform() : nullptr);
            crate.GetTransform().SetEulerAngles(dice.InSphere() * 180);
            crate.GetTransform().SetLocalScale(Vec3::One() + dice.InSphere() / 2);
            crate.Get<CrateData>()->weight = dice.Range(0.f, 9.f);
            crate.Get<CrateData>()->nails = {dice.OnSphere(), dice.OnSphere()};
        }
        Named("rock")->GetTransform().SetParent(&group.GetTransform(), Keep::World);
        SceneObjectUtils::DestroyObject(Named("hill"), false);
    }

    static SavedEntity Prop(std::string path, std::string name, int parent = -1, PropertyMaps maps = {}) {
        auto record = std::make_shared<PropEntityRestorationData>();
        record->assetProxy.assetResourcePath = std::move(path);
        record->objectName = std::move(name);
        return {parent, "", {}, record, std::move(maps)};
    }
    static void LoadRecords(std::vector<SavedEntity> records) { Load(SceneEditData{{std::move(records)}}.ToBytes()); }
};

TEST_F(SavedLevelTest, SurvivesToTheLastBitInBothForms) {
    Build();
    const auto built = Listing();
    const Bytes saved = Save();
    Load(saved);
    EXPECT_EQ(Listing(), built);
    EXPECT_EQ(Save(), saved);

    const std::string json = ToJson(SceneEditData::FromBytes(saved));
    Load(SceneEditData::FromBytes(AsBytes(json)));
    EXPECT_EQ(Save(), saved);
}

TEST_F(SavedLevelTest, ADeletedObjectOfTheSceneCanStillBeBroughtBackAfterALoad) {
    Place("nest", {0, 5, 0}, &Named("hill")->GetTransform());
    const auto whole = Listing();
    SceneObjectUtils::DestroyObject(Named("hill"), false);
    Load(Save());
    EXPECT_FALSE(Named("tree"));
    Selection::SelectObject(Named("hill"));
    SelectionOperations::RestoreSelectedDeletedObjects();
    EXPECT_EQ(Listing(), whole);
}

TEST_F(SavedLevelTest, APropThatThisGameLacksIsSavedAgainAsItCame) {
    const engine::Logged expected;
    const PropertyMaps data{{"rocket", {{"thrust", 9.5f}}}};
    LoadRecords({Prop("Props/of/next/year", "rocket", -1, data), Prop("Test/crate", "cargo", 0)});
    ASSERT_TRUE(Named("rocket")->Get<MissingProp>());
    const auto again = SceneEditData::FromBytes(Save()).sceneEntityData.entities;
    const auto rocket =
        std::ranges::find_if(again, [&](const SavedEntity& saved) { return saved.propertyMaps.contains("rocket"); });
    ASSERT_NE(rocket, again.end());
    EXPECT_EQ(rocket->propertyMaps.at("rocket"), data.at("rocket"));
    EXPECT_EQ(ToJson(rocket->data), ToJson(Prop("Props/of/next/year", "rocket", -1, data).data));
    EXPECT_EQ(again.back().parentIndex, rocket - again.begin());
}

TEST_F(SavedLevelTest, AFileCannotMakeWhatIsNoProp) {
    const engine::Logged expected;
    LoadRecords({Prop("RuntimeSceneEditor", "a"), Prop("UI/ui_pause", "b"), Prop("../../etc/passwd", "c")});
    for (const char* name : {"a", "b", "c"}) EXPECT_TRUE(Named(name)->Get<MissingProp>()) << name;
}

TEST_F(SavedLevelTest, ABadRecordCostsOnlyItself) {
    const engine::Logged expected;
    LoadRecords({Prop("Test/crate", "wrong kind", -1, {{"crate", {{"weight", "heavy"}, {"label", "kept"}}}}),
                 Prop("Test/crate", "chokes", -1, {{"crate", {{"label", "poison"}}}}),
                 {-1, "gone from the scene", {}, nullptr, {}},
                 {},
                 Prop("Test/crate", "own parent", 4),
                 Prop("Test/crate", "orphan", 2),
                 Prop("Test/crate", "of old", 0, {{"box", {{"mass", 7.f}}}})});
    EXPECT_EQ(Named("wrong kind")->Get<CrateData>()->weight, 1);
    EXPECT_EQ(Named("wrong kind")->Get<CrateData>()->label, "kept");
    EXPECT_FALSE(Named("own parent")->GetTransform().Parent() || Named("orphan")->GetTransform().Parent());
    EXPECT_EQ(Named("of old")->GetTransform().Parent()->Name(), "wrong kind");
    EXPECT_EQ(Named("of old")->Get<CrateData>()->weight, 7);
    EXPECT_FALSE(SerializationHelper::IsLoading());
}

TEST_F(SavedLevelTest, AChainOfParentsIsCutBeforeItExhaustsTheStack) {
    std::vector<SavedEntity> chain;
    for (int i = 0; i < 1000; i++) chain.push_back(Prop("Test/crate", "link", i - 1));
    LoadRecords(chain);
    EXPECT_LE(GetHierarchyDepth(SerializationHelper::FindAllEntities().back()->GetTransform()), 100);
}

TEST_F(SavedLevelTest, WhatItsPropsConsistOfHasALimit) {
    const engine::Logged expected;
    LoadRecords(std::vector<SavedEntity>(50'000, Prop("Test/crate", "crate")));
    EXPECT_LT(SerializationHelper::FindAllEntities().size(), 10u);
}

// A file with thousands of things in one place has only 12 KB, but physics would need a record for each of ten million
// pairs.
TEST_F(SavedLevelTest, OfAHeapInOnePlaceSomeThingsAreLooseAndTheOthersStandFirm) {
    const auto looseOf = [](std::size_t count) {
        BeginAnew();
        LoadRecords(std::vector<SavedEntity>(count, Prop("Props/Obstacles/cone", "cone")));
        DynamicPropResetter::InvokeResetAll(true);
        Run(0.1);
        const auto props = Find::All<DynamicPropResetter>();
        EXPECT_EQ(props.size(), count);
        return std::ranges::count_if(props, [](const auto* prop) { return !prop->template Get<Body>()->Kinematic(); });
    };
    EXPECT_EQ(looseOf(50), 50);
    EXPECT_LT(looseOf(1000), 100);
    EXPECT_EQ(looseOf(50), 50);  // things that were removed don't count any more
}

TEST_F(SavedLevelTest, ScalesAndNumbersOfStrangersAreHeldToMeasure) {
    SavedEntity crate = Prop("Test/crate", "crate", -1, {{"crate", {{"weight", -3e38f}}}});
    crate.data->localScale = {-3e38f, 5e6f, 2};
    LoadRecords({crate});
    EXPECT_EQ(Named("crate")->GetTransform().LocalScale(), (Vec3{1, 1000, 2}));
    EXPECT_EQ(Named("crate")->Get<CrateData>()->weight, 1);
}

TEST_F(SavedLevelTest, DamagedFilesAreRefusedOrLoadedButDoNoHarm) {
    const engine::Logged expected;
    Build();
    const Bytes whole = Save();
    Random dice(1);
    int refused = 0, loaded = 0;
    for (int round = 0; round < 400; round++) {
        Bytes damaged = whole;
        if (round % 4 == 0) damaged.resize(dice.Range(0, int(whole.size())));
        else
            for (int hit = 0; hit < round % 4; hit++)
                damaged[dice.Range(0, int(whole.size()))] = Bytes::value_type(dice.Range(0, 256));
        try {
            Load(damaged);
            loaded++;
            Save();
            EXPECT_TRUE(Find::First<RuntimeEditableEntity>()) << round;
        } catch (const FormatError&) {
            refused++;
        }
    }
    EXPECT_GT(refused, 100);
    EXPECT_GT(loaded, 50);
}

TEST_F(SavedLevelTest, SimilarityFallsWithWhatWasChangedOrAdded) {
    const auto level = [] { return SceneEditData::FromBytes(Save()); };
    const SceneEditData original = level();
    EXPECT_EQ(level().CalculateSimilarityTo(original), 1);
    Named("rock")->GetTransform().SetPosition({1, 2, 3});
    EXPECT_EQ(level().CalculateSimilarityTo(original), 0.75f);
    for (int i = 0; i < 4; i++) Place("more");
    EXPECT_EQ(level().CalculateSimilarityTo(original), 0.375f);
    EXPECT_EQ(original.CalculateSimilarityTo({}), 0);
}

}  // namespace
}  // namespace game
