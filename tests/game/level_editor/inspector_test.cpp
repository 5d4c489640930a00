#include "engine/assets/files.h"
#include "engine/scene/find.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entity_data/look_data.h"
#include "game/editor/entity_data/pose_data.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/inspector/controls/choice_controls.h"
#include "game/editor/inspector/controls/color_control.h"
#include "game/editor/inspector/controls/number_controls.h"
#include "game/editor/inspector/controls/preset_controls.h"
#include "game/editor/inspector/controls/preset_popup.h"
#include "game/editor/inspector/controls/text_controls.h"
#include "game/editor/inspector/inspector_menu.h"
#include "game/editor/viewport/object_selector.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/ui/widgets/text_field.h"
#include "tests/engine/core/logged.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/level_editor/torch_data.h"

using namespace engine;

namespace game {
namespace {

// The editor's inspector, and three torches.
class InspectorTest : public WidgetStage {
protected:
    InspectorTest() {
        UndoManager::ClearBuffers();
        Selection::ClearSelection();
        Assets::Instantiate("RuntimeEditor/inspector");
    }
    ~InspectorTest() override { Selection::ClearSelection(); }

    static TorchData& MakeTorch(std::string name) {
        SceneObject& object = SceneObject::Create(std::move(name));
        object.Add<RuntimeEditableEntity>();
        auto& torch = object.Add<TorchData>();
        torch.shades = Assets::Load<PresetPropertyOptions>("RuntimeEditor/Environment/Grounds");
        return torch;
    }
    static void Select(std::initializer_list<const Component*> torches) {
        std::vector<SceneObject*> objects;
        for (const Component* torch : torches) objects.push_back(&torch->GetObject());
        Selection::SelectObjects(objects);
        Run(0.05);
    }
    template <class T = InspectorMemberControl> static T& Row(std::string_view member) {
        for (T* row : Find::All<T>(Inactive::Include))
            if (row->Name() == member) return *row;
        throw Error("There is no row for " + std::string(member));
    }
    static int UndoAll() {
        int steps = 0;
        for (; UndoManager::CanUndo(); steps++) UndoManager::Undo();
        Frame();
        return steps;
    }

    // A point on the widget for the mouse.
    static Vec2 On(const Component& widget, float share = 0.5f) {
        const auto corners = widget.Get<canvas::RectTransform>()->Corners();
        return Vec2{Lerp(corners[0].x, corners[2].x, share), (corners[0].y + corners[2].y) / 2} - Pixels({});
    }
    void Drag(std::string_view member, float from, float to) {
        const canvas::Slider& slider = *Row<RangeControl>(member).widget->slider;
        Hold(On(slider, from), On(slider, to));
    }
    void LetGo() { Point({}); }
    static void Enter(canvas::InputField& field, std::string text) {
        field.Activate();
        field.Set(std::move(text));
        field.Deactivate();
        Frame();
    }
    void Pick(std::string_view key) {
        Run(0.1);
        Click(On(Row<PresetOptionButton>(key)));
    }

