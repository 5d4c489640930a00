#include <fmt/ranges.h>

#include "engine/core/error.h"
#include "engine/core/lifecycle.h"
#include "engine/scene/scene_object.h"
#include "game/framework/core/pausable.h"
#include "game/framework/localization/clock_texts.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class GameModeTest : public EngineTest {
protected:
    // Shared, since the last mode is closed together with the engine, after the test has ended.
    using Notes = std::shared_ptr<std::vector<std::string>>;

    // A game mode that records its events.
    struct Mode : GameModeBase {
        Mode(std::string name, Notes notes) : GameModeBase(std::move(name)), notes(std::move(notes)) {}

        Notes notes;
        bool fails = false;

        void Note(const char* what) { notes->push_back(typeName + " " + what); }
        Task<> Open(GameModeMachine&) override {
            Note("opens");
            if (fails) throw Error("It cannot open");
            co_await Frames(3);
        }
        void Loaded(GameModeMachine&) override { Note("loaded"); }
        Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase>) override {
            Note(CancellationToken().Requested() ? "closes" : "closes too early");
            co_return;
        }
        void ManualUpdate(GameModeMachine&) override { updates++; }
        int updates = 0;
    };

    std::shared_ptr<Mode> New(const char* name) { return std::make_shared<Mode>(name, notes_); }

    const Notes notes_ = std::make_shared<std::vector<std::string>>();
    std::vector<std::string>& log_ = *notes_;
    GameModeMachine& machine_ = SceneObject::Create("Machine").Add<GameModeMachine>();
};

TEST_F(GameModeTest, TheNewestRequestWins) {
    const auto menu = New("Menu"), garage = New("Garage"), race = New("Race"), practice = New("Practice");
    machine_.SetMode(menu);
    machine_.SetMode(garage);
    machine_.SetMode(race);
    machine_.SetMode(practice);
    Run(1);
    EXPECT_EQ(fmt::format("{}", fmt::join(log_, ", ")),
              "Menu opens, Menu loaded, Menu closes, Practice opens, Practice loaded");
    EXPECT_FALSE(GameModeMachine::loading);
    EXPECT_GT(practice->updates, 0);
    EXPECT_FALSE(garage->StartCoroutine({}).Running());
}

// The program ends as if the player had left by the menu. Otherwise the mode's unsaved results would be lost. No other mode
// may open.
TEST_F(GameModeTest, TheModeIsClosedWithTheProgramAndNoOtherOpens) {
    machine_.SetMode(New("Garage"));
    Run(0.5);
    log_.clear();
    Lifecycle::SetPlaying(false);
    machine_.OnApplicationQuit();
    machine_.SetMode(New("Menu"));
    Run(0.5);
    EXPECT_EQ(log_, std::vector<std::string>{"Garage closes"});
}

TEST_F(GameModeTest, AFailedSwitchLetsTheNextOneThrough) {
    const Logged expected;
    const auto broken = New("Broken"), menu = New("Menu");
    broken->fails = true;
    machine_.SetMode(broken);
    Run(0.5);
    EXPECT_TRUE(GameModeMachine::loading);
    machine_.SetMode(menu);
    Run(0.5);
    EXPECT_FALSE(GameModeMachine::loading);
    EXPECT_GT(menu->updates, 0);
}

TEST_F(GameModeTest, AModeThatCannotOpenLeadsHomeUnlessHomeIsBrokenToo) {
    const Logged expected;
    bool homeFails = false;
    machine_.homeMode = [&] {
        const auto home = New("Menu");
        home->fails = homeFails;
        return home;
    };
    for (const bool both : {false, true}) {
        homeFails = both;
        const auto broken = New("Broken");
        broken->fails = true;
        log_.clear();
        machine_.SetMode(broken);
        Run(1);
        EXPECT_EQ(std::ranges::count(log_, "Menu opens"), 1);
        EXPECT_EQ(GameModeMachine::loading, both);
        EXPECT_FALSE(machine_.ChangingMode());
    }
}

TEST_F(GameModeTest, ASwitchCannotBePausedButEndsAPause) {
    GameModeMachine::Pause(true);
    machine_.SetMode(New("Menu"));
    GameModeMachine::Pause(false);
    GameModeMachine::Pause(true);
    EXPECT_FALSE(GameModeMachine::IsPaused());
    Run(0.5);
    GameModeMachine::Pause(true);
    EXPECT_TRUE(GameModeMachine::IsPaused());
    GameModeMachine::Pause(false);
}

TEST_F(GameModeTest, DelayedActionsRunOnceAndEndWithTheMode) {
    const auto menu = New("Menu");
    int runs = 0;
    const auto count = [&] { runs++; };
    Delayed early = menu->Delay(0.5f, count), never = menu->Skip(3, count);
    never.Cancel();
    early.Run();
    Run(1);
    EXPECT_EQ(runs, 1);
    (void)menu->Delay(0.1f, count);
    menu->Clean();
    Run(1);
    EXPECT_EQ(runs, 1);
}

TEST(TimeTexts, ShowSecondsWithFixedWidth) {
    using namespace TimeHelperS;
    EXPECT_EQ(MMSS(75.9f), "01:15");
    EXPECT_EQ(SSmmmDot(7.25f), "07.250");
    EXPECT_EQ(SmmmDot(7.25f), "7.250");
    EXPECT_EQ(SmmmDot(12.5f), "12.500");
    EXPECT_EQ(MSSmm(61.5f), "1:01.50");
    EXPECT_EQ(MSSmm(59), "59.000");
}

}  // namespace game
