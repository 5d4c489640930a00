#include "game/shell/pause_menu.h"

#include "engine/core/time.h"
#include "engine/input/device.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class PauseMenuTest : public EngineTest {
protected:
    PauseMenuTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) { Frame(); }
    ~PauseMenuTest() override {
        UIPause::RemoveDelegate();
        UIPause::SetPaused(false);
    }

    void Press(Key key) {
        keyboard_->Queue({key});
        Run(0.1);
        keyboard_->Queue({});
        Run(0.1);
    }

    std::shared_ptr<Keyboard> keyboard_ = Keyboard::Add("Test");
    SceneObject& menu_ = Generator::UI::CreateImmediate("ui_pause", "Test", "ui_pause");
};

TEST_F(PauseMenuTest, OnePressChangesThePauseOnce) {
    struct Case {
        Key key;
        bool inRun, paused;
    };
    const Case cases[] = {
        {Key::Escape, false, false}, {Key::P, false, true},     {Key::P, false, false}, {Key::Escape, true, true},
        {Key::Escape, true, false},  {Key::Escape, true, true}, {Key::P, true, false},
    };
    for (const Case& c : cases) {
        if (c.inRun) UIPause::SetDelegate([](PauseMenuAction) {});
        Press(c.key);
        const auto number = &c - cases;
        EXPECT_EQ(UIPause::IsPaused(), c.paused) << number;
        EXPECT_EQ(UIPause::Visible(), c.paused) << number;
        EXPECT_EQ(Time::Scale(), c.paused ? 0 : 1) << number;
    }
}

TEST_F(PauseMenuTest, KeysChooseAmongTheButtonsOfTheMode) {
    std::vector<PauseMenuAction> chosen;
    UIPause::ShowEndRun(false);
    UIPause::SetDelegate([&](PauseMenuAction action) {
        EXPECT_FALSE(UIPause::IsPaused());
        chosen.push_back(action);
        DestroyNow(&menu_);  // a game mode does this when it ends
    });
    UIPause::SetPaused(true);
    Run(0.1);
    for (int i = 0; i < 3; i++) Press(Key::DownArrow);
    Press(Key::Enter);
    EXPECT_EQ(chosen, std::vector{PauseMenuAction::MainMenu});
}

// A driver's keys choose here, too: W is "up", and the brake is one step from RESTART RUN.
TEST_F(PauseMenuTest, ACarelessStepCostsNothingUnasked) {
    std::vector<PauseMenuAction> chosen;
    UIPause::SetDelegate([&](PauseMenuAction action) { chosen.push_back(action); },
                         [](PauseMenuAction) { return PauseLoss{.question = LanguageKey::Raw("You lose it all.")}; });
    const auto choose = [&](std::vector<Key> keys) {
        UIPause::SetPaused(true);
        Run(0.1);
        for (const Key key : keys) Press(key);
        return std::exchange(chosen, {});
    };
    EXPECT_EQ(choose({Key::W, Key::Enter}), std::vector{PauseMenuAction::Resume}) << "the list has ends";
    EXPECT_EQ(choose({Key::S, Key::Enter}), std::vector<PauseMenuAction>());
    EXPECT_TRUE(UIPause::IsPaused()) << "the game waits for the answer";
    Press(Key::Enter);
    EXPECT_FALSE(UIPause::IsPaused());
    EXPECT_TRUE(chosen.empty()) << "the harmless answer has the focus";
    EXPECT_EQ(choose({Key::S, Key::Enter, Key::RightArrow, Key::Enter}), std::vector{PauseMenuAction::Restart});
}

// In a match, the run may be over before the player has answered.
TEST_F(PauseMenuTest, AQuestionEndsWithItsRun) {
    std::vector<PauseMenuAction> chosen;
    UIPause::SetDelegate([&](PauseMenuAction action) { chosen.push_back(action); },
                         [](PauseMenuAction) { return PauseLoss{.question = LanguageKey::Raw("Give up?")}; });
    UIPause::SetPaused(true);
    Run(0.1);
    for (const Key key : {Key::S, Key::Enter}) Press(key);
    EXPECT_TRUE(UXMLDialog::TopModal());
    UIPause::SetDelegate([&](PauseMenuAction action) { chosen.push_back(action); });
    Run(0.1);
    EXPECT_FALSE(UXMLDialog::TopModal());
    EXPECT_TRUE(UIPause::Visible());
    Press(Key::Enter);
    EXPECT_EQ(chosen, std::vector{PauseMenuAction::Resume});
}

