#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/sheet.h"
#include "game/editor/inspector/document/color_wheel.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/level_editor/torch_data.h"

using namespace engine;

namespace game {
namespace {

using namespace InspectorControlFactory;

// The rows of a torch, as the garage would show them.
class DocumentRowsTest : public WidgetStage {
protected:
    DocumentRowsTest() {
        ClearEditHistory();
        const auto& document =
            *Assets::Instantiate("RuntimeEditor/Lanes/recorder").Get<doc::Document>(Where::Below, Inactive::Include);
        document.GetObject().SetActive(true);
        Frame();
        document.Root()->Clear();
        host = document.Root()->AddNew();
        host->Class("inspector-host");
        host->AddSheet(*Assets::Load<doc::StyleSheet>("UI/Inspector/rows"));
        host->Inline().Width(420).Height(780);
        torch.shades = Assets::Load<PresetPropertyOptions>("RuntimeEditor/Environment/Grounds");
        torch.CreateControlsUI(*(rows = host->AddNew()));
        Frame();
    }

    template <class T> T& In(std::string_view row) { return *host->Find(row)->Find<T>(); }
    void Tap(std::string_view name, Vec2 share = {0.5f, 0.5f}) {
        const Rect box = host->Find(name)->World();
        const float pixels = float(Screen::Height()) / 800;
        Click(Vec2{box.x + box.width * share.x, 800 - box.y - box.height * share.y} * pixels - Pixels({}));
    }
    static int UndoAll() {
        int steps = 0;
        while (UndoEdit()) steps++;
        return steps;
    }

    TorchData& torch = SceneObject::Create("torch").Add<TorchData>();
    doc::Ptr<doc::Element> host, rows;
};

TEST_F(DocumentRowsTest, ABurstOfEditsIsOneStepAndNoneIfItComesBack) {
    for (const float value : {6.f, 7.f, 8.f}) In<doc::Slider>("range").Set(value), Run(0.5);
    EXPECT_EQ(torch.shownRange, 8);
    Run(1);
    In<doc::Slider>("range").Set(2);
    for (const float value : {3.4f, 2.4f}) In<doc::Slider>("bulbs").Set(value);
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_EQ(In<doc::TextField>("range").Value(), "5.00");
    EXPECT_TRUE(In<doc::Slider>("range").Has("at-default"));

    EXPECT_TRUE(RedoEdit());
    EXPECT_EQ(torch.range, 8);
    In<doc::TextField>("bulbs").Set("7.5");
    EXPECT_EQ(torch.bulbs, 8);
    EXPECT_FALSE(CanRedo());
    DestroyNow(&torch);
    EXPECT_FALSE(UndoEdit());
}

TEST_F(DocumentRowsTest, ATapAnywhereFlipsAToggleAndItsDependentRowGoes) {
    Tap("on", {0.1f, 0.5f});
    EXPECT_FALSE(torch.on);
    EXPECT_TRUE(host->Find("range")->Has("hidden"));
    Tap("Press");
    EXPECT_EQ(torch.pressed, 7);
}

TEST_F(DocumentRowsTest, AColourCountsOnlyWithApplyAndIsUndoneWithWhatItCaused) {
    const Colour32 orange = torch.tint;
    Tap("tint");
    Tap("cpick-grid", {0.99f, 0.01f});
    EXPECT_EQ(torch.tint, Colour32(0, 0, 0));
    EXPECT_TRUE(CloseOpenPopup());
    EXPECT_EQ(std::tie(torch.tint, torch.bulbs), std::tuple(orange, 2));
    EXPECT_FALSE(CanUndo() || CloseOpenPopup());

    Tap("tint");
    for (const char* typed : {"#0080ff", "00", "11223344"}) host->Find<doc::TextField>("cpick-hex")->Set(typed);
    Tap("cpick-apply");
    EXPECT_EQ(torch.tint, Colour32(0, 128, 255));
    EXPECT_EQ(torch.inUse, (std::vector{true, false, true, false}));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(std::tie(torch.tint, torch.bulbs), std::tuple(orange, 2));
}

TEST_F(DocumentRowsTest, TheWheelKeepsItsHueThroughBlack) {
    Tap("tint");
    ColorWheel& wheel = *host->Find<ColorWheel>();
    wheel.SetValueWithoutNotify({0, 1, 0});
    wheel.SetValueWithoutNotify(Colour::Black());
    Tap("cpick-wheel");
    EXPECT_NEAR(Colour(torch.tint).Hsv().x, 1 / 3.f, 0.01f);
}

TEST_F(DocumentRowsTest, APickerStaysOpenAndGoesWithItsRow) {
    Tap("shade");
    Tap("Mud");
    EXPECT_EQ(torch.shade, "Mud");
    EXPECT_TRUE(host->Find("Mud")->Has("is-selected"));
    rows->Clear();
    Run(0.1);
    EXPECT_FALSE(host->Find({}, "inspector-popup") || CloseOpenPopup());
    EXPECT_TRUE(rows->Enabled());
}

}  // namespace
}  // namespace game
