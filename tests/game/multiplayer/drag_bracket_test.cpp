#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <random>

#include "game/modes/match/drag/witness.h"

namespace game {
namespace {

// Plays a whole event. The lower number always wins, and needs so many seconds.
struct Event {
    explicit Event(int entrants) : entrants(entrants) {
        bracket.size = DragBracket::SizeFor(entrants);
        bracket.Seed(entrants);
    }
    void Race(int heat) {
        witness.Begin(heat, {lanes[std::size_t(2 * heat)].entrant, lanes[std::size_t(2 * heat) + 1].entrant}, true, 1);
        for (int lane = 0; lane < 2; lane++) {
            DragLane& one = lanes[std::size_t(2 * heat + lane)];
            one.flags = one.entrant == gone ? LaneFlags::Forfeit : LaneFlags::Finished;
            one.elapsedMs = 1000 * one.entrant;
            if (chance) one.flags = std::array{LaneFlags::Finished, LaneFlags::Dnf, LaneFlags::Forfeit}[(*chance)() % 3];
            if (chance) one.elapsedMs = int((*chance)() % 9000);
        }
        for (int lane = 0; lane < 2; lane++) {  // a truck that hasn't finished only reports that its driver gave up
            DragLane told = lanes[std::size_t(2 * heat + lane)];
            told.flags = told.flags & (LaneFlags::Finished | LaneFlags::Forfeit);
            witness.Hear(heat, lane, told);
        }
        order.push_back(heat);
        bracket.Decide(heat, 0, 0);
    }
    std::vector<int> Run() {
        for (int round = 0; round < bracket.RoundCount(); round++) {
            if (round) bracket.FillRound(round);
            for (int heat = bracket.NextHeat(round); heat >= 0; heat = bracket.NextHeat(round)) Race(heat);
        }
        return bracket.Placings(entrants);
    }

