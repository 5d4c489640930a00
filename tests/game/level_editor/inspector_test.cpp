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

    // With the mouse.
    static Vec2 On(const Component& widget, float share = 0.5f) {
        const auto corners = widget.Get<canvas::RectTransform>()->Corners();
        return Vec2{Lerp(corners[0].x, corners[2].x, share), (corners[0].y + corners[2].y) / 2} - Pixels({});
    }
    void Drag(std::string_view member, float from, float to) {
        const canvas::Slider& slider = *Row<RangeControl>(member).m_widget->m_slider;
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

    TorchData &a = MakeTorch("a"), &b = MakeTorch("b"), &c = MakeTorch("c");
};

TEST_F(InspectorTest, ADragOnSeveralObjectsShowsAtOnceAndIsOneStep) {
    b.range = 1;
    Select({&a, &b});
    EXPECT_EQ(Find::All<GroupedContentUI>().size(), 2u);  // the name, and one for both torches

    Drag("range", 0.5f, 1);
    EXPECT_EQ(b.shownRange, 10);
    EXPECT_TRUE(b.rangeWasChanging);
    EXPECT_FALSE(UndoManager::CanUndo());
    LetGo();
    EXPECT_EQ(a.inUse, (std::vector{true, false}));
    EXPECT_EQ(c.range, 5);

    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(a.shownRange, 5);
    EXPECT_EQ(b.shownRange, 1);
    EXPECT_EQ(Row<RangeControl>("range").m_widget->m_input->Text(), "5.00");
    UndoManager::Redo();
    EXPECT_EQ(b.range, 10);
}

TEST_F(InspectorTest, ADragBackToItsBeginningLeavesNoStepButEnds) {
    a.range = 10;
    Select({&a});
    Drag("range", 0.2f, 1);
    LetGo();
    EXPECT_FALSE(UndoManager::CanUndo());
    EXPECT_EQ(a.inUse, (std::vector{true, false}));
}

TEST_F(InspectorTest, TypedNumbersAreHeldAndRounded) {
    Select({&a});
    canvas::InputField& field = *Row<RangeControl>("bulbs").m_widget->m_input;
    for (const auto& [typed, held] : {std::pair{"12", 10}, {"8.5", 8}, {" +3 ", 3}, {"1e", 3}, {"", 3}, {"-4", 0}}) {
        Enter(field, typed);
        EXPECT_EQ(a.bulbs, held) << typed;
        EXPECT_EQ(field.Text(), std::to_string(held));
    }
    EXPECT_EQ(UndoAll(), 4);
}

TEST_F(InspectorTest, MerelyVisitingAFieldChangesNobody) {
    b.range = 1, b.label = "other";
    Select({&a, &b});
    canvas::InputField& label = *Row<StringInputControl>("label").m_inputField;
    EXPECT_EQ(label.Text(), "-");
    Click(On(label));
    Click(On(*Row<RangeControl>("range").m_widget->m_input));
    Click(On(label));
    label.Set("half typed");
    EXPECT_EQ(b.label, "half typed");
    Press(Key::Escape);
    Click({});
    EXPECT_EQ(std::tie(a.label, b.label, b.range), std::tuple("torch", "other", 1));
    EXPECT_FALSE(UndoManager::CanUndo());
}

TEST_F(InspectorTest, EachObjectKeepsTheAxisThatWasNotMoved) {
    b.spread = {2, 3};
    Select({&a, &b});
    Enter(*Row<Vector2RangeControl>("spread").m_widgetX->m_input, "4");
    EXPECT_EQ(a.spread, Vec2(4, 1));
    EXPECT_EQ(b.spread, Vec2(4, 3));
}

TEST_F(InspectorTest, ARowFollowsItsConditionAlsoThroughUndo) {
    Select({&a, &b});
    const InspectorControl& range = Row("range");
    Click(On(Row("on")));
    EXPECT_FALSE(range.GetObject().ActiveSelf());
    UndoAll();
    EXPECT_TRUE(range.GetObject().ActiveSelf());

    b.lit.SetValue(false);  // the row goes on for the other one
    Enter(*Row<RangeControl>("range").m_widget->m_input, "7");
    EXPECT_EQ(std::pair(a.range, b.range), std::pair(7.f, 5.f));
}

