#pragma once

#include <map>
#include <optional>
#include <string>

#include "engine/net/session/seats.h"

namespace engine::wire {

// One session as the relay keeps it: what its players share, and who may do what with it. Who they are is for Seats to say.
// Whoever changes that tells the room afterwards, which then tells the players.
class Room {
public:
    SessionInfo info;
    std::optional<std::string> owner;  // the account that it belongs to; nothing: nobody can tell
    const bool isWorld;                // the backend has named it, and says who gets in and who leads by right

    Room(Seats& seats, int number, SessionInfo info, std::optional<std::string> owner, bool isWorld)
        : info(std::move(info)), owner(std::move(owner)), isWorld(isWorld), seats_(seats), number_(number) {}

    std::span<Seat> Players() const { return seats_.In(number_); }  // the leader first
    const Seat& Leader() const { return Players().front(); }        // only call it while somebody is in the room
    const Seat* Find(PlayerRef) const;
    // Visitors keep a world running, but nobody needs their leave to come in.
    bool IsLedByVisitor() const { return isWorld && !Players().empty() && !Leader().leadsByRight; }
    bool StandsIn() const;  // a visitor leads for a moment, since the games of all builders are silent
    bool IsFull() const { return seats_.IsFull(number_); }
    bool HasThingsOf(uint32_t join) const;  // whether objects exist that this player has made or owns
    bool AllAbsent() const { return Players().empty() || Players().front().absent; }  // then nobody could let a newcomer in

    void Welcome(const Seat&);  // tells the others of a player who has just joined, and sends that player all that is there
    void SeeOff(PlayerRef);     // after a player has left: passes on their objects, and tells the others
    void TellAbsent(const Seat&);

    void Take(Seat& from, Link::Message&, uint32_t version);  // drops what this player may not do. Throws BrokenPacket
    void AddState(PlayerRef to, Link&) const;
    void Tick();  // call it in each tick, before the state is sent
    void Ping(uint32_t milliseconds);

private:
    struct Share {
        std::size_t objects = 0, words = 0;
    };
    struct Thing {
        Birth birth;  // its authority is always the present one
        std::shared_ptr<WordTable> words;
        std::string maker = {};  // address of the guest who made the object; empty: the leader made it
        uint32_t owner = 0;      // its player's `join`, since player numbers are used again
        // Runs the session itself, since it was there before the first player's own object. A world would end without it, so
        // visitors who lead one can neither remove it nor make it twice.
        bool isSessions = false;
        bool changedHands = false;           // whether an object got another owner in this tick
        std::optional<PlayerRef> next = {};  // who gets it in the next tick
    };

    void TakeWords(Seat&, Reader&, uint32_t version);
    void Spawn(Seat&, Reader&);
    bool IsTooMuch(const Seat& from, std::size_t words) const;
    void Despawn(const Seat&, NetworkId);
    void AskAuthority(Seat&, Reader&);
    void PassOn(Seat&, Call);
    void ChangeInfo(Seat&, Reader&);
    void PassLead(Seat& from, PlayerRef);
    void FollowLeader();
    void GiveAuthority(Thing&, PlayerRef);
    void Charge(Seat&, std::size_t bytes, std::size_t leastListeners = 0);
    void Tell(Topic, const Writer&, const Seat* but = nullptr);
    bool IsLeader(const Seat& seat) const { return &seat == &Leader(); }
    bool IsThereOnce(const std::string& path) const;
    Thing* Find(NetworkId);
    const Seat* OwnerOf(const Thing&) const;  // nullptr: nobody's, or the owner has left

    Seats& seats_;
    const int number_;
    uint32_t toldLeader_ = 0;  // the join number of the leader whom players were last told of
    std::map<NetworkId, Thing> things_;
    std::map<std::string, Share> shares_;  // how much of the room's limits each maker has used, by address
    std::vector<NetworkId> changedHands_;  // objects whose authority has changed in this tick
    std::size_t allWords_ = 0;
};

}  // namespace engine::wire
