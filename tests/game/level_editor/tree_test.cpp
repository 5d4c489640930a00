#include "game/editor/trees/runtime_entity_tree_ui.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "tests/game/level_editor/viewport_fixture.h"

namespace game {
namespace {

using Texts = std::vector<std::string>;

// The tree contains only the test's objects: apple, and the group Basket with pear and plum.
class TreeTest : public ViewportTest {
protected:
    TreeTest() {
        tree_.ClearItems();
        Fruit("apple", 0);
        const Ref<SceneObject> members[] = {&Fruit("pear", 6), &Fruit("plum", 12)};
        Grouping::CreateGroup(members, "Basket");
        Select({});
        UndoManager::ClearBuffers();
        ClickOn("tab_objects");
    }
    static SceneObject& Fruit(std::string_view name, float x) {
        SceneObject& fruit = Put(kCrate, {x, 0, -20});
        SceneObjectUtils::RenameObject(&fruit, name, false);
        return fruit;
    }
    Texts Lines() {
        Run(0.05);
        Texts lines;
        for (const TreeView::Line& line : tree_.treeView->Lines())
            lines.push_back(std::string(std::size_t(line.depth), ' ') + line.item->GetObject()->Name() +
                            (line.item->selected ? "*" : ""));
        return lines;
    }
    void Search(std::string text) { tree_.filterCollection->Get<canvas::InputField>(Where::Below)->Set(std::move(text)); }
    Vec2 Row(std::string_view name) {
        for (const auto* row : Find::All<ObjectTreeListItem>())
            if (row->text->text.contains(name)) return Flat(row->text->GetTransform().Position());
        throw Error("There is no row " + std::string(name));
    }

    RuntimeEntityTreeUI& tree_ = *Find::First<RuntimeEntityTreeUI>();
};

TEST_F(TreeTest, FollowsTheSelectionAndLeadsIt) {
    EXPECT_EQ(Lines(), (Texts{"apple", "Basket"}));
    Select({Named("plum")});
    EXPECT_EQ(Lines(), (Texts{"apple", "Basket", " pear", " plum*"}));

    ClickOn(Row("apple"));
    EXPECT_LT(Distance(Seen(Middle(*Named("apple"))), ScreenSize() / 2), 30) << "it was small, so the camera went there";
    HoldKeys({Key::LeftCtrl}), ClickOn(Row("plum"));
    EXPECT_EQ(Lines(), (Texts{"apple*", "Basket", " pear", " plum*"}));
    HoldKeys({Key::LeftShift}), ClickOn(Row("pear"));
    EXPECT_EQ(Lines(), (Texts{"apple", "Basket", " pear*", " plum*"}));
}

TEST_F(TreeTest, AMatchShowsAllAboveAndBelowIt) {
    Search("plu");
    EXPECT_EQ(Lines(), (Texts{"Basket", " plum"}));
    Search("bask");
    EXPECT_EQ(Lines(), (Texts{"Basket", " pear", " plum"}));
    SceneObjectUtils::RenameObject(Named("apple"), "basketball");
    EXPECT_EQ(Lines(), (Texts{"basketball", "Basket", " pear", " plum"}));
}

TEST_F(TreeTest, DropsMoveIntoAndOutOfGroups) {
    DragMouse(Row("apple"), Row("Basket"));
    EXPECT_EQ(Lines(), (Texts{"Basket", " pear", " plum", " apple"}));
    EXPECT_TRUE(IsNear(Named("apple")->GetTransform().Position(), {0, 0, -20}));
    EXPECT_TRUE(IsNear(Named("Basket")->GetTransform().Position(), {6, 0, -20}));

    DragMouse(Row("Basket"), Row("plum"));
    EXPECT_FALSE(Shows("Group")) << "nothing goes into itself";

    Named("plum")->Get<RuntimeEditableEntity>()->dontAllowReparent = true;
    Select({Named("pear"), Named("plum")});
    DragMouse(Row("pear"), Row("apple") - Vec2{0, 100});
    EXPECT_EQ(Lines(), (Texts{"Basket", " plum*", " apple", "pear*"}));
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_EQ(Named("apple")->GetTransform().Parent(), nullptr);
}

TEST_F(TreeTest, AGroupThatWasCarriedAndThenCentredIsUndoneExactly) {
    Named("plum")->GetTransform().SetPosition({30, 4, -20});  // its origin isn't in its middle any more
    Select({Named("Basket")});
    DragMouse(Control("handle_carry"), Control("handle_carry") + Vec2{-100, -50});
    EXPECT_NEAR(Named("pear")->GetTransform().Position().y, 0, 0.05);
    DragMouse(Row("apple"), Row("Basket"));
    const Vec3 carried = Named("plum")->GetTransform().Position();

    EXPECT_EQ(UndoAll(), 2);
    EXPECT_TRUE(IsNear(Named("plum")->GetTransform().Position(), {30, 4, -20}));
    UndoManager::Redo(), UndoManager::Redo();
    EXPECT_TRUE(IsNear(Named("plum")->GetTransform().Position(), carried));
}

TEST_F(TreeTest, ADropOnAPropAsksForAGroup) {
    Fruit("fig", 20), Lines();
    DragMouse(Row("fig"), Row("apple"));
    Answer("New Group"), Answer("Create");
    EXPECT_EQ(Lines(), (Texts{"Basket", "Group*", " apple", " fig"}));
    EXPECT_EQ(UndoAll(), 1);

    Lines();
    DragMouse(Row("fig"), Row("apple"));
    Answer("Existing Group"), Answer("Basket");
    EXPECT_EQ(Named("Basket")->GetTransform().Children().size(), 4u);
    EXPECT_EQ(UndoAll(), 1);
}

TEST_F(TreeTest, WhatCameWithTheSceneIsSwitchedOffInItsPlace) {
    Named("apple")->Get<RuntimeEditableEntity>()->predefinedObjectId = "apple";
    Select({Named("apple")});
    for (const bool deleted : {true, false}) {
        ClickOn("present");
        EXPECT_EQ(Lines().size(), 2u);
        EXPECT_EQ(bool(tree_.treeView->Lines()[0].item->As<DeletedObjectLink>()), deleted);
        EXPECT_TRUE(tree_.treeView->Lines()[0].item->selected);
    }
}

TEST_F(TreeTest, CanListOnlyWhatIsInView) {
    Named("plum")->GetTransform().SetPosition({0, 0, -200});
    Named("apple")->GetTransform().SetPosition(ViewCamera::Active()->FromScreen({100, 300, 50}));  // hidden by the panel
    tree_.visibleOnlyToggle->Set(true);
    EXPECT_EQ(Lines(), (Texts{"Basket", " pear"}));
    ClickOn("tab_props"), ClickOn("tab_objects");
    EXPECT_EQ(Lines(), (Texts{"apple", "Basket", " pear", " plum"}));
    EXPECT_FALSE(tree_.visibleOnlyToggle->On());
}

TEST_F(TreeTest, ALongListHasFewRowsAndScrollsToTheSelection) {
    for (int i = 0; i < 200; i++) Fruit(fmt::format("berry {}", i), 0);
    Select({Named("berry 150")});
    EXPECT_LT(Find::All<ObjectTreeListItem>().size(), 30u);
    EXPECT_TRUE(tree_.treeView->Get<canvas::ScrollView>()->viewport->Contains(Row("berry 150"), nullptr));
}

}  // namespace
}  // namespace game