TEST_F(PauseMenuTest, AStickThatRollsWithoutBeingLetGoChoosesNothing) {
    std::vector<PauseMenuAction> chosen;
    UIPause::SetDelegate([&](PauseMenuAction action) { chosen.push_back(action); });
    const auto pad = Pad::Add("Test pad");
    const auto lean = [&](Vec2 way, List<Key> buttons = {}) {
        PadState state{.buttons = std::move(buttons)};
        state.axes[int(PadAxis::LeftX)] = way.x, state.axes[int(PadAxis::LeftY)] = way.y;
        pad->Queue(state);
        Run(0.1);
    };
    for (const bool letsGo : {false, true}) {
        lean({1, 0});
        UIPause::SetPaused(true);
        Run(0.1);
        if (letsGo) lean({});
        for (const Vec2 way : {Vec2{0.7f, -0.7f}, Vec2{0, -1}}) lean(way);
        lean({0, -1}, {Key::PadA}), lean({0, -1});
        EXPECT_EQ(std::exchange(chosen, {}), std::vector{letsGo ? PauseMenuAction::Restart : PauseMenuAction::Resume});
    }
    pad->Remove();
}

TEST_F(PauseMenuTest, AThrottleHeldFromAnotherWindowChoosesNothing) {
    std::vector<PauseMenuAction> chosen;
    UIPause::SetDelegate([&](PauseMenuAction action) { chosen.push_back(action); });
    UIPause::SetPaused(true);
    Run(0.1);
    Screen::SetInputFocus(false);
    Run(0.1);
    Screen::SetInputFocus(true);
    keyboard_->Queue({Key::UpArrow});
    Run(1);
    Press(Key::Enter);
    EXPECT_EQ(chosen, std::vector{PauseMenuAction::Resume});  // the first button
}

// As it happens when the battery of a wireless one is empty.
TEST_F(PauseMenuTest, ARunPausesWhenItsControllerIsGone) {
    UIPause::SetDelegate([](PauseMenuAction) {});
    const auto goesOn = std::exchange(UIPause::goesOn, nullptr);
    enum class Case { DrivesByPad, DrivesByKeys, DrivesByAnother, InMatch };
    for (const Case c : {Case::DrivesByPad, Case::DrivesByKeys, Case::DrivesByAnother, Case::InMatch}) {
        UIPause::goesOn = c == Case::InMatch ? [] { return true; } : nullptr;
        const auto pad = Pad::Add("Test pad"), other = Pad::Add("Other pad");
        const auto press = [&](Pad& one) { one.Queue({.buttons = {Key::PadY}}), Run(0.1), one.Queue({}), Run(0.1); };
        press(*pad);
        if (c == Case::DrivesByKeys) Press(Key::W);
        if (c == Case::DrivesByAnother) press(*other);
        pad->Remove();
        Run(0.1);
        EXPECT_EQ(UIPause::IsPaused(), c == Case::DrivesByPad) << int(c);
        press(*other);
        if (UIPause::IsPaused()) other->Queue({.buttons = {Key::PadA}}), Run(0.1);
        EXPECT_FALSE(UIPause::IsPaused()) << "the next one works at once";
        other->Remove();
        Run(0.1);
        UIPause::SetPaused(false);
    }
    UIPause::goesOn = goesOn;
}

TEST_F(PauseMenuTest, TheGameGoesOnWhenTheMenuHasGone) {
    std::vector<bool> heard;
    const Subscription watch = UIPause::onPause.Add([&](bool paused) { heard.push_back(paused); });
    UIPause::SetPaused(true);
    Run(0.1);
    DestroyNow(&menu_);
    Run(0.1);
    EXPECT_EQ(Time::Scale(), 0);
    UIPause::SetPaused(false);
    Run(0.1);
    EXPECT_EQ(Time::Scale(), 1);
    EXPECT_EQ(heard, (std::vector{true, false}));
}

}  // namespace game
