#include "engine/net/session/seats.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "tests/chance.h"

namespace engine::wire {
namespace {

using State = Seats::State;

TEST(SeatsTest, WhoeverLeadsIsThereAndIsAskedAnew) {
    Seats seats;
    const int room = seats.Open(2);
    for (const int guest : {1, 2, 3, 4}) seats.Arrive(guest), seats.Wait(guest);
    EXPECT_EQ(seats.Sit(1, room)->player, PlayerRef{1});
    EXPECT_EQ(seats.Sit(2, room)->player, PlayerRef{2});
    EXPECT_FALSE(seats.Sit(2, room)) << "twice";
    EXPECT_FALSE(seats.Sit(3, room)) << "full";
    EXPECT_TRUE(seats.Knock(3, room) && seats.Knock(4, room));
    EXPECT_FALSE(seats.NextWaiting());

    seats.SetAbsent(1, true);
    EXPECT_EQ(seats.In(room)[0].guest, 2);
    EXPECT_EQ(seats.StateOf(3), State::Waiting);
    seats.Forget(3), seats.Knock(4, room);
    seats.Lead(room, {1});
    EXPECT_EQ(seats.In(room)[0].guest, 2) << "nobody who is absent leads";
    EXPECT_EQ(seats.StateOf(4), State::Knocking);
    seats.Leave(2);
    EXPECT_EQ(seats.NextWaiting(), 4);
    EXPECT_EQ(seats.Sit(4, room)->player, PlayerRef{2});
    seats.Close(room);
    for (const int guest : {1, 2, 3, 4}) EXPECT_EQ(seats.StateOf(guest), State::Leaving);
}

TEST(SeatsTest, ARoomStaysOpenHoweverManyHaveComeAndGone) {
    Seats seats;
    const int room = seats.Open(2), host = 1, other = 2;
    seats.Arrive(host), seats.Wait(host);
    const uint32_t hosts = seats.Sit(host, room)->join, left = 7;
    for (uint32_t i = 0; i < 2 * kIdsPerJoin; i++) {
        seats.Arrive(other), seats.Wait(other);
        const Seat* const seat = seats.Sit(other, room, false, [&](uint32_t join) { return join == left; });
        ASSERT_TRUE(seat) << i;
        ASSERT_TRUE(seat->join > 0 && seat->join < kIdsPerJoin && seat->join != hosts && seat->join != left) << seat->join;
        seats.Forget(other);
    }
}

// Checks the rules that seats.h promises.
void Check(Seats& seats, const std::map<int, int>& rooms, int guests) {  // rooms: the number of seats of each
    std::map<int, int> seated;
    for (const auto& [room, most] : rooms) {
        const auto there = seats.In(room);
        std::set<PlayerRef> numbers;
        for (const Seat& seat : there) seated[seat.guest]++, numbers.insert(seat.player);
        ASSERT_LE(int(there.size()), most);
        ASSERT_EQ(numbers.size(), there.size());
        ASSERT_TRUE(std::ranges::is_sorted(there, {}, &Seat::absent));
        const auto mayLead = [](const Seat& seat) { return seat.leadsByRight && !seat.absent; };
        ASSERT_TRUE(std::ranges::none_of(there, mayLead) || mayLead(there[0]));
    }
    for (int guest = 0; guest < guests; guest++) {
        const State state = seats.StateOf(guest);
        ASSERT_EQ(seated[guest], state == State::Seated);
        ASSERT_EQ(seats.RoomOf(guest) != 0, state == State::Seated || state == State::Knocking);
        ASSERT_TRUE(!seats.RoomOf(guest) || rooms.contains(seats.RoomOf(guest)));
    }
}

TEST(SeatsTest, ByChanceNobodyEverSitsTwiceOrTooMany) {
    constexpr int kGuests = 12;
    ByChance(3000, [](std::mt19937& random) {
        Seats seats;
        std::map<int, int> rooms;
        for (int step = 0; step < 300 && !testing::Test::HasFatalFailure(); step++) {
            const int guest = int(random() % kGuests);
            const int room = rooms.empty() ? 0 : std::next(rooms.begin(), int(random() % rooms.size()))->first;
            switch (random() % 12) {
                case 0:
                    if (const int most = int(random() % 4 + 1); rooms.size() < 3) rooms[seats.Open(most)] = most;
                    break;
                case 1: seats.Watch(guest); break;
                case 2: seats.Forget(guest); break;
                case 3: seats.Leave(guest); break;
                case 4:
                    if (room && random() % 8 == 0) seats.Close(room), rooms.erase(room);
                    break;
                case 5: seats.SetAbsent(guest, random() % 2); break;
                case 6:
                    if (room) seats.Lead(room, {int(random() % 5)});
                    break;
                case 7:
                    if (room) seats.Knock(guest, room);
                    break;
                case 8:
                case 9:
                    if (room) seats.Sit(guest, room, random() % 4 == 0);
                    break;
                default: seats.Arrive(guest), seats.Wait(guest);
            }
            Check(seats, rooms, kGuests);
        }
    });
}

}  // namespace
}  // namespace engine::wire
