#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace MultiplayerFusion {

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

    static inline constinit engine::Event<> OnStateAuthChanged, OnAllNetworkSystemsTakenAction;
    static inline std::function<PlayerRef(engine::NetworkSession&)> PreferredNextAuthority;

    engine::Net<PlayerRef> net_networkSystemsStateAuth{this};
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

    engine::Remote<> RPC_SetStateAuthorityFocused{this, From::Anyone, To::All, &Self::Focus};
    engine::Remote<> RPC_ResetCurrentStateAuthPing{this, From::Authority, To::All, &Self::Hear};
    engine::Remote<bool> RPC_InvokeStateAuthorityCheck{this, From::Anyone, To::All, &Self::Watch};

    void Focus() { isStateAuthorityFocused = true; }
    void Hear() { failedStateAuthPingCount = 0, isStateAuthorityFocused = true; }
    void Watch(bool);
    void Announce();
    void StateAuthorityInvoke();
    void CheckStateAuthorityTimeout();
    engine::Task<> AssignNewStateAuth();
    engine::Task<> AskCandidate(PlayerRef);
    engine::Task<> Resume(int pauseToken);

    std::vector<engine::Ref<engine::NetworkObject>> networkSystems;
    bool fromPause = false, isStateAuthorityFocused = true, allSystemsTakenFired = false;
    int m_pauseToken = 0;
    int failedStateAuthPingCount = 0;  // -1: it has given up on the holder
};

}  // namespace MultiplayerFusion
