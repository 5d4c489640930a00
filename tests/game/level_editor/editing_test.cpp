#include "engine/core/random.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/selection_operations.h"
#include "tests/engine/core/logged.h"
#include "tests/game/level_editor/level_fixture.h"

namespace game {
namespace {

using Words = std::vector<std::string>;

// ---- The history without a level

struct Note final : UndoOperation {
    Note(std::string name, Words& log, bool throws = false) : name(std::move(name)), log(log), throws(throws) {}
    std::string ToString() const override { return name; }
    void AddObjects(std::set<ObjectId>&) const override {}
    bool TryUndo() override { return Run("-"); }
    bool TryRedo() override { return Run("+"); }
    bool Run(const char* sign) {
        if (throws) throw Error("broken");
        return log.push_back(sign + name), true;
    }

    std::string name;
    Words& log;
    bool throws;
};

class HistoryTest : public EngineTest {
protected:
    void Push(std::string name, bool throws = false) { UndoManager::PushAction(std::make_shared<Note>(name, log_, throws)); }
    Words log_;
};

TEST_F(HistoryTest, NestedScopesAreOneStepThatIsUndoneBackwards) {
    {
        const auto outer = UndoManager::BeginAggregationScope();
        Push("a");
        const auto inner = UndoManager::BeginAggregationScope();
        Push("b"), Push("c");
    }
    UndoManager::Undo();
    EXPECT_FALSE(UndoManager::CanUndo());
    {
        const auto empty = UndoManager::BeginAggregationScope();
    }
    UndoManager::Redo();
    EXPECT_EQ(log_, (Words{"-c", "-b", "-a", "+a", "+b", "+c"}));

    UndoManager::Undo();
    Push("d");
    EXPECT_FALSE(UndoManager::CanRedo());
}

TEST_F(HistoryTest, AFailureRunsTheRestOfItsStepAndThenCostsTheHistory) {
    const engine::Logged expected;
    Push("earlier");
    {
        const auto step = UndoManager::BeginAggregationScope();
        Push("a"), Push("b", true), Push("c");
    }
    UndoManager::Undo();
    EXPECT_EQ(log_, (Words{"-c", "-a"}));
    EXPECT_FALSE(UndoManager::CanUndo() || UndoManager::CanRedo() || UndoManager::IsOperationInProgress());
}

TEST_F(HistoryTest, NothingIsRecordedDuringAnUndo) {
    Push("a");
    const auto meddler = UndoManager::OnUndoRedo.Add([this] { Push("b"); });
    EXPECT_THROW(UndoManager::Undo(), InvalidOperation);
    EXPECT_FALSE(UndoManager::CanUndo() || UndoManager::IsOperationInProgress());
}

// ---- Edits

class EditingTest : public LevelTest {
protected:
    // Makes one of the changes that players can make, to random objects.
    void EditAtRandom(Random& dice) {
        const auto all = SerializationHelper::FindAllEntities();
        const auto any = [&]() -> SceneObject& { return all[dice.Range(0, int(all.size()))]->GetObject(); };
        const auto somewhere = [&] {
            return Vec3{float(dice.Range(-40, 40)), float(dice.Range(0, 9)), float(dice.Range(-40, 40))};
        };
        SceneObject& object = any();
        Selection::SelectObjects(std::array{&object, &any()});
        const bool isLink = object.Get<DeletedObjectLink>();
        const auto step = UndoManager::BeginAggregationScope();
        switch (dice.Range(0, 10)) {
            case 0:
            case 1: Place(fmt::format("crate #{}", ++made_), somewhere()); break;
            case 2: SelectionOperations::DestroySelectedObjects(); break;
            case 3: SelectionOperations::DuplicateSelectedObjects(); break;
            case 4: SelectionOperations::CreateNamedGroup(fmt::format("group {}", ++made_)); break;
            case 5:
                if (auto* group = any().Get<RuntimeEditableEntity>(); group && group->IsEntityGroup()) {
                    for (const auto& member : std::vector(Selection::Selected().begin(), Selection::Selected().end()))
                        if (member->Get<DeletedObjectLink>()) Selection::RemoveFromSelection(member.Get());
                    SelectionOperations::AddSelectionToGroup(*group);
                }
                break;
            case 6:
                if (!isLink) SceneObjectUtils::RenameObject(&object, fmt::format("name {}", ++made_));
                break;
            case 7:
                if (auto* data = object.Get<CrateData>()) {
                    const auto before = SerializationHelper::SaveDataToPropertyMaps(object);
                    data->weight += 1, data->nails.push_back(somewhere());
                    UndoManager::PushAction(PropertyModificationCommand::TryCreateCommand(
                        object, before, SerializationHelper::SaveDataToPropertyMaps(object)));
                }
                break;
            default:
                const auto before = TransformState::Create(object.GetTransform());
                object.GetTransform().SetPose(somewhere(), Quat::Euler({0, float(dice.Range(-3, 4)) * 90, 0}));
                UndoManager::PushAction(TransformModificationCommand::Create(object, before));
        }
    }

