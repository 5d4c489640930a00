#include "engine/net/session/seats.h"

#include <algorithm>

namespace engine::wire {

// A seated guest can only leave, so nobody can be seated twice.
static bool MayFollow(Seats::State before, Seats::State next) {
    using enum Seats::State;
    switch (next) {
        case Silent: return false;
        case Proving:
        case Watching: return before == Silent;
        case Waiting: return before == Silent || before == Proving || before == Knocking;
        case Knocking: return before == Waiting;
        case Seated: return before == Waiting || before == Knocking;
        case Leaving: return before != Leaving;
    }
    return false;
}

bool Seats::Move(int number, State to, int room) {
    const auto found = guests_.find(number);
    if (found == guests_.end() || !MayFollow(found->second.state, to)) return false;
    const Guest before = std::exchange(found->second, {to, room});
    mayWait_ |= to == State::Waiting;
    if (before.state == State::Seated)
        Change(before.room, [&](std::vector<Seat>& seats) {
            std::erase_if(seats, [&](const Seat& seat) { return seat.guest == number; });
        });
    return true;
}

// A guest who is waiting has asked the leader, so a new leader must be asked again.
void Seats::Change(int number, auto change) {
    const auto leader = [seats = &rooms_.at(number).seats] { return seats->empty() ? 0 : seats->front().join; };
    const uint32_t before = leader();
    std::vector<Seat>& seats = rooms_.at(number).seats;
    change(seats);
    for (auto next = seats.begin(), seat = next; seat != seats.end(); ++seat)  // moves absent players to the end
        if (!seat->absent) std::rotate(next++, seat, seat + 1);
    const auto rightful = std::ranges::find_if(seats, [](const Seat& seat) { return seat.leadsByRight && !seat.absent; });
    if (rightful != seats.end()) std::rotate(seats.begin(), rightful, rightful + 1);
    if (leader() == before) return;
    for (const auto& [guest, known] : guests_)
        if (known.state == State::Knocking && known.room == number) Move(guest, State::Waiting);
}

// ---- Guests

void Seats::Arrive(int guest) { guests_.try_emplace(guest); }

void Seats::Forget(int guest) {
    Leave(guest);
    guests_.erase(guest);
}

// Each object stores the join number of its maker. When all numbers were used, they start again, without those that still
// belong to a player or an object.
Seat* Seats::Sit(int guest, int number, bool leadsByRight, const std::function<bool(uint32_t)>& isInUse) {
    const bool asksElsewhere = StateOf(guest) == State::Knocking && RoomOf(guest) != number;
    if (asksElsewhere || IsFull(number) || !Move(guest, State::Seated, number)) return nullptr;
    PlayerRef player{1};
    while (std::ranges::count(In(number), player, &Seat::player)) player.number++;
    uint32_t& join = rooms_.at(number).lastJoin;
    do join = join % (kIdsPerJoin - 1) + 1;
    while (std::ranges::count(In(number), join, &Seat::join) || (isInUse && isInUse(join)));
    Change(number, [&](std::vector<Seat>& seats) { seats.push_back({guest, player, join, leadsByRight}); });
    return SeatOf(guest);
}

std::optional<int> Seats::NextWaiting() {
    if (!mayWait_) return {};
    const auto found = std::ranges::find(guests_, State::Waiting, [](const auto& guest) { return guest.second.state; });
    mayWait_ = found != guests_.end();
    return mayWait_ ? std::optional(found->first) : std::nullopt;
}

Seats::State Seats::StateOf(int guest) const {
    const auto found = guests_.find(guest);
    return found == guests_.end() ? State::Leaving : found->second.state;
}

int Seats::RoomOf(int guest) const {
    const auto found = guests_.find(guest);
    return found == guests_.end() ? 0 : found->second.room;
}

Seat* Seats::SeatOf(int guest) {
    if (StateOf(guest) != State::Seated) return nullptr;
    return &*std::ranges::find(In(RoomOf(guest)), guest, &Seat::guest);
}

// ---- Rooms

int Seats::Open(int seats) {
    rooms_.emplace(++lastRoom_, Room{std::size_t(seats)});
    return lastRoom_;
}

void Seats::Close(int number) {
    for (const auto& [guest, known] : guests_)
        if (known.room == number) Move(guest, known.state == State::Knocking ? State::Waiting : State::Leaving);
    rooms_.erase(number);
}

std::span<Seat> Seats::In(int room) { return rooms_.at(room).seats; }

bool Seats::IsFull(int number) const {
    const Room& room = rooms_.at(number);
    return room.seats.size() >= room.most;
}

void Seats::Lead(int room, PlayerRef player) {
    Change(room, [&](std::vector<Seat>& seats) {
        const auto chosen = std::ranges::find(seats, player, &Seat::player);
        if (chosen != seats.end() && !chosen->absent) std::rotate(seats.begin(), chosen, chosen + 1);
    });
}

void Seats::SetAbsent(int guest, bool absent) {
    if (!SeatOf(guest)) return;
    Change(RoomOf(guest), [&](std::vector<Seat>&) { SeatOf(guest)->absent = absent; });
}

}  // namespace engine::wire
