#pragma once

#include <optional>

#include "engine/ui/doc/basics.h"
#include "game/replay/ghost/rivals.h"

namespace game {

// Two rows: where the player would stand on a level's ladder, and the rival they are chasing or have just passed.
class GhostScoreboard {
public:
    static constexpr double PassedHold = 1.5;  // seconds for which a rival who was just passed stays on the board

    struct Standing {
        float key;                 // the player's key on the ladder: the projected score, or negative milliseconds
        std::optional<int> score;  // the score so far; none: it is a race
        float pace = 1;            // the share of their scores that others had by now
    };

    explicit GhostScoreboard(engine::ui::doc::Element& scoreboard) : root_(scoreboard) {}

    void Hide() const { root_.Class("hidden"); }
    void Restart() { lastAbove_ = shownRival_ = -1, passedUntil_ = 0; }
    std::string Show(const Rivals::Ladder&, const Standing&);  // gives the name of a rival who was passed just now
    int ShownRival() const { return shownRival_; }             // index in the ladder; -1: none yet

private:
    void ShowRival(const Rivals::Ladder&, int index, bool below, const Standing&);
    void Write(const char* label, const std::string&) const;

    engine::ui::doc::Element& root_;
    int lastAbove_ = -1, shownRival_ = -1, shownRivalScore_ = -1, shownRank_ = -1;
    std::optional<int> shownYou_;
    bool shownBelow_ = false;
    double passedUntil_ = 0;
};

}  // namespace game
