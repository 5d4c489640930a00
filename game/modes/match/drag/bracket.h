#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "engine/core/flags.h"

namespace game {

using engine::operator|;
using engine::operator&;

enum class LaneFlags : uint8_t {
    None = 0,
    Foul = 1,  // pressed before green
    Finished = 2,
    Dnf = 4,
    Forfeit = 8,   // away, or gave up
    Reacted = 16,  // a reaction was measured
};
constexpr void AreFlags(LaneFlags) {}

// One of the two lanes of a heat. Entrants are numbered from 1; 0 is nobody.
struct DragLane {
    int entrant = 0;
    int reactionMs = 0;  // below 0: before green
    int elapsedMs = 0;   // from green to the finish
    LaneFlags flags = LaneFlags::None;

    bool Has(LaneFlags some) const { return (flags & some) != LaneFlags::None; }
    bool IsIn() const { return entrant > 0 && !Has(LaneFlags::Forfeit); }
    bool operator==(const DragLane&) const = default;
};

// A bracket in which nobody is knocked out: winners go on to meet winners and losers to meet losers, until each place is
// decided. Two entrants race the best of three. It holds 2, 4 or 8; heat h has lanes 2h and 2h + 1. Of a heat the winners'
// array has 0 (undecided), -1 (nobody has won) or the entrant.
struct DragBracket {
    enum class HoldVerdict { Wait, Resume, Forfeit };
    static constexpr int MaxEntrants = 8, MaxHeats = 12;

    std::span<DragLane> lanes;
    std::span<int> winners;
    int size = 2;

    static int SizeFor(int entrants) { return entrants <= 2 ? 2 : entrants <= 4 ? 4 : 8; }
    bool IsRaceOff() const { return size < 3; }
    int RoundCount() const { return size == 4 ? 2 : 3; }
    int RoundSize() const { return size / 2; }  // the number of heats in a round
    int HeatCount() const { return RoundCount() * RoundSize(); }
    int RoundStart(int round) const { return round * RoundSize(); }
    int RoundOf(int heat) const { return heat / RoundSize(); }
    int GroupSize(int round) const;  // how many heats decide the same places
    int IndexInGroup(int heat) const { return (heat - RoundStart(RoundOf(heat))) % GroupSize(RoundOf(heat)); }
    std::pair<int, int> PlacesFor(int heat) const;  // the first and the last that the heat is about
    // 0 to 3 quarter finals, 4 and 5 semi finals, 6 the final; -1: a race for lower places, which the board doesn't show.
    int BoardMatch(int heat) const;
    int HeatInPlayOrder(int round, int index) const;  // the best places come last

    void Seed(int entrants);        // begins a new bracket
    void FillRound(int round);      // from the results of the round before
    int NextHeat(int round) const;  // -1: all are decided
    void Decide(int heat, float progressA, float progressB);

    int Champion() const;  // 0: not yet. -1: a race-off that ended level
    int RaceOffWinsOf(int entrant) const;
    bool IsOut(int entrant) const;       // they have no heat left, and one of theirs ended without a winner
    int BestCleanMs(int entrant) const;  // the best time without a foul, from the truck's start; the largest int: none
    std::vector<int> Placings(int entrants) const;  // the first place first
    // The worst place that an entrant can have who has won these rounds (a bit for each), whatever the winners' array says.
    // It improves where others have left.
    int WorstPlaceOf(int entrant, unsigned won) const;

    // The lane that has won; -1: neither
    static int PickWinnerLane(const DragLane& a, const DragLane& b, float progressA, float progressB);
    static HoldVerdict DecideHold(int lanesInPlay, int readyMask, int votes, int voters, bool timedOut);

private:
    int LoserOf(int heat) const;
    bool IsFilled(int round) const;
    bool InRound(int round, int entrant) const;
    void ResolveByes(int round);
};

}  // namespace game