    int made_ = 0;
};

TEST_F(EditingTest, RandomEditsAreUndoneAndRedoneThroughTheSameStates) {
    for (int seed = 1; seed <= 100; seed++) {
        SCOPED_TRACE(seed);
        BeginAnew();
        complaints_.clear();
        Random dice(seed);
        std::vector<Words> states{Listing()};
        Subscription recording = UndoManager::OnBuffersModified.Add([&] { states.push_back(Listing()); });
        for (int edit = 0; edit < 30; edit++) EditAtRandom(dice);
        recording.End();

        for (std::size_t state = states.size() - 1; state-- > 0;) {
            UndoManager::Undo();
            ASSERT_EQ(Listing(), states[state]) << "back at " << state;
        }
        EXPECT_FALSE(UndoManager::CanUndo());
        for (std::size_t state = 1; state < states.size(); state++) {
            UndoManager::Redo();
            ASSERT_EQ(Listing(), states[state]) << "again at " << state;
        }
        ASSERT_EQ(complaints_, Words());
    }
}

TEST_F(EditingTest, ALevelOfRandomEditsIsTheSameAfterSavingAndLoading) {
    for (int seed = 1; seed <= 200; seed++) {
        SCOPED_TRACE(seed);
        BeginAnew();
        Random dice(seed);
        for (int edit = 0; edit < 30; edit++) EditAtRandom(dice);
        const auto edited = Listing();
        Load(Save());
        ASSERT_EQ(Listing(), edited);
    }
}

TEST_F(EditingTest, DeletingAGroupRescuesWhatIsProtectedAndLeavesLinksForTheScenesOwn) {
    Selection::SelectObjects(std::array{Named("sun"), Named("rock"), &Place("crate")});
    SelectionOperations::CreateNamedGroup("all");
    Named("crate")->SetActive(false);
    SelectionOperations::DestroySelectedObjects();
    EXPECT_FALSE(Named("crate") || Named("all"));
    EXPECT_TRUE(Near(Named("sun")->GetTransform().Position(), {0, 90, 0}));
    EXPECT_TRUE(Named("rock")->Get<DeletedObjectLink>());

    UndoManager::Undo();
    for (const char* name : {"sun", "rock", "crate"}) EXPECT_EQ(Named(name)->GetTransform().Parent()->Name(), "all") << name;
}

TEST_F(EditingTest, AComponentThatAnObjectGotLaterComesBackWithIt) {
    RestorableComponentRegistry::Register("crate", RecordOf<CrateData>());
    Named("hill")->Add<CrateData>().label = "script 7";
    SceneObjectUtils::DestroyObject(Named("hill"), false);
    UndoManager::Undo();
    ASSERT_TRUE(Named("hill")->Get<CrateData>());
    EXPECT_EQ(Named("hill")->Get<CrateData>()->label, "script 7");
}

TEST(NamesOfObjects, KeepLettersDigitsAndSpacesOfAnyScript) {
    for (const auto& [typed, kept] :
         {std::pair("Big #1 ramp!", "Big 1 ramp"), {"قفزة_٣-b", "قفزة_٣-b"}, {"<b>../", "b"}, {"a\xff\xc3", "a"}})
        EXPECT_EQ(SceneObjectUtils::SanitizeName(typed), kept);
}

TEST_F(EditingTest, WhatIsHeldBackArrivesAtTheEndWithTheMovesOfAnEntityAsOne) {
    using namespace RuntimeEditorEvents;
    Words heard;
    const auto moved = OnEntityTransformChanged.Add([&](EntityRef entity, const EntityTransformChangedEventArgs& move) {
        heard.push_back(fmt::format("{} {}>{}", entity->Name(), move.previous.position.x, move.current.position.x));
        const auto again = DeferCallbacks();
        NotifyEntityRenamed(entity);
    });
    const auto renamed = OnEntityRenamed.Add([&](EntityRef) { heard.push_back("renamed"); });
    const auto any = OnAnyEntityTransformChanged.Add([&] { heard.push_back("any"); });
    const auto move = [](const char* name, float from, float to) {
        NotifyEntityTransformChanged(EntityTransformChangeData{
            Named(name)->Get<RuntimeEntityBase>(), {{}, {from, 0, 0}, {}, {}}, {{}, {to, 0, 0}, {}, {}}});
    };
    auto outer = DeferCallbacks();
    {
        const auto inner = DeferCallbacks();
        move("rock", 1, 2), move("sun", 7, 8), move("rock", 2, 3);
    }
    EXPECT_EQ(heard, Words());
    outer.Dispose();
    EXPECT_EQ(heard, (Words{"sun 7>8", "renamed", "rock 1>3", "renamed", "any"}));
}

}  // namespace
}  // namespace game
