#pragma once

#include <functional>
#include <map>
#include <string>

#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/state.h"

namespace game {

// Orders from the owner and the administrators of a world: nobody builds, nobody builds during events, or everybody or one
// player pauses for a while. Requests go to the host, which asks the backend who they come from, and then tells everybody.
// It is on the same object as the BuildDirector, and does nothing outside worlds.
class BuildOrders final : public engine::NetworkBehaviour {
public:
    using PlayerRef = engine::PlayerRef;

    static inline std::function<bool()> eventActivityProvider;  // whether an event of free roam runs

    engine::Net<bool> netBuildingDisabled{this}, netNoBuildDuringEvents{this};
    engine::Net<int> netGlobalHaltUntilTick{this};

    void Begin(bool disabled, bool noneDuringEvents);  // starts with the orders that the backend has stored
    bool IsBuildHalted(const std::string& userId) const;
    // True once nothing that they built before being stopped can still arrive.
    bool IsLongHalted(const std::string& userId) const;

    // For owners and administrators: the host ignores everybody else. 0 minutes end a halt.
    void RequestSetBuildingEnabled(bool enabled) { rpcSetBuildingEnabled_(enabled); }
    void RequestNoBuildDuringEvents(bool block) { rpcNoBuildDuringEvents_(block); }
    void RequestGlobalHalt(int minutes) { rpcGlobalHalt_(minutes); }
    void RequestBuildHalt(const std::string& userId, int minutes) { rpcRequestBuildHalt_(userId, minutes); }
    void RequestKick(PlayerRef player) { rpcRequestKick_(player); }

    void OnUpdate() override;
    void OnDespawned(bool stillConnected) override;
    static void Describe(engine::Type<BuildOrders>&);

private:
    using From = engine::From;
    using To = engine::To;
    using Self = BuildOrders;

    bool HaltsAll() const;  // stops everybody except the owner
    bool IsHalted(const std::string& userId, double since) const;
    void Tell();
    int TickIn(int minutes) const;
    void IfModerator(engine::Sender, std::function<void()>);
    engine::Task<> AskWhetherModerator(PlayerRef, std::function<void()>);

    void OnSetBuildingEnabled(engine::Sender, bool enabled);
    void OnNoBuildDuringEvents(engine::Sender, bool block);
    void OnGlobalHalt(engine::Sender, int minutes);
    void OnBuildHalt(engine::Sender, std::string userId, int minutes);
    void OnKick(engine::Sender, PlayerRef);
    void SetBuildHalt(engine::Sender, std::string userId, int untilTick);
    engine::Task<> HearOfHalt(PlayerRef from, std::string userId, int untilTick);

    engine::Remote<bool> rpcSetBuildingEnabled_{this, From::Anyone, To::Authority, &Self::OnSetBuildingEnabled};
    engine::Remote<bool> rpcNoBuildDuringEvents_{this, From::Anyone, To::Authority, &Self::OnNoBuildDuringEvents};
    engine::Remote<int> rpcGlobalHalt_{this, From::Anyone, To::Authority, &Self::OnGlobalHalt};
    engine::Remote<std::string, int> rpcRequestBuildHalt_{this, From::Anyone, To::Authority, &Self::OnBuildHalt};
    engine::Remote<std::string, int> rpcSetBuildHalt_{this, From::Authority, To::All, &Self::SetBuildHalt};
    engine::Remote<PlayerRef> rpcRequestKick_{this, From::Anyone, To::Authority, &Self::OnKick};

    // The orders in force: those of the last host who may build everywhere, and before that the backend's.
    struct Orders {
        bool disabled = false, noneDuringEvents = false;
        int haltUntilTick = 0;
    } orders_;
    struct Halt {
        int untilTick = 0;
        double since = 0;
    };
    std::map<std::string, Halt> halts_;  // halts of single players, by account
    double allBuiltAt_ = 0;              // the last time at which building wasn't halted for everybody
    bool led_ = false;                   // whether this player was the host in the last frame
};

}  // namespace game
