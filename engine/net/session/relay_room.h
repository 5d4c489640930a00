#pragma once

#include <map>

#include "engine/net/session/link.h"
#include "engine/net/session/ticket.h"

namespace engine::wire {

// One session as the relay keeps it: its players and objects, and who may do what with them.
class Room {
public:
    struct Member {
        Link* link;  // outlives the member's stay
        PlayerRef player;
        uint32_t join;  // never used again in this room
        PlayerIdentity identity = {};
        NetworkId object = {};
        uint32_t roundTripMs = 0;
        bool absent = false;     // the player's game has fallen silent
        std::size_t caused = 0;  // bytes that others were sent because of this player. The owner sets it back
    };

    SessionInfo info;

    std::optional<EndReason> Refusal() const;  // of a newcomer
    PlayerRef Join(Link&, PlayerIdentity = {});
    void Leave(PlayerRef);
    Member* Find(PlayerRef);
    Member* Master() { return members_.empty() ? nullptr : &members_.front(); }
    bool AllAbsent() const { return members_.empty() || members_.front().absent; }  // nobody would let a newcomer in
    void SetAbsent(PlayerRef, bool);  // an absent master is one no more, as long as somebody else is there

    void Take(PlayerRef from, Link::Message&, uint32_t version);  // what they may not do is dropped. Throws BrokenPacket
    void AddState(PlayerRef to, Link&) const;
    void Tick();  // before the state that is due
    void Ping(uint32_t milliseconds);

private:
    struct Thing {
        Birth birth;  // with the authority of now
        std::shared_ptr<WordTable> words;
        uint32_t owner = 0;                  // the join of its player: another may have the same number later
        bool changedHands = false;           // in this tick
        std::optional<PlayerRef> next = {};  // to whom it goes in the next one
    };

    void TakeWords(Member&, Reader&, uint32_t version);
    void Spawn(Member&, Reader&);
    void Despawn(const Member&, NetworkId);
    void AskAuthority(Member&, Reader&);
    void PassOn(Member&, Call);
    void ChangeInfo(Reader&);
    void MakeMaster(PlayerRef);
    void PutPresentFirst();
    void FollowMaster();
    void GiveAuthority(Thing&, PlayerRef);
    void Charge(Member&, std::size_t bytes, std::size_t leastListeners = 0);
    void Tell(Topic, const Writer&, const Member* but = nullptr);
    Thing* Find(NetworkId);
    Member* OwnerOf(const Thing&);  // nullptr: nobody's, or the owner has left

    std::vector<Member> members_;  // in the order they came, the absent ones last
    std::map<NetworkId, Thing> things_;
    std::vector<NetworkId> changedHands_;  // in this tick
    std::size_t allWords_ = 0;
    uint32_t joins_ = 0;
};

}  // namespace engine::wire