TEST_F(InspectorTest, WhatIsTriedInAPopupCountsOnlyWithApply) {
    const Colour32 orange = a.tint;
    const std::function<void()> waysOut[] = {[&] { Click(On(*Find::First<InspectorPopup>()->m_cancelButton)); },
                                             [&] { UndoManager::Undo(); }, [&] { Select({&c}); }};
    Select({&c});
    Click(On(Row("on")));
    for (const auto& leave : waysOut) {
        a.inUse.clear();
        Select({&a, &b});
        Click(On(Row("tint")));
        EXPECT_TRUE(ObjectSelector::IsSelectionLocked());
        Find::First<ColorPickerPopup>()->OnColourChanged.Raise({0, 0.5f, 1});
        EXPECT_EQ(b.tint, Colour32(0, 128, 255));
        Frame();
        leave();
        EXPECT_EQ(std::tie(b.tint, b.bulbs), std::tuple(orange, 2));
        EXPECT_EQ(a.inUse, (std::vector{true, false}));
        EXPECT_FALSE(Find::First<InspectorPopup>() || ObjectSelector::IsSelectionLocked());
    }

    UndoManager::ClearBuffers();
    Select({&a, &b});
    Click(On(Row("shade")));
    Pick("Mud");
    Pick("Sand");
    Click(On(*Find::First<InspectorPopup>()->m_applyButton));
    EXPECT_EQ(b.shade, "Sand");
    EXPECT_EQ(Row<InspectorMemberPopupControl>("shade").m_itemName->text, "Sand");
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(b.shade, "OutsideTrackB");
}

TEST_F(InspectorTest, AStyleBringsItsValuesAndAnEditMakesItCustom) {
    Files::Replace(folder / "styles/bright.template", AsBytes("object bright\n  Tests.TorchData range=9 bulbs=6\n"));
    Assets::Mount(folder / "styles");
    a.styles = static_cast<GameObjectPropertyOptions*>(RecordOf<GameObjectPropertyOptions>().Make());
    a.styles->Add({"bright", "Bright", false}, {"bright"});
    Select({&a});
    auto& row = Row<StylePopupControl>("style");
    row.SetValue("bright");
    row.CommitChanges();
    EXPECT_EQ(std::pair(a.shownRange, a.bulbs), std::pair(9.f, 6));

    Enter(*Row<RangeControl>("bulbs").m_widget->m_input, "1");
    EXPECT_EQ(row.m_itemName->text, "Custom");
    UndoManager::Undo();
    EXPECT_EQ(a.style, "bright");
    UndoManager::Undo();
    EXPECT_EQ(std::tie(a.style, a.range), std::tuple("dim", 5));
    Destroy(a.styles.Get());
}

TEST_F(InspectorTest, ChoicesTimesAndButtons) {
    b.bulbs = 3;
    Select({&a, &b});
    Row<ToggleControl>("cold").m_toggle->Set(true);
    EXPECT_FALSE(b.warm);
    EXPECT_EQ(Row<EnumControl>("sides").m_dropdown->Value(), 0b10);
    Row<EnumControl>("sides").m_dropdown->Set(0b11);
    EXPECT_EQ(int(b.sides), 2 | 8);
    Row<DropdownPresetControl>("mount").m_dropdown->Set(1);
    EXPECT_EQ(b.mount, 1);
    Row<TimeControl>("seconds").m_widget->m_slider->Set(0.62f);
    Frame();
    EXPECT_EQ(Row<TimeControl>("seconds").m_widget->m_input->Text(), "01:00");
    Enter(*Row<Vector3Control>("aim").vectorY, "2.5");
    EXPECT_EQ(b.aim, Vec3(0, 2.5f, 0));
    EXPECT_EQ(UndoAll(), 5);
    EXPECT_TRUE(b.warm && !b.cold);
    EXPECT_EQ(Row<Vector3Control>("aim").vectorY->Text(), "0");

    const auto buttons = Find::First<DynamicButtonGrid>()->GetAll<InspectorImageButton>(Where::Below);
    ASSERT_EQ(buttons.size(), 2u);  // the least of both
    buttons[1]->Button->clicked.Raise();
    EXPECT_EQ(std::pair(a.pressed, b.pressed), std::pair(1, 1));
}

