#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "engine/net/session/link.h"

namespace engine::wire {

// A player's place in a room.
struct Seat {
    // Set by Seats, for all others to read.
    int guest;                  // the connection
    PlayerRef player;           // the lowest number that was free
    uint32_t join;              // unique in this room, also among players who have left but whose things are still there
    bool leadsByRight = false;  // the backend has given the player this right
    bool absent = false;        // the player's game has fallen silent

    // Set by the room that the player is in.
    Link* link = nullptr;  // outlives the player's stay
    std::string address = {};
    PlayerIdentity identity = {};
    uint32_t person = 0;  // a number, the same for all seats that may belong to one person
    NetworkId object = {};
    uint32_t roundTripMs = 0;
    std::size_t caused = 0;  // bytes that others were sent because of this player. Whoever counts them sets it back
};

// Who is where at a relay. Nobody sits down, gets up or leads anywhere but here, and every step is one that the switch in
// seats.cpp allows. It sends nothing and calls nobody back, so whoever acts on one answer finds the next one up to date.
//
// At any time: a guest has one seat if they are Seated, and else none; a room has no more players than seats; its leader
// comes first, is only absent if all are, and leads by right if anybody who is there does.
class Seats {
public:
    enum class State {
        Silent,    // has said nothing yet
        Proving,   // has been asked to prove that their key is their own
        Watching,  // only wants to see the list of sessions
        Waiting,   // wants a seat, and somebody has to decide: see NextWaiting
        Knocking,  // the leader of a room has been asked. Waits again if another leads it meanwhile, or nobody
        Seated,
        Leaving,  // was told to go
    };

    // ---- Guests, by their connection. False, or no seat: that can't happen now, and nothing has changed ----
    void Arrive(int guest);
    bool Prove(int guest) { return Move(guest, State::Proving); }
    bool Watch(int guest) { return Move(guest, State::Watching); }
    bool Wait(int guest) { return Move(guest, State::Waiting); }
    bool Knock(int guest, int room) { return Move(guest, State::Knocking, room); }
    Seat* Sit(int guest, int room, bool leadsByRight = false, const std::function<bool(uint32_t join)>& isInUse = {});
    bool Leave(int guest) { return Move(guest, State::Leaving); }
    void Forget(int guest);  // the connection is gone

    std::optional<int> NextWaiting();  // until nobody is, after whatever has happened

    State StateOf(int guest) const;  // Leaving if the guest is gone already
    int RoomOf(int guest) const;     // where the guest knocks or sits; 0: nowhere
    Seat* SeatOf(int guest);         // pointers to seats are good until somebody sits down or gets up

    // ---- Rooms ----
    int Open(int seats);  // opens a room, and gives its number, counted from 1
    void Close(int room);
    std::span<Seat> In(int room);  // the leader first, the absent last, else as they came
    bool IsFull(int room) const;
    void Lead(int room, PlayerRef);  // makes this player the leader. Players who are absent can't be
    void SetAbsent(int guest, bool);

private:
    struct Guest {
        State state = State::Silent;
        int room = 0;
    };
    struct Room {
        std::size_t most;
        uint32_t lastJoin = 0;
        std::vector<Seat> seats = {};
    };

    bool Move(int guest, State to, int room = 0);
    void Change(int room, auto change);

    std::map<int, Guest> guests_;
    std::map<int, Room> rooms_;
    int lastRoom_ = 0;
    bool mayWait_ = false;  // false: nobody is waiting for a seat, so needn't be looked for
};

}  // namespace engine::wire
