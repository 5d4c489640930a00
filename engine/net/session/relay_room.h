#pragma once

#include <map>

#include "engine/net/session/link.h"

namespace engine::wire {

// One session as the relay keeps it: its players and objects, and who may do what with them.
class Room {
public:
    struct Member {
        Link* link;  // outlives his stay
        PlayerRef player;
        uint32_t join;  // never used again in this room
        NetworkId object = {};
        uint32_t roundTripMs = 0;
    };

    SessionInfo info;

    std::optional<EndReason> Refusal() const;  // of a newcomer
    PlayerRef Join(Link&);
    void Leave(PlayerRef);
    Member* Find(PlayerRef);
    Member* Master() { return members_.empty() ? nullptr : &members_.front(); }

    void Take(PlayerRef from, Link::Message&, uint32_t version);  // what he may not do is dropped. Throws BrokenPacket
    void AddState(PlayerRef to, Link&) const;
    void Ping(uint32_t milliseconds);

private:
    struct Thing {
        Birth birth;  // with the authority of now
        std::shared_ptr<WordTable> words;
    };

    void TakeWords(const Member&, Reader&, uint32_t version);
    void Spawn(const Member&, Reader&);
    void Despawn(const Member&, NetworkId);
    void AskAuthority(const Member&, Reader&);
    void PassOn(const Member&, Call);
    void ChangeInfo(Reader&);
    void GiveAuthority(Thing&, PlayerRef);
    void Tell(Topic, const Writer&, const Member* but = nullptr);
    Thing* Find(NetworkId);

    std::vector<Member> members_;  // in the order they came
    std::map<NetworkId, Thing> things_;
    uint32_t joins_ = 0;
};

}  // namespace engine::wire
