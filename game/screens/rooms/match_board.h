#pragma once

#include <string>
#include <vector>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The standings of a match: a short list during the match, and the full screen at its end.
class MultiplayerMatchBoard final : public UXMLController {
public:
    struct Row {
        int id = 0;  // stays the same for a player when their place changes
        std::string name;
        int score = 0, prize = 0;
        int multiplier = 0;  // multiplier of the running combo, whose points are in the score already
        bool isLocal = false, isHere = true, isWatched = false, isOvertime = false;

        bool operator==(const Row&) const = default;
    };

    std::function<void()> onContinue, onLeave;  // called by buttons at the end of the match
    std::function<void()> onNextMatch;          // a match with other players; not set: the button is missing

    void ShowRanking(std::vector<Row>);                // the best first
    void ShowNote(std::string);                        // who is watched, or why all wait; empty: nothing
    void ShowCountdown(int);                           // large, for the last seconds; 0: none
    void ShowClock(int secondsLeft, bool isOvertime);  // shows the time of the run that is watched; below 0: none
    void ShowResults(int earned, int secondsLeft, bool canContinue);
    void ShowBesidePodium();  // leaves room for the podium beside the results
    struct Best {
        std::string name;  // the player with this best value; empty: nobody has it, or several do
        float value = 0;
    };
    void ShowStats(const Best& longestJump, const Best& highestJump, const Best& multiplier);
    void SetVisible(bool);

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerMatchBoard>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateDialog(90); }
    bool WireUI(doc::Element& root) override;
    void Fill();
    void ShowPing();

    // A number that counts up to its new value, fast at first.
    struct CountUp {
        int from = 0, to = 0;
        double since = 0;  // when it began, in unscaled seconds
        int Now(double seconds) const;
        void Set(int value, double seconds);  // counts up to the value. A lower value is shown at once
    };

    struct Line {
        Row row;
        CountUp points;
        int shown = -1;  // the points that the label shows; -1: none yet
        doc::Ptr<doc::Element> element;
        doc::Ptr<doc::Label> score;
    };
    void ShowRow(Line&, const Row&);
    void Arrange();
    void PulseRunning();
    void CountPoints();

    BoardKeys keys_;
    std::vector<Row> rows_;
    std::vector<Line> lines_;  // in the order in which they are shown
    std::string note_;
    std::pair<int, bool> clock_{-1, false};
    int countdown_ = 0;
    CountUp earned_;
    double nextPing_ = 0;
    bool changed_ = true, results_ = false, visible_ = true;
};

}  // namespace game