TEST_F(InspectorTest, AToggleWithAConditionFollowsItsAmount) {
    Select({&a});
    const Member& cold = *RecordOf<TorchData>().Find("cold");
    auto& row = ToggleControl::CreateToggleConditionProperty("RuntimeEditor/Inspector/TogglePropertyUI",
                                                             LanguageKey("test_gates", "Gates {0}/{1}"), 4, cold, {},
                                                             *Row("cold").GetTransform().Parent());
    row.m_conditionText = row.m_nameText;
    row.m_EnabledObject = &row.GetObject();
    row.RegisterTarget(a);
    int amount = 0, told = 0;
    row.RegisterIntConditionCallback(a, [&] { return amount; });
    row.RegisterActionConditionCallback(a, [&] { told++; });
    for (const int gates : {2, 1}) {
        amount = gates;
        row.SetEnabled(false);
        row.SetEnabled(true);
        EXPECT_EQ(a.cold, gates > 1);
    }
    row.RequestUpdateDisplay();
    EXPECT_EQ(row.m_conditionText->text, "Gates <color=yellow>1/4</color>");

    row.m_toggle->Set(true);
    EXPECT_EQ(told, 1);
    row.OnConditionChanged(false);
    EXPECT_FALSE(a.cold || row.m_toggle->interactable);
}

TEST_F(InspectorTest, OneNameRenamesAllAndOneUndoBringsEachBack) {
    Select({&a, &b, &c});
    Enter(*Row<StringInputControl>("m_inspectorName").m_inputField, "Torch");
    EXPECT_EQ(c.Name(), "Torch");
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(a.Name() + b.Name() + c.Name(), "abc");
}

TEST_F(InspectorTest, SectionsGoWithTheirLastObjectHoweverThatGoes) {
    Select({&a, &b});
    Drag("range", 0.5f, 1);
    DestroyNow(&a.GetObject());
    Frame();
    LetGo();
    EXPECT_EQ(b.range, 10);
    DestroyNow(&b);
    Frame();
    EXPECT_EQ(Find::All<GroupedContentUI>().size(), 1u);
    Select({});
    EXPECT_TRUE(Find::All<InspectorControl>(Inactive::Include).empty());
}

TEST_F(InspectorTest, AComponentThatFailsKeepsNoOtherFromItsTurn) {
    Select({&a, &b});
    a.fails = true;
    Row("range").SetValue(8.f);
    Frame();
    const int tries = a.applied;
    Run(0.1);
    EXPECT_EQ(b.shownRange, 8);
    EXPECT_EQ(a.applied, tries);
    a.fails = false;
}

TEST_F(InspectorTest, WhatIsEnabledDuringALoadIsAppliedAfterIt) {
    const int before = a.applied;
    {
        const SerializationHelper::LoadingScope loading;
        for (TorchData* torch : {&a, &b}) torch->SetEnabled(false), torch->SetEnabled(true);
        b.SetEnabled(false);
        Run(0.1);
        EXPECT_EQ(a.applied, before);
    }
    Frame();
    EXPECT_EQ(std::pair(a.applied, b.applied), std::pair(before + 1, before));
}

TEST_F(InspectorTest, TexturedBlocksShareTheirRowsAndAreDrivenOnAsWhatTheyShow) {
    Files::Replace(folder / "props/block.template", AsBytes(R"(use Primitives/Cube as=block
  +TextureData m_mainTextures=RuntimeEditor/Environment/Grounds m_transparentMaterial=Primitives/plain
  +TintData mainTargetRenderers=[.]
)"));
    Assets::Mount(folder / "props");
    std::vector<TextureData*> blocks;
    for (int i = 0; i < 2; i++) blocks.push_back(&Assets::Instantiate<TextureData>("block"));
    Select({blocks[0], blocks[1]});
    InspectorMemberControl& texture = Row("m_mainTextureKey");
    texture.SetValue("Snow");
    texture.CommitChanges();
    EXPECT_EQ(blocks[1]->GetSurfaceData({}).type, SurfaceType::Snow);

    Row("m_mainTintColor").SetValue(Colour{1, 0, 0, 0});
    Frame();
    EXPECT_EQ(blocks[1]->m_targetRenderer->Overrides().Get<float>(Property("_Alpha")), 0.1f);
    Click(On(Row("IsVisible")));
    EXPECT_FALSE(blocks[1]->m_targetRenderer->Enabled());
    EXPECT_FALSE(texture.Get<canvas::Button>()->IsInteractable());
}

TEST_F(InspectorTest, ATypedPoseDoesNotPullBackWhatToolsMoved) {
    auto& pose = a.GetObject().Add<TransformData>();
    Select({&a});
    a.GetTransform().SetPosition({1, 2, 3});
    Enter(*Row<Vector3Control>("m_rotationValue").vectorX, "120");
    EXPECT_EQ(a.GetTransform().Position(), Vec3(1, 2, 3));
    EXPECT_EQ(pose.Rotation(), Vec3(120, 0, 0));
}

}  // namespace
}  // namespace game
