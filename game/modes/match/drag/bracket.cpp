#include "game/modes/match/drag/bracket.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <tuple>

namespace game {

using Bracket = DragBracket;

// Who stands in each lane of the first round: the best meet as late as can be.
static constexpr int kSeeds2[] = {1, 2}, kSeeds4[] = {1, 4, 2, 3}, kSeeds8[] = {1, 8, 4, 5, 2, 7, 3, 6};

int Bracket::GroupSize(int round) const { return std::max(1, RoundSize() >> round); }

std::pair<int, int> Bracket::PlacesFor(int heat) const {
    const int round = RoundOf(heat), group = GroupSize(round), before = (heat - RoundStart(round)) / group * group;
    return {2 * before + 1, 2 * (before + group)};
}

int Bracket::BoardMatch(int heat) const {
    if (IsRaceOff()) return 6;
    const int round = RoundOf(heat), start = RoundStart(round);
    if (heat - start >= GroupSize(round)) return -1;
    int match = 8 - size + heat - start;
    for (int before = 0; before < round; before++) match += GroupSize(before);
    return match;
}

int Bracket::HeatInPlayOrder(int round, int index) const {
    const int group = GroupSize(round), groups = RoundSize() / group;
    return RoundStart(round) + index % group + group * (groups - 1 - index / group);
}

// ---- Filling

void Bracket::Seed(int entrants) {
    std::ranges::fill(lanes, DragLane());
    std::ranges::fill(winners, 0);
    const int* const seeds = size == 8 ? kSeeds8 : size == 4 ? kSeeds4 : kSeeds2;
    for (int i = 0; i < size; i++)
        if (seeds[i] <= entrants) lanes[std::size_t(i)].entrant = seeds[i];
    ResolveByes(0);
}

void Bracket::ResolveByes(int round) {
    for (int heat = RoundStart(round); heat < RoundStart(round) + RoundSize(); heat++) {
        const int a = lanes[std::size_t(2 * heat)].entrant, b = lanes[std::size_t(2 * heat) + 1].entrant;
        int& winner = winners[std::size_t(heat)];
        if (winner == 0 && (a < 1 || b < 1)) winner = a > 0 ? a : b > 0 ? b : -1;
    }
}

int Bracket::LoserOf(int heat) const {
    const int winner = winners[std::size_t(heat)];
    if (winner < 1) return 0;
    const int a = lanes[std::size_t(2 * heat)].entrant, b = lanes[std::size_t(2 * heat) + 1].entrant;
    return std::max(0, winner == a ? b : a);
}

void Bracket::FillRound(int round) {
    const auto place = [&](int heat, int a, int b) {
        lanes[std::size_t(2 * heat)] = {a};
        lanes[std::size_t(2 * heat) + 1] = {b};
    };
    if (IsRaceOff()) {  // the two drivers change lanes after each race
        const int a = lanes[std::size_t(round % 2)].entrant, b = lanes[std::size_t((round + 1) % 2)].entrant;
        Champion() ? place(round, 0, 0) : place(round, a, b);
        return ResolveByes(round);
    }
    const int group = GroupSize(round), before = RoundStart(round - 1);
    for (int i = 0; i < RoundSize(); i++) {
        const int block = i / group, source = before + 2 * (block / 2 * group + i % group);
        const auto from = [&](int heat) { return block % 2 == 0 ? std::max(0, winners[std::size_t(heat)]) : LoserOf(heat); };
        place(RoundStart(round) + i, from(source), from(source + 1));
    }
    ResolveByes(round);
}

int Bracket::NextHeat(int round) const {
    for (int i = 0; i < RoundSize(); i++)
        if (const int heat = HeatInPlayOrder(round, i); winners[std::size_t(heat)] == 0) return heat;
    return -1;
}

// ---- Deciding

int Bracket::PickWinnerLane(const DragLane& a, const DragLane& b, float progressA, float progressB) {
    if (!a.IsIn() || !b.IsIn()) return a.IsIn() ? 0 : b.IsIn() ? 1 : -1;
    const bool finishedA = a.Has(LaneFlags::Finished), finishedB = b.Has(LaneFlags::Finished);
    if (finishedA != finishedB) return finishedA ? 0 : 1;
    return finishedA ? a.elapsedMs > b.elapsedMs : progressA < progressB;
}

void Bracket::Decide(int heat, float progressA, float progressB) {
    const DragLane &a = lanes[std::size_t(2 * heat)], &b = lanes[std::size_t(2 * heat) + 1];
    const int lane = PickWinnerLane(a, b, progressA, progressB);
    winners[std::size_t(heat)] = lane < 0 ? -1 : (lane ? b : a).entrant;
}

Bracket::HoldVerdict Bracket::DecideHold(int lanesInPlay, int readyMask, int votes, int voters, bool timedOut) {
    if (lanesInPlay && (lanesInPlay & readyMask) == lanesInPlay) return HoldVerdict::Resume;
    return !lanesInPlay || timedOut || votes > voters / 2 ? HoldVerdict::Forfeit : HoldVerdict::Wait;
}

// ---- Reading it

int Bracket::RaceOffWinsOf(int entrant) const { return int(std::ranges::count(winners.first(3), entrant)); }

int Bracket::Champion() const {
    if (!IsRaceOff()) return winners[std::size_t(RoundStart(RoundCount() - 1))];
    const int a = RaceOffWinsOf(1), b = RaceOffWinsOf(2);
    if (a > 1 || b > 1) return a > b ? 1 : 2;
    if (std::ranges::count(winners.first(3), 0)) return 0;
    return a == b ? -1 : a > b ? 1 : 2;
}

bool Bracket::IsFilled(int round) const {
    for (int heat = RoundStart(round); heat < RoundStart(round) + RoundSize(); heat++)
        if (winners[std::size_t(heat)] || lanes[std::size_t(2 * heat)].entrant || lanes[std::size_t(2 * heat) + 1].entrant)
            return true;
    return false;
}

bool Bracket::InRound(int round, int entrant) const {
    const auto places = lanes.subspan(std::size_t(2 * RoundStart(round)), std::size_t(size));
    return std::ranges::count(places, entrant, &DragLane::entrant) > 0;
}

bool Bracket::IsOut(int entrant) const {
    for (int round = 1; !IsRaceOff() && round < RoundCount() && IsFilled(round); round++)
        if (InRound(round - 1, entrant) && !InRound(round, entrant)) return true;
    return false;
}

int Bracket::BestCleanMs(int entrant) const {
    int best = INT_MAX;
    for (const DragLane& lane : lanes.first(std::size_t(2 * HeatCount())))
        if (lane.entrant == entrant && lane.Has(LaneFlags::Finished) && !lane.Has(LaneFlags::Foul))
            best = std::min(best, lane.elapsedMs - std::max(lane.reactionMs, 0));
    return best;
}

std::vector<int> Bracket::Placings(int entrants) const {
    std::vector<int> placed, rest;
    const auto place = [&](int entrant) {
        if (entrant >= 1 && entrant <= entrants && !std::ranges::count(placed, entrant)) placed.push_back(entrant);
    };
    for (int heat = RoundStart(RoundCount() - 1); !IsRaceOff() && heat < HeatCount(); heat++) {
        const int winner = winners[std::size_t(heat)];
        if (!winner) continue;
        place(winner);  // -1 if both were out
        place(lanes[std::size_t(2 * heat)].entrant);
        place(lanes[std::size_t(2 * heat) + 1].entrant);
    }
    for (int entrant = 1; entrant <= entrants; entrant++)
        if (!std::ranges::count(placed, entrant)) rest.push_back(entrant);
    std::ranges::sort(rest, {}, [&](int entrant) {
        return std::tuple(IsRaceOff() ? -RaceOffWinsOf(entrant) : 0, BestCleanMs(entrant), entrant);
    });
    placed.insert(placed.end(), rest.begin(), rest.end());
    return placed;
}

int Bracket::WorstPlaceOf(int entrant, unsigned won) const {
    for (int heat = 0; heat < HeatCount(); heat++)
        if (winners[std::size_t(heat)] == entrant) won |= 1u << RoundOf(heat);
    if (IsRaceOff()) return std::popcount(won) > 1 ? 1 : 2;
    int place = 1;
    for (int round = 0; round < RoundCount(); round++) {
        if (won >> round & 1) continue;
        // The entrant is out, and ranks behind everybody who went on
        if (round + 1 < RoundCount() && !InRound(round + 1, entrant)) return size;
        place += GroupSize(round);
    }
    return place;
}

}  // namespace game
