#pragma once

#include <span>

#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

// How the session's last match has ended. Players who lost the line before they could see that, and are back in time, read their
// place here and are paid, though all are in the room again or drive the next match. Those who have seen it have called Award.
class LastMatch final : public engine::NetworkBehaviour {
public:
    struct Place {
        engine::NetText<16> account;  // account and name identify the player
        engine::NetText<32> name;
        int awayTick;  // since when they have been gone; 0: they are here
        int place;     // counts from 1. 0: it was a draw
    };
    static inline engine::Ref<LastMatch> current;

    void State_Keep(const engine::NetworkObject& match, std::span<const Place>, bool pays);  // for the host to call

    void OnSpawned() override;
    void OnUpdate() override;
    void OnDespawned(bool) override;
    static void Describe(engine::Type<LastMatch>&);

private:
    void TellOwnPlace() const;

    engine::Net<engine::NetworkId> netMatch_{this};
    engine::NetList<Place, 8> netPlaces_{this};
    engine::Net<bool> netPays_{this};

    engine::NetworkId told_;
    int cameTick_ = 0;        // when this game came into the session
    double nextPayment_ = 0;  // real time
};

}  // namespace game
