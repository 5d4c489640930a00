#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/sheet.h"
#include "game/editor/inspector/document/color_wheel.h"
#include "game/framework/ui/focus.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/level_editor/torch_data.h"

using namespace engine;

namespace game {
namespace {

using namespace InspectorControlFactory;

// The rows for a torch's settings, as the garage would show them.
class DocumentRowsTest : public WidgetStage {
protected:
    DocumentRowsTest() {
        ClearEditHistory();
        const auto& document =
            *Assets::Instantiate("RuntimeEditor/Lanes/recorder").Get<doc::Document>(Where::Below, Inactive::Include);
        document.GetObject().SetActive(true);
        Frame();
        document.Root()->Clear();
        host_ = document.Root()->AddNew();
        host_->Class("inspector-host");
        host_->AddSheet(*Assets::Load<doc::StyleSheet>("UI/Inspector/rows"));
        host_->Inline().Width(420).Height(780);
        torch_.shades = Assets::Load<PresetPropertyOptions>("RuntimeEditor/Environment/Grounds");
        torch_.CreateControlsUI(*(rows_ = host_->AddNew()));
        Frame();
    }

    template <class T> T& In(std::string_view row) { return *host_->Find(row)->Find<T>(); }
    void Tap(std::string_view name, Vec2 share = {0.5f, 0.5f}) {
        const Rect box = host_->Find(name)->World();
        const float pixels = float(Screen::Height()) / 800;
        Click(Vec2{box.x + box.width * share.x, 800 - box.y - box.height * share.y} * pixels - Pixels({}));
    }
    static int UndoAll() {
        int steps = 0;
        while (UndoEdit()) steps++;
        return steps;
    }

    TorchData& torch_ = SceneObject::Create("torch").Add<TorchData>();
    doc::Ptr<doc::Element> host_, rows_;
};

TEST_F(DocumentRowsTest, ABurstOfEditsIsOneStepAndNoneIfItComesBack) {
    for (const float value : {6.f, 7.f, 8.f}) In<doc::Slider>("range").Set(value), Run(0.5);
    EXPECT_EQ(torch_.shownRange, 8);
    Run(1);
    In<doc::Slider>("range").Set(2);
    for (const float value : {3.4f, 2.4f}) In<doc::Slider>("bulbs").Set(value);
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_EQ(In<doc::TextField>("range").Value(), "5.00");
    EXPECT_TRUE(In<doc::Slider>("range").Has("at-default"));

    EXPECT_TRUE(RedoEdit());
    EXPECT_EQ(torch_.range, 8);
    In<doc::TextField>("bulbs").Set("7.5");
    EXPECT_EQ(torch_.bulbs, 8);
    EXPECT_FALSE(CanRedo());
    DestroyNow(&torch_);
    EXPECT_FALSE(UndoEdit());
}

TEST_F(DocumentRowsTest, ATapAnywhereFlipsAToggleAndItsDependentRowGoes) {
    Tap("on", {0.1f, 0.5f});
    EXPECT_FALSE(torch_.on);
    EXPECT_TRUE(host_->Find("range")->Has("hidden"));
    Tap("Press");
    EXPECT_EQ(torch_.pressed, 7);
    EXPECT_TRUE(UndoEdit() && !torch_.on) << "what a button changes is a step, too";
    EXPECT_EQ(torch_.pressed, -1);
}

TEST_F(DocumentRowsTest, AColourCountsOnlyWithApplyAndIsUndoneWithWhatItCaused) {
    const Colour32 orange = torch_.tint;
    Tap("tint");
    Tap("cpick-grid", {0.99f, 0.01f});
    EXPECT_EQ(torch_.tint, Colour32(0, 0, 0));
    EXPECT_EQ(torch_.shownBulbs, 9) << "what its callback changes is seen at once";
    EXPECT_TRUE(CloseOpenPopup());
    EXPECT_EQ(std::tie(torch_.tint, torch_.bulbs), std::tuple(orange, 2));
    EXPECT_FALSE(CanUndo() || CloseOpenPopup());

    Tap("tint");
    for (const char* typed : {"#0080ff", "00", "11223344"}) host_->Find<doc::TextField>("cpick-hex")->Set(typed);
    Tap("cpick-apply");
    EXPECT_EQ(torch_.tint, Colour32(0, 128, 255));
    EXPECT_EQ(torch_.inUse, (std::vector{true, false, true, false}));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(std::tie(torch_.tint, torch_.bulbs), std::tuple(orange, 2));
}

TEST_F(DocumentRowsTest, TheWheelKeepsItsHueThroughBlack) {
    Tap("tint");
    ColorWheel& wheel = *host_->Find<ColorWheel>();
    wheel.SetValueWithoutNotify({0, 1, 0});
    wheel.SetValueWithoutNotify(Colour::Black());
    Tap("cpick-wheel");
    EXPECT_NEAR(Colour(torch_.tint).Hsv().x, 1 / 3.f, 0.01f);
}

TEST_F(DocumentRowsTest, KeysReachAllColoursAndDoNotLeaveThePicker) {
    host_->Parent()->AddNew<doc::Button>("upgrade");
    Tap("tint");
    const auto press = [&](std::initializer_list<Key> keys) {
        for (const Key key : keys) {
            keyboard_->Queue({key});
            Frame();
            MoveFocusByKeys(*host_->Parent());
            keyboard_->Queue({});
            Frame();
        }
    };
    host_->Find("cpick-apply")->Focus();
    press({Key::RightArrow, Key::DownArrow});
    EXPECT_TRUE(host_->Find("cpick-apply")->Focused());

    press({Key::UpArrow, Key::UpArrow, Key::UpArrow, Key::UpArrow});
    EXPECT_TRUE(host_->Find("cpick-grid")->Focused());
    press({Key::UpArrow, Key::UpArrow, Key::UpArrow, Key::UpArrow, Key::Enter});
    EXPECT_EQ(torch_.tint, Colour32(255, 255, 255)) << "the first of the greys";
    press({Key::UpArrow, Key::Enter, Key::DownArrow, Key::DownArrow});
    EXPECT_EQ(torch_.tint, Colour32(230, 230, 230)) << "in the wheel's square";
    EXPECT_TRUE(StepBackInPopup());
    EXPECT_TRUE(host_->Find("cpick-wheel")->Focused()) << "out of the square, and not yet of the picker";
}

TEST_F(DocumentRowsTest, APickerStaysOpenAndGoesWithItsRow) {
    Tap("shade");
    Tap("Mud");
    EXPECT_EQ(torch_.shade, "Mud");
    EXPECT_TRUE(host_->Find("Mud")->Has("is-selected"));
    rows_->Clear();
    Run(0.1);
    EXPECT_FALSE(host_->Find({}, "inspector-popup") || CloseOpenPopup());
    EXPECT_TRUE(rows_->Enabled());
}

}  // namespace
}  // namespace game