    int entrants, gone = 0;
    std::mt19937* chance = nullptr;  // if set, it decides everything at random
    std::vector<int> order;
    std::array<DragLane, 2 * DragBracket::MaxHeats> lanes{};
    std::array<int, DragBracket::MaxHeats> winners{};
    DragBracket bracket{lanes, winners, 2};
    DragWitness witness;  // the copy of the event in another player's game
};

TEST(DragBracketTest, EachPlaceIsRacedForAndTheFinalComesLast) {
    const std::pair<int, std::vector<int>> kOrders[] = {
        {1, {}}, {2, {0, 1}}, {3, {1, 2}}, {4, {0, 1, 3, 2}}, {8, {0, 1, 2, 3, 6, 7, 4, 5, 11, 10, 9, 8}}};
    for (const auto& [entrants, order] : kOrders) {
        Event event(entrants);
        const std::vector<int> placings = event.Run();
        EXPECT_EQ(event.order, order) << entrants;
        ASSERT_EQ(int(placings.size()), entrants);
        EXPECT_EQ(event.bracket.Champion(), 1);
        if (entrants != 3)  // with three entrants, the third one has fewer rounds without a rival
            for (int place = 0; place < entrants; place++)
                if (entrants < 8 || place < 2) EXPECT_EQ(placings[std::size_t(place)], place + 1) << entrants;
    }
}

TEST(DragBracketTest, WhoLeavesLosesAndHoldsUpNobody) {
    Event event(6);
    event.gone = 4;
    const std::vector<int> placings = event.Run();
    EXPECT_EQ(event.order, (std::vector{1, 3, 4, 5, 10, 9, 8}));
    EXPECT_EQ(placings.size(), 6u);
    EXPECT_EQ(placings[0], 1);
    EXPECT_EQ(event.bracket.BestCleanMs(4), INT_MAX);
}

TEST(DragBracketTest, RoundsThatSomeoneHasWonAreWorthTheirPlaceWhateverTheHostSays) {
    std::mt19937 chance(7);
    for (int i = 0; i < 2000; i++) {  // an honest host never reports a place worse than this limit
        Event event(1 + i % 8);
        event.chance = &chance;
        const std::vector<int> placings = event.Run();
        for (std::size_t place = 0; place < placings.size(); place++)
            ASSERT_LE(int(place) + 1, event.bracket.WorstPlaceOf(placings[place], 0)) << i;
    }
    const struct {
        int entrants;
        unsigned won;
        int place;
    } kCases[] = {{2, 0b011, 1}, {2, 0b010, 2}, {4, 0b11, 1}, {4, 0b01, 2}, {4, 0b10, 3}, {8, 0b111, 1}, {8, 0b101, 3}};
    for (const auto& [entrants, won, place] : kCases) {
        Event event(entrants);
        event.Run();
        // This entrant has lost every race.
        EXPECT_EQ(event.bracket.WorstPlaceOf(entrants, won), place) << entrants << " " << won;
    }
}

TEST(DragBracketTest, OtherGamesShowWhoHasWonWhateverTheHostSays) {
    std::mt19937 chance(7);
    for (int i = 0; i < 2000; i++) {
        Event event(2 + i % 7);
        event.chance = &chance;
        event.Run();
        const auto lanes = event.lanes;
        const auto winners = event.winners;
        event.witness.Correct(event.bracket, -1);
        ASSERT_TRUE(lanes == event.lanes && winners == event.winners) << "of an honest host: " << i;
    }
    for (const int entrants : {2, 4, 8}) {
        Event event(entrants);
        const std::vector<int> placings = event.Run();
        const int last = event.order.back(), friends = entrants;
        event.winners[std::size_t(last)] = friends, event.lanes[std::size_t(2 * last)] = {friends};
        if (event.bracket.IsRaceOff()) std::ranges::fill(event.winners, friends);
        ASSERT_EQ(event.bracket.Champion(), friends);
        event.witness.Correct(event.bracket, last);
        if (entrants > 2) EXPECT_EQ(event.bracket.Champion(), friends) << "it's still being raced";
        event.witness.Correct(event.bracket, -1);
        EXPECT_EQ(event.bracket.Champion(), 1) << entrants;
        EXPECT_EQ(event.bracket.Placings(entrants), placings) << entrants;
        event.winners[std::size_t(last)] = friends;
        event.witness.Doubt(last);
        event.witness.Correct(event.bracket, -1);
        EXPECT_EQ(event.winners[std::size_t(last)], friends) << "whose rival may have lost the line";
    }
}

TEST(DragBracketTest, WhoeverLeadsTheMatchDoesNotWinByEndingAHeat) {
    using enum LaneFlags;
    constexpr int kLeader = 1, kRival = 2;
    const struct {
        const char* name;
        int ready, start, end, winner, leader;  // ticks, entrants
        LaneFlags rival;
        bool wasAway;
        int expected;
    } kCases[] = {{"calls the rival absent", 10, 0, 200, 1, kLeader, None, false, kRival},
                  {"at once", 0, 0, 20, 1, kLeader, None, false, kRival},
                  {"who was not ready in time", 0, 0, 600, 1, kLeader, None, false, 0},
                  {"who is ready at last", 590, 0, 600, 1, kLeader, None, false, 0},
                  {"whose line was lost", 10, 0, 200, 1, kLeader, None, true, 0},
                  {"ends the race", 10, 100, 500, 1, kLeader, None, false, kRival},
                  {"when its time is up", 10, 100, 1200, 1, kLeader, None, false, 0},
                  {"as the rival has given up", 10, 100, 500, 1, kLeader, Forfeit, false, 0},
                  {"as the rival has finished after a foul", 10, 100, 500, 1, kLeader, Finished | Foul, false, 0},
                  {"and loses", 10, 100, 500, 2, kLeader, None, false, 0},
                  {"of two others", 10, 100, 500, 1, 3, None, false, 0}};
    for (const auto& one : kCases) {
        DragWitness witness;
        witness.Begin(0, {kLeader, kRival}, true, 1);
        if (one.ready) witness.HearReady(1, one.ready);
        if (one.wasAway) witness.Miss(1);
        if (one.start) witness.Start(one.start), witness.Start(one.start + 50);
        witness.Hear(0, 1, {kRival, 0, 5000, one.rival});
        const int before = witness.WinnerOf(0);
        witness.End(0, one.end, one.winner, one.leader, {.late = 100, .intro = 500, .race = 1100});
        EXPECT_EQ(witness.WinnerOf(0), one.expected ? one.expected : before) << one.name;
    }
}

TEST(DragBracketTest, TheFirstAtTheFinishWins) {
    using enum LaneFlags;
    const DragLane fast{1, 100, 9000, Finished}, slow{2, 50, 9500, Finished}, early{3, -1, 8000, Finished | Foul},
        late{4, 0, 0, Dnf}, gone{5, 0, 0, Forfeit}, empty{};
    const struct {
        DragLane a, b;
        float progressA, progressB;
        int winner;
    } kCases[] = {{fast, slow, 0, 0, 0}, {slow, fast, 0, 0, 1},       {fast, fast, 0, 0, 0}, {fast, early, 0, 0, 1},
                  {late, slow, 1, 0, 1}, {late, late, 0.5f, 0.6f, 1}, {gone, late, 1, 0, 1}, {gone, empty, 0, 0, -1}};
    for (const auto& [a, b, progressA, progressB, winner] : kCases)
        EXPECT_EQ(DragBracket::PickWinnerLane(a, b, progressA, progressB), winner) << a.entrant << " " << b.entrant;
}

// The board shows a tree of seven races. Races for lower places aren't on it.
TEST(DragBracketTest, TheWayToTheFinalIsOnTheBoard) {
    const std::pair<int, std::vector<int>> kBoards[] = {
        {2, {6, 6, 6}}, {4, {4, 5, 6, -1}}, {8, {0, 1, 2, 3, 4, 5, -1, -1, 6, -1, -1, -1}}};
    for (const auto& [size, matches] : kBoards)
        for (int heat = 0; heat < int(matches.size()); heat++)
            EXPECT_EQ(Event(size).bracket.BoardMatch(heat), matches[std::size_t(heat)]) << size << " " << heat;
}

TEST(DragBracketTest, WhoHasNoOtherRaceIsOut) {
    Event event(4);
    // The first entrant races against the fourth.
    for (const int lane : {0, 1}) event.lanes[std::size_t(lane)].flags = LaneFlags::Forfeit;
    event.bracket.Decide(0, 0, 0);
    event.Race(1);
    EXPECT_FALSE(event.bracket.IsOut(1));  // the next round hasn't been drawn yet
    event.bracket.FillRound(1);
    for (int entrant = 1; entrant <= 4; entrant++) EXPECT_EQ(event.bracket.IsOut(entrant), entrant == 1 || entrant == 4);
}

TEST(DragBracketTest, AMajorityGoesOnWithoutWhoIsAway) {
    using enum DragBracket::HoldVerdict;
    EXPECT_EQ(DragBracket::DecideHold(3, 3, 0, 4, false), Resume);
    EXPECT_EQ(DragBracket::DecideHold(3, 1, 2, 4, false), Wait);
    EXPECT_EQ(DragBracket::DecideHold(3, 1, 3, 4, false), Forfeit);
    EXPECT_EQ(DragBracket::DecideHold(3, 1, 0, 4, true), Forfeit);
    EXPECT_EQ(DragBracket::DecideHold(0, 0, 0, 4, false), Forfeit);
}

}  // namespace
}  // namespace game
