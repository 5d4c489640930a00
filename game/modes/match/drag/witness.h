#pragma once

#include <array>

#include "game/modes/match/drag/bracket.h"

namespace game {

// What one game of a drag match has heard of each heat from those who drove it. The host decides who races whom, but a changed
// host can't give a heat to somebody who has lost it: every game shows the results by this.
class DragWitness {
public:
    // The heat is about to be raced, perhaps again. Whoever came later can't tell who has won it, and takes the host's word.
    void Begin(int heat, std::array<int, 2> entrants, bool isThereFromTheStart);
    void Hear(int heat, int lane, const DragLane& told);
    void Doubt(int heat);  // a line was lost: the host may rightly have given it to the other

    int WinnerOf(int heat) const;                                 // 0: nobody was heard to finish
    unsigned RoundsWonBy(int entrant, const DragBracket&) const;  // a bit for each
    void Correct(DragBracket&, int running) const;                // all heats but the one that is being raced

private:
    std::array<DragLane, 2 * DragBracket::MaxHeats> lanes_;
    std::array<bool, DragBracket::MaxHeats> isSure_ = {};
};

}  // namespace game
