#include "game/modes/match/drag/witness.h"

namespace game {

void DragWitness::Begin(int heat, std::array<int, 2> entrants, bool isThereFromTheStart) {
    for (int lane = 0; lane < 2; lane++) lanes_[std::size_t(2 * heat + lane)] = {entrants[std::size_t(lane)]};
    isSure_[std::size_t(heat)] = isThereFromTheStart;
}

void DragWitness::Hear(int heat, int lane, const DragLane& told) { lanes_[std::size_t(2 * heat + lane)] = told; }

void DragWitness::Doubt(int heat) { isSure_[std::size_t(heat)] = false; }

int DragWitness::WinnerOf(int heat) const {
    const DragLane &a = lanes_[std::size_t(2 * heat)], &b = lanes_[std::size_t(2 * heat) + 1];
    const int lane = DragBracket::PickWinnerLane(a, b, 0, 0);
    if (!isSure_[std::size_t(heat)] || lane < 0) return 0;
    const DragLane& winner = lane ? b : a;
    return winner.Has(LaneFlags::Finished) ? winner.entrant : 0;
}

unsigned DragWitness::RoundsWonBy(int entrant, const DragBracket& bracket) const {
    unsigned won = 0;
    for (int heat = 0; heat < bracket.HeatCount(); heat++)
        if (WinnerOf(heat) == entrant) won |= 1u << bracket.RoundOf(heat);
    return won;
}

void DragWitness::Correct(DragBracket& bracket, int running) const {
    for (int heat = 0; heat < bracket.HeatCount(); heat++) {
        const int winner = heat == running ? 0 : WinnerOf(heat);
        if (!winner || winner == bracket.winners[std::size_t(heat)]) continue;
        bracket.winners[std::size_t(heat)] = winner;
        for (const std::size_t lane : {2 * std::size_t(heat), 2 * std::size_t(heat) + 1}) bracket.lanes[lane] = lanes_[lane];
    }
}

}  // namespace game