    TorchData &a_ = MakeTorch("a"), &b_ = MakeTorch("b"), &c_ = MakeTorch("c");
};

TEST_F(InspectorTest, ADragOnSeveralObjectsShowsAtOnceAndIsOneStep) {
    b_.range = 1;
    Select({&a_, &b_});
    EXPECT_EQ(Find::All<GroupedContentUI>().size(), 2u);  // one for the name, and one for both torches

    Drag("range", 0.5f, 1);
    EXPECT_EQ(b_.shownRange, 10);
    EXPECT_TRUE(b_.rangeWasChanging);
    EXPECT_FALSE(UndoManager::CanUndo());
    LetGo();
    EXPECT_EQ(a_.inUse, (std::vector{true, false}));
    EXPECT_EQ(c_.range, 5);

    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(a_.shownRange, 5);
    EXPECT_EQ(b_.shownRange, 1);
    EXPECT_EQ(Row<RangeControl>("range").widget->input->Text(), "5.00");
    UndoManager::Redo();
    EXPECT_EQ(b_.range, 10);
}

TEST_F(InspectorTest, ADragBackToItsBeginningLeavesNoStepButEnds) {
    a_.range = 10;
    Select({&a_});
    Drag("range", 0.2f, 1);
    LetGo();
    EXPECT_FALSE(UndoManager::CanUndo());
    EXPECT_EQ(a_.inUse, (std::vector{true, false}));
}

TEST_F(InspectorTest, TypedNumbersAreHeldAndRounded) {
    Select({&a_});
    canvas::InputField& field = *Row<RangeControl>("bulbs").widget->input;
    for (const auto& [typed, held] : {std::pair{"12", 10}, {"8.5", 8}, {" +3 ", 3}, {"1e", 3}, {"", 3}, {"-4", 0}}) {
        Enter(field, typed);
        EXPECT_EQ(a_.bulbs, held) << typed;
        EXPECT_EQ(field.Text(), std::to_string(held));
    }
    EXPECT_EQ(UndoAll(), 4);
}

TEST_F(InspectorTest, MerelyVisitingAFieldChangesNobody) {
    b_.range = 1, b_.label = "other";
    Select({&a_, &b_});
    canvas::InputField& label = *Row<StringInputControl>("label").inputField;
    EXPECT_EQ(label.Text(), "-");
    Click(On(label));
    Click(On(*Row<RangeControl>("range").widget->input));
    Click(On(label));
    label.Set("half typed");
    EXPECT_EQ(b_.label, "half typed");
    Press(Key::Escape);
    Click({});
    EXPECT_EQ(std::tie(a_.label, b_.label, b_.range), std::tuple("torch", "other", 1));
    EXPECT_FALSE(UndoManager::CanUndo());
}

TEST_F(InspectorTest, EachObjectKeepsTheAxisThatWasNotMoved) {
    b_.spread = {2, 3};
    Select({&a_, &b_});
    Enter(*Row<Vector2RangeControl>("spread").widgetX->input, "4");
    EXPECT_EQ(a_.spread, Vec2(4, 1));
    EXPECT_EQ(b_.spread, Vec2(4, 3));
}

TEST_F(InspectorTest, ARowFollowsItsConditionAlsoThroughUndo) {
    Select({&a_, &b_});
    const InspectorControl& range = Row("range");
    Click(On(Row("on")));
    EXPECT_FALSE(range.GetObject().ActiveSelf());
    UndoAll();
    EXPECT_TRUE(range.GetObject().ActiveSelf());

    b_.lit.SetValue(false);  // the row stays, since the other torch still needs it
    Enter(*Row<RangeControl>("range").widget->input, "7");
    EXPECT_EQ(std::pair(a_.range, b_.range), std::pair(7.f, 5.f));
}

TEST_F(InspectorTest, WhatIsTriedInAPopupCountsOnlyWithApply) {
    const Colour32 orange = a_.tint;
    const std::function<void()> waysOut[] = {[&] { Click(On(*Find::First<InspectorPopup>()->cancelButton)); },
                                             [&] { UndoManager::Undo(); }, [&] { Select({&c_}); }};
    Select({&c_});
    Click(On(Row("on")));
    for (const auto& leave : waysOut) {
        a_.inUse.clear();
        Select({&a_, &b_});
        Click(On(Row("tint")));
        EXPECT_TRUE(ObjectSelector::IsSelectionLocked());
        Find::First<ColorPickerPopup>()->onColourChanged.Raise({0, 0.5f, 1});
        EXPECT_EQ(b_.tint, Colour32(0, 128, 255));
        Frame();
        leave();
        EXPECT_EQ(std::tie(b_.tint, b_.bulbs), std::tuple(orange, 2));
        EXPECT_EQ(a_.inUse, (std::vector{true, false}));
        EXPECT_FALSE(Find::First<InspectorPopup>() || ObjectSelector::IsSelectionLocked());
    }

    UndoManager::ClearBuffers();
    Select({&a_, &b_});
    Click(On(Row("shade")));
    Pick("Mud");
    Pick("Sand");
    Click(On(*Find::First<InspectorPopup>()->applyButton));
    EXPECT_EQ(b_.shade, "Sand");
    EXPECT_EQ(Row<InspectorMemberPopupControl>("shade").itemName->text, "Sand");
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(b_.shade, "OutsideTrackB");
}

TEST_F(InspectorTest, AStyleBringsItsValuesAndAnEditMakesItCustom) {
    Files::Replace(folder_ / "styles/bright.template", AsBytes("object bright\n  Tests.TorchData range=9 bulbs=6\n"));
    Assets::Mount(folder_ / "styles");
    a_.styles = static_cast<GameObjectPropertyOptions*>(RecordOf<GameObjectPropertyOptions>().Make());
    a_.styles->Add({"bright", "Bright", false}, {"bright"});
    Select({&a_});
    auto& row = Row<StylePopupControl>("style");
    row.SetValue("bright");
    row.CommitChanges();
    EXPECT_EQ(std::pair(a_.shownRange, a_.bulbs), std::pair(9.f, 6));

    Enter(*Row<RangeControl>("bulbs").widget->input, "1");
    EXPECT_EQ(row.itemName->text, "Custom");
    UndoManager::Undo();
    EXPECT_EQ(a_.style, "bright");
    UndoManager::Undo();
    EXPECT_EQ(std::tie(a_.style, a_.range), std::tuple("dim", 5));
    Destroy(a_.styles.Get());
}

TEST_F(InspectorTest, ChoicesTimesAndButtons) {
    b_.bulbs = 3, b_.aim = {4, 0, 6};
    Select({&a_, &b_});
    Row<ToggleControl>("cold").toggle->Set(true);
    EXPECT_FALSE(b_.warm);
    EXPECT_EQ(Row<EnumControl>("sides").dropdown->Value(), 0b10);
    Row<EnumControl>("sides").dropdown->Set(0b11);
    EXPECT_EQ(int(b_.sides), 2 | 8);
    Row<DropdownPresetControl>("mount").dropdown->Set(1);
    EXPECT_EQ(b_.mount, 1);
    Row<TimeControl>("seconds").widget->slider->Set(0.62f);
    Frame();
    EXPECT_EQ(Row<TimeControl>("seconds").widget->input->Text(), "01:00");
    Enter(*Row<Vector3Control>("aim").vectorY, "2.5");
    EXPECT_EQ(b_.aim, Vec3(4, 2.5f, 6));
    EXPECT_EQ(UndoAll(), 5);
    EXPECT_TRUE(b_.warm && !b_.cold);
    EXPECT_EQ(Row<Vector3Control>("aim").vectorY->Text(), "0");

    const auto buttons = Find::First<DynamicButtonGrid>()->GetAll<InspectorImageButton>(Where::Below);
    ASSERT_EQ(buttons.size(), 2u);  // the least of both
    buttons[1]->button->clicked.Raise();
    EXPECT_EQ(std::pair(a_.pressed, b_.pressed), std::pair(1, 1));
}

TEST_F(InspectorTest, AToggleWithAConditionFollowsItsAmount) {
    Select({&a_});
    const Member& cold = *RecordOf<TorchData>().Find("cold");
    auto& row = ToggleControl::CreateToggleConditionProperty("RuntimeEditor/Inspector/TogglePropertyUI",
                                                             LanguageKey("test_gates", "Gates {0}/{1}"), 4, cold, {},
                                                             *Row("cold").GetTransform().Parent());
    row.conditionText = row.nameText;
    row.enabledObject = &row.GetObject();
    row.RegisterTarget(a_);
    int amount = 0, told = 0;
    row.RegisterIntConditionCallback(a_, [&] { return amount; });
    row.RegisterActionConditionCallback(a_, [&] { told++; });
    for (const int gates : {2, 1}) {
        amount = gates;
        row.SetEnabled(false);
        row.SetEnabled(true);
        EXPECT_EQ(a_.cold, gates > 1);
    }
    row.RequestUpdateDisplay();
    EXPECT_EQ(row.conditionText->text, "Gates <color=yellow>1/4</color>");

    row.toggle->Set(true);
    EXPECT_EQ(told, 1);
    row.OnConditionChanged(false);
    EXPECT_FALSE(a_.cold || row.toggle->interactable);
}

TEST_F(InspectorTest, OneNameRenamesAllAndOneUndoBringsEachBack) {
    Select({&a_, &b_, &c_});
    Enter(*Row<StringInputControl>("m_inspectorName").inputField, "Torch");
    EXPECT_EQ(c_.Name(), "Torch");
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(a_.Name() + b_.Name() + c_.Name(), "abc");
}

TEST_F(InspectorTest, SectionsGoWithTheirLastObjectHoweverThatGoes) {
    Select({&a_, &b_});
    Drag("range", 0.5f, 1);
    DestroyNow(&a_.GetObject());
    Frame();
    LetGo();
    EXPECT_EQ(b_.range, 10);
    DestroyNow(&b_);
    Frame();
    EXPECT_EQ(Find::All<GroupedContentUI>().size(), 1u);
    Select({});
    EXPECT_TRUE(Find::All<InspectorControl>(Inactive::Include).empty());
}

TEST_F(InspectorTest, AComponentThatFailsKeepsNoOtherFromItsTurn) {
    const Logged expected;
    Select({&a_, &b_});
    a_.fails = true;
    Row("range").SetValue(8.f);
    Frame();
    const int tries = a_.applied;
    Run(0.1);
    EXPECT_EQ(b_.shownRange, 8);
    EXPECT_EQ(a_.applied, tries);
    a_.fails = false;
}

TEST_F(InspectorTest, WhatIsEnabledDuringALoadIsAppliedAfterIt) {
    const int before = a_.applied;
    {
        const SerializationHelper::LoadingScope loading;
        for (TorchData* torch : {&a_, &b_}) torch->SetEnabled(false), torch->SetEnabled(true);
        b_.SetEnabled(false);
        Run(0.1);
        EXPECT_EQ(a_.applied, before);
    }
    Frame();
    EXPECT_EQ(std::pair(a_.applied, b_.applied), std::pair(before + 1, before));
}

TEST_F(InspectorTest, TexturedBlocksShareTheirRowsAndAreDrivenOnAsWhatTheyShow) {
    Files::Replace(folder_ / "props/block.template", AsBytes(R"(use Primitives/Cube as=block
  +TextureData m_mainTextures=RuntimeEditor/Environment/Grounds m_transparentMaterial=Primitives/plain
  +TintData mainTargetRenderers=[.]
)"));
    Assets::Mount(folder_ / "props");
    std::vector<TextureData*> blocks;
    for (int i = 0; i < 2; i++) blocks.push_back(&Assets::Instantiate<TextureData>("block"));
    Select({blocks[0], blocks[1]});
    InspectorMemberControl& texture = Row("m_mainTextureKey");
    texture.SetValue("Snow");
    texture.CommitChanges();
    EXPECT_EQ(blocks[1]->GetSurfaceData({}).type, SurfaceType::Snow);

    Row("m_mainTintColor").SetValue(Colour{1, 0, 0, 0});
    Frame();
    EXPECT_EQ(blocks[1]->targetRenderer->Overrides().Get<float>(Property("_Alpha")), 0.1f);
    Click(On(Row("IsVisible")));
    EXPECT_FALSE(blocks[1]->targetRenderer->Enabled());
    EXPECT_FALSE(texture.Get<canvas::Button>()->IsInteractable());
}

TEST_F(InspectorTest, ATypedPoseDoesNotPullBackWhatToolsMoved) {
    auto& pose = a_.GetObject().Add<TransformData>();
    Select({&a_});
    a_.GetTransform().SetPosition({1, 2, 3});
    Enter(*Row<Vector3Control>("m_rotationValue").vectorX, "120");
    EXPECT_EQ(a_.GetTransform().Position(), Vec3(1, 2, 3));
    EXPECT_EQ(pose.Rotation(), Vec3(120, 0, 0));
}

}  // namespace
}  // namespace game
