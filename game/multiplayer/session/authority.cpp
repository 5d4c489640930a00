#include "game/multiplayer/session/authority.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

namespace NetworkAuthorityService {

bool IsSharedModeMasterClient(const NetworkSession* runner) { return runner && runner->IsMaster(); }
bool HasStateAuthority(const NetworkObject* object) { return object && object->IsMine(); }
bool IsDrivenBy(const NetworkTruck* truck, PlayerRef player) {
    return truck && truck->IsNetworkStateReady() && truck->driverPlayerRef.Get() == player;
}

bool RequestStateAuthorityIfNeeded(NetworkObject* object) {
    if (HasStateAuthority(object)) return true;
    if (object && object->Id()) object->RequestAuthority();
    return false;
}

bool ReleaseStateAuthorityIfAllowed(NetworkObject* object, bool allowed) {
    if (!allowed || !HasStateAuthority(object)) return false;
    object->ReleaseAuthority();
    return true;
}

}  // namespace NetworkAuthorityService

using namespace NetworkAuthorityService;

static constexpr int failedStateAuthPingLimit = 10;
static constexpr double stateAuthorityCheckRepeatRate = 0.8, kAnnounceEvery = 0.25, kTimeToClaim = 1.2;  // seconds

void SystemsStateAuthorityHandler::OnAwake() {
    FusionUtility* const hub = FusionUtility::instance.Get();
    if (hub && !(hub->ssaHandler && hub->ssaHandler->Network())) hub->SetSSAHandler(this);  // anybody can spawn a second one
}

// Its first holder is told of no change. Silent, he would be deposed by the first watchdog that is started.
void SystemsStateAuthorityHandler::OnSpawned() {
    GetObject().KeepAcrossLoads();
    if (IsMine()) netNetworkSystemsStateAuth = Network()->StateAuthority(), Announce();
}

// ---- The systems

void SystemsStateAuthorityHandler::ModifyNetworkSystemsList(NetworkObject& system, bool add) {
    if (add) networkSystems_.push_back(&system);
    else if (const auto found = std::ranges::find(networkSystems_, Ref(&system)); found != networkSystems_.end())
        networkSystems_.erase(found);
    Log::Info(fmt::format("[MP][SSAHandler] {} is {} systems. Systems count: {}", system.Name(),
                          add ? "added to" : "removed from", networkSystems_.size()));
}

void SystemsStateAuthorityHandler::SystemStateAuthorityTaken(const NetworkObject& system) {
    const auto held = std::ranges::count_if(networkSystems_, &HasStateAuthority, &Ref<NetworkObject>::Get);
    Log::Info(
        fmt::format("[MP][SSAHandler] System Taken: {0}. Now owns {1}/{2}", system.Name(), held, networkSystems_.size()));
    if (held != std::ssize(networkSystems_) || allSystemsTakenFired_)
        return Log::Info("[MP][SSAHandler] Not all systems taken yet. Returning");
    Log::Info("[MP][SSAHandler] All systems taken");
    allSystemsTakenFired_ = true;
    onAllNetworkSystemsTakenAction.Raise();
}

void SystemsStateAuthorityHandler::OnAuthorityChanged() {
    onStateAuthChanged.Raise();
    allSystemsTakenFired_ = false;
    if (!IsMine()) return;
    netNetworkSystemsStateAuth = Network()->StateAuthority();
    Announce();
    for (const auto& system : networkSystems_) RequestStateAuthorityIfNeeded(system.Get());
    rpcInvokeStateAuthorityCheck_(true);
}

// ---- Announcing and watching

void SystemsStateAuthorityHandler::Announce() {
    CancelCalls(&Self::StateAuthorityInvoke);
    Call(&Self::StateAuthorityInvoke, 0, kAnnounceEvery);
}

void SystemsStateAuthorityHandler::StateAuthorityInvoke() {
    if (IsMine() && !fromPause_) rpcResetCurrentStateAuthPing_();
}

void SystemsStateAuthorityHandler::Watch(bool on) {
    CancelCalls(&Self::CheckStateAuthorityTimeout);
    if (!on) return;
    Focus();
    Call(&Self::CheckStateAuthorityTimeout, 0, stateAuthorityCheckRepeatRate);
}

void SystemsStateAuthorityHandler::EnableAuthorityChange(bool enable) {
    Watch(enableAuthorityChange = enable);
    Log::Info(fmt::format("[MP][SSAHandler][State_EnableAuthorityChange()] Enable: {0}", enable));
}

void SystemsStateAuthorityHandler::CheckStateAuthorityTimeout() {
    if (isStateAuthorityFocused_) failedStateAuthPingCount_++;
    if (IsMine() || failedStateAuthPingCount_ < failedStateAuthPingLimit) return;
    isStateAuthorityFocused_ = false;
    failedStateAuthPingCount_ = -1;
    if (enableAuthorityChange) StartRoutine(AssignNewStateAuth());
    else Log::Info("[MP][SSAHandler][CheckStateAuthorityTimeout()] State auth is absent. But authority change is disabled.");
}

// Every peer goes through the same players in the same order, until one has claimed it.
Task<> SystemsStateAuthorityHandler::AssignNewStateAuth() {
    if (!Network()) co_return;
    NetworkSession& runner = Network()->Session();
    PlayerRef candidate = Network()->StateAuthority();
    while (Network() && !isStateAuthorityFocused_ && failedStateAuthPingCount_ == -1) {
        const List<PlayerRef> players = runner.Players();
        const auto next = std::ranges::upper_bound(players, candidate);
        candidate = next == players.end() ? players.front() : *next;
        co_await AskCandidate(candidate);
    }
}

Task<> SystemsStateAuthorityHandler::AskCandidate(PlayerRef candidate) {
    Log::Info(fmt::format("[MP][SSAHandler][AssignNewStateAuth()] Next state auth in line is {}]", candidate));
    if (candidate == Network()->Session().Local() && !fromPause_) {
        rpcSetStateAuthorityFocused_();
        Network()->RequestAuthority();
    }
    co_await RealSeconds(kTimeToClaim, Life());
}

// ---- While the machine sleeps

void SystemsStateAuthorityHandler::OnApplicationPause(bool paused) {
    Log::Info(paused ? "[MP][SSAHAndler] App was Paused" : "[MP][SSAHAndler] App was Unpaused");
    if (!paused) return Resume(pauseToken_).Forget();
    fromPause_ = true;
    pauseToken_++;
    ReleaseStateAuthorityIfAllowed(Network(), enableAuthorityChange);
}

Task<> SystemsStateAuthorityHandler::Resume(int pauseToken) {
    co_await RealSeconds(4, Life());
    if (pauseToken == pauseToken_) fromPause_ = false;
}

Task<> SystemsStateAuthorityHandler::DelayFromPause(std::string label) {
    if (!fromPause_) co_return;
    Log::Info("[MP][SSAHandler][DelayFromPause] Started: " + label);
    co_await RealSeconds(1.5, Life());
    Log::Info("[MP][SSAHandler][DelayFromPause] Ended : " + label);
}

void SystemsStateAuthorityHandler::Describe(Type<SystemsStateAuthorityHandler>& t) {
    t.Name("MultiplayerFusion.SystemsStateAuthorityHandler").Base<NetworkBehaviour>();
}

}  // namespace game
