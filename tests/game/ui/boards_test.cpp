// The boards of matches stay for many races and rounds. Whatever they have shown before, they must show the next thing as a new
// board would.
#include <functional>
#include <memory>

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/doc/shown.h"
#include "game/screens/rooms/drag_board.h"
#include "game/screens/rooms/match_board.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

class BoardsTest : public EngineTest {
protected:
    BoardsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    template <class Board> using Stage = std::function<void(Board&)>;

    template <class Board> static Board& Make(const char* path) {
        Board& board = Assets::Instantiate<Board>(path);
        while (!board.IsWired()) Frame();
        return board;
    }
    static std::string LookOf(const UXMLController& board) {
        std::string look;
        doc::EachShown(*board.Root(), [&](const doc::Element& element) {
            look += element.Name();
            for (const doc::Word word : element.Classes()) look += "." + std::string(word.Text());
            if (const auto* text = dynamic_cast<const doc::Text*>(&element)) look += " \"" + text->Get() + '"';
            look += element.Enabled() ? "\n" : " off\n";
        });
        return look;
    }
    // Goes through all of them forwards and back, so that each comes after two others.
    template <class Board> static void Compare(const char* path, std::vector<Stage<Board>> stages) {
        constexpr double kSettles = 4;  // seconds, for what moves or counts
        std::vector<std::string> looks;
        for (const auto& stage : stages) {
            Board& fresh = Make<Board>(path);
            stage(fresh);
            Run(kSettles);
            looks.push_back(LookOf(fresh));
            Destroy(&fresh.GetObject());
            Frame();
        }
        Board& used = Make<Board>(path);
        for (int i = 0, count = int(stages.size()); i < 2 * count; i++) {
            const auto at = std::size_t(i < count ? i : 2 * count - 1 - i);
            stages[at](used);
            Run(kSettles);
            EXPECT_EQ(LookOf(used), looks[at]) << "stage " << at << (i < count ? ", forwards" : ", backwards");
        }
    }
};

TEST_F(BoardsTest, ADragRaceLooksTheSameWhateverCameBefore) {
    using Board = DragBoard;
    using Panels = Board::Panels;
    using Lights = Board::TreeLights;
    const Board::RacerView anna{"#1", "Anna", "Beast", true}, ben{"#2", "Ben", "Pickup"};
    const auto race = [=](Lights left, Lights right, Board::LaneLiveView annas, Board::LaneLiveView bens) {
        return [=](Board& board) {
            board.SetChip("YOU'RE UP"), board.SetBug("FINAL", "");
            board.SetLanes(anna, ben);
            board.SetTree(left, right);
            board.SetTiming(0, annas), board.SetTiming(1, bens);
            board.ShowPanels(Panels::Tree | Panels::Timing);
        };
    };
    const auto hold = [](bool canVote, bool hasVoted) {
        return [=](Board& board) {
            board.SetChip(""), board.SetBug("FINAL", "HEAT 1 OF 2");
            board.SetHoldNames("Ben");
            board.ShowPanels(Panels::Hold);
            board.SetHold(9, canVote, hasVoted, hasVoted, 2);
        };
    };
    const auto bracket = [](int live, const char* winner) {
        return [=](Board& board) {
            std::array<Board::SlotView, Board::kSlots> slots;
            for (std::size_t i = 0; i < 4; i++)
                slots[8 + i] = {.seed = std::to_string(i + 1),
                                .name = i % 2 ? "Ben" : "Anna",
                                .truck = "Beast",
                                .isWinner = winner && !(i % 2),
                                .isLoser = winner && i % 2};
            if (winner) slots[12] = {.seed = "1", .name = winner, .truck = "Beast"};
            board.SetBug("DRAG BRACKET", ""), board.SetChip("");
            board.SetBracket(4, slots, live, true);
            board.SetBracketRound("SEMI FINAL");
            board.ShowPanels(Panels::Bracket);
            board.SetBracketCountdown({"mp_drag_next_heat_in", "NEXT RACE IN"}, 5);
        };
    };
    Compare<Board>("UI/MultiplayerDragRaceHUD",
                   {bracket(4, nullptr),
                    race(Lights::PreStage | Lights::Red, Lights::PreStage | Lights::Amber1,
                         {.reactionMs = -120, .badge = Board::Badge::RedLight}, {}),
                    race(Lights::Green, Lights::Green,
                         {.progress = 100, .reactionMs = 210, .elapsedMs = 9800, .badge = Board::Badge::Win},
                         {.progress = 60, .reactionMs = 300, .elapsedMs = 8000, .isRunning = true, .lead = 20}),
                    hold(true, true), bracket(5, "Anna"), hold(true, false), race(Lights::None, Lights::None, {}, {}),
                    hold(false, false)});
}

TEST_F(BoardsTest, StandingsLookTheSameWhateverCameBefore) {
    using Board = MultiplayerMatchBoard;
    const auto standings = [](std::vector<Board::Row> rows, const char* note, int seconds) {
        return [=](Board& board) {
            board.ShowRanking(rows);
            board.ShowNote(note);
            board.ShowClock(seconds, seconds < 5);
            board.ShowCountdown(seconds);
            board.SetVisible(true);
        };
    };
    const Board::Row anna{.id = 0, .name = "Anna", .score = 900, .prize = 5000}, ben{.id = 1, .name = "Ben", .score = 700},
        carl{.id = 2, .name = "Carl", .score = 500, .isLocal = true};
    Board::Row lost = anna, leads = carl, combo = ben;
    lost.isHere = false;
    leads.score = 1200, leads.isOvertime = true;
    combo.score = 1300, combo.multiplier = 3, combo.isWatched = true;
    Compare<Board>(
        "UI/MultiplayerMatchBoard",
        {standings({anna, ben, carl}, "", -1), standings({leads, anna, ben}, "Anna", 9), standings({ben, carl, lost}, "", 3),
         standings({combo, anna, carl}, "Ben", 0), standings({}, "Anna is away", -1), standings({anna, ben, carl}, "", 12)});
}

}  // namespace
}  // namespace game
