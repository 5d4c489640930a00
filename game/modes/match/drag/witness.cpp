#include "game/modes/match/drag/witness.h"

namespace game {

void DragWitness::Begin(int heat, std::array<int, 2> entrants, bool isThereFromTheStart, int tick) {
    for (int lane = 0; lane < 2; lane++) lanes_[std::size_t(2 * heat + lane)] = {entrants[std::size_t(lane)]};
    isSure_[std::size_t(heat)] = isThereFromTheStart;
    awarded_[std::size_t(heat)] = start_ = 0;
    begin_ = tick, ready_ = {}, wasAway_ = {};
}

void DragWitness::Hear(int heat, int lane, const DragLane& told) { lanes_[std::size_t(2 * heat + lane)] = told; }

void DragWitness::Doubt(int heat) { isSure_[std::size_t(heat)] = false; }

void DragWitness::HearReady(int lane, int tick) {
    if (!ready_[std::size_t(lane)]) ready_[std::size_t(lane)] = tick;
}

void DragWitness::Miss(int lane) { ready_[std::size_t(lane)] = 0, wasAway_[std::size_t(lane)] = true; }

void DragWitness::Start(int tick) {
    if (!start_) start_ = tick;
}

void DragWitness::End(int heat, int tick, int winner, int leader, Patience patience) {
    if (WinnerOf(heat) || !isSure_[std::size_t(heat)] || winner < 1 || winner != leader) return;
    const std::size_t first = 2 * std::size_t(heat), own = lanes_[first].entrant == winner ? 0 : 1;
    const DragLane& rival = lanes_[first + 1 - own];
    const int ready = ready_[1 - own];
    const bool wasHere = !wasAway_[1 - own];
    // even if the winner only won by the other's foul
    const bool hasFinisher = rival.Has(LaneFlags::Finished) || lanes_[first + own].Has(LaneFlags::Finished);
    if (lanes_[first + own].entrant != winner || hasFinisher || !rival.IsIn()) return;
    const bool endsRace = start_ && wasHere && tick - start_ < patience.race - patience.late;
    const bool callsAbsent =
        !start_ && ((ready && tick - ready > patience.late) || (wasHere && tick - begin_ < patience.intro - patience.late));
    if (!endsRace && !callsAbsent) return;
    awarded_[std::size_t(heat)] = rival.entrant;
    lanes_[first + own].flags = lanes_[first + own].flags | LaneFlags::Forfeit;
}

int DragWitness::WinnerOf(int heat) const {
    if (awarded_[std::size_t(heat)]) return awarded_[std::size_t(heat)];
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
