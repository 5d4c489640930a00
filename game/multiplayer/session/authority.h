#pragma once

#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

class NetworkTruck;

// All of them take a nullptr, and then say no.
namespace NetworkAuthorityService {
bool IsSharedModeMasterClient(const engine::NetworkSession*);
bool HasStateAuthority(const engine::NetworkObject*);
bool IsDrivenBy(const NetworkTruck*, engine::PlayerRef);
bool RequestStateAuthorityIfNeeded(engine::NetworkObject*);  // true: it is here already
bool ReleaseStateAuthorityIfAllowed(engine::NetworkObject*, bool allowed);
}  // namespace NetworkAuthorityService

// Keeps the objects that run a session on one peer: the one who has this. He announces himself four times a second;
// after eight silent seconds the next player in line takes over.
class SystemsStateAuthorityHandler final : public engine::NetworkBehaviour {
public:
    using PlayerRef = engine::PlayerRef;

    static inline constinit engine::Event<> onStateAuthChanged, onAllNetworkSystemsTakenAction;

    engine::Net<PlayerRef> netNetworkSystemsStateAuth{this};
    bool enableAuthorityChange = false;

    void EnableAuthorityChange(bool);
    void ModifyNetworkSystemsList(engine::NetworkObject&, bool add);
    void SystemStateAuthorityTaken(const engine::NetworkObject&);  // each system says so when it has come here
    engine::Task<> DelayFromPause(std::string label);              // for steps that must not follow a sleep at once

    void OnAwake() override;
    void OnSpawned() override;
    void OnAuthorityChanged() override;
    void OnDespawned(bool) override { CancelCalls(); }
    void OnApplicationPause(bool paused) override;

    static void Describe(engine::Type<SystemsStateAuthorityHandler>&);

private:
    using Self = SystemsStateAuthorityHandler;
    using From = engine::From;
    using To = engine::To;

    engine::Remote<> rpcSetStateAuthorityFocused_{this, From::Anyone, To::All, &Self::Focus};
    engine::Remote<> rpcResetCurrentStateAuthPing_{this, From::Authority, To::All, &Self::Hear};
    engine::Remote<bool> rpcInvokeStateAuthorityCheck_{this, From::Anyone, To::All, &Self::Watch};

    void Focus() { isStateAuthorityFocused_ = true; }
    void Hear() { failedStateAuthPingCount_ = 0, isStateAuthorityFocused_ = true; }
    void Watch(bool);
    void Announce();
    void StateAuthorityInvoke();
    void CheckStateAuthorityTimeout();
    engine::Task<> AssignNewStateAuth();
    engine::Task<> AskCandidate(PlayerRef);
    engine::Task<> Resume(int pauseToken);

    std::vector<engine::Ref<engine::NetworkObject>> networkSystems_;
    bool fromPause_ = false, isStateAuthorityFocused_ = true, allSystemsTakenFired_ = false;
    int pauseToken_ = 0;
    int failedStateAuthPingCount_ = 0;  // -1: it has given up on the holder
};

}  // namespace game
