#pragma once

#include <array>

#include "game/modes/match/drag/bracket.h"

namespace game {

// The results of all heats as this game has heard them from the drivers. The host decides who races whom. But a manipulated
// host can't give a heat to its loser, since every game shows the results from here.
class DragWitness {
public:
    // The heat is about to be raced, perhaps again. Whoever came later can't tell who has won it, and takes the host's word.
    void Begin(int heat, std::array<int, 2> entrants, bool isThereFromTheStart, int tick);
    void Hear(int heat, int lane, const DragLane& told);
    void Doubt(int heat);  // a racer lost the connection, so the host may rightly have given the heat to the other

    // The host could call a rival absent, or end a race that it is losing. So if nobody has finished a heat, it goes to the
    // rival, provided that they were there and the host had no reason to end it. These report about the present heat:
    void HearReady(int lane, int tick);
    void Miss(int lane);  // the racer was away, for a moment at least
    void Start(int tick);
    struct Patience {
        // Ticks: how late news may arrive; how long the host waits for racers before a heat, and for a finish.
        int late, intro, race;
    };
    // Winner and leader are entrants; 0: the leader only watches.
    void End(int heat, int tick, int winner, int leader, Patience);

    int WinnerOf(int heat) const;                                 // 0: nobody was heard to finish
    unsigned RoundsWonBy(int entrant, const DragBracket&) const;  // a bit for each round
    void Correct(DragBracket&, int running) const;                // corrects all heats but the one that is being raced

private:
    std::array<DragLane, 2 * DragBracket::MaxHeats> lanes_;
    std::array<bool, DragBracket::MaxHeats> isSure_ = {};
    std::array<int, DragBracket::MaxHeats> awarded_ = {};  // the entrant who gets a heat that the host has cut short
    std::array<int, 2> ready_ = {};                        // since which tick, in each lane; 0: not yet
    std::array<bool, 2> wasAway_ = {};
    int begin_ = 0, start_ = 0;
};

}  // namespace game
