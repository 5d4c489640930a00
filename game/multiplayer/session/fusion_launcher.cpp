#include "game/multiplayer/session/fusion_launcher.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/qa/snagwire.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/moderation/moderation.h"
#include "game/multiplayer/session/authority.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

const char* NameOf(FusionConnectionStatus status) {
    static constexpr const char* kNames[] = {"Disconnected", "Connecting", "Failed", "Connected", "Reconnecting"};
    return kNames[int(status)];
}

void FusionLauncher::OnAwake() {
    SetupNetworkRunner();
    Call(&FusionLauncher::EvictStaleReassemblyBuffers, 30, 5);
}

void FusionLauncher::OnDestroy() { ShutdownForModeExit(); }

void FusionLauncher::SetupNetworkRunner() {
    Snagwire::MemoryMark("mp: runner setup");
    SetConnectionStatus(FusionConnectionStatus::Connecting);
    intentionalLeave_ = false;  // the intention was about the last session
    networkRunner = &SceneObject::Create("FusionNetworkRunner", GetTransform().Parent()).Add<NetworkSession>();
    networkRunner->AddTarget(*this);
}

void FusionLauncher::SetConnectionStatus(FusionConnectionStatus status) {
    connectionStatus = status;
    OnlineChat::isInSession = status == FusionConnectionStatus::Connected || status == FusionConnectionStatus::Reconnecting;
    Bug::Breadcrumb(fmt::format("[MP] {}", NameOf(status)));
}

// ---- Players who join and leave

void FusionLauncher::OnConnected(NetworkSession&) { SetConnectionStatus(FusionConnectionStatus::Connected); }

bool FusionLauncher::IsSessionJoinAllowed(const NetworkSession& runner, std::string& reason) {
    if (runner.Info() && !runner.Info()->open) return reason = "session is CLOSED", false;
    const auto most = FusionSessionInfo::TryGetSessionInt(&runner, "MaxPlayers", "IsSessionJoinAllowed");
    const int active = int(runner.Players().size());
    if (!most || active < *most) return true;
    reason = fmt::format("session is full ({0}/{1})", active, *most);
    return false;
}

bool FusionLauncher::OnNewcomer(NetworkSession& runner, Span token) {
    std::string reason;
    const std::string account(AsText(token));
    if (!IsSessionJoinAllowed(runner, reason)) {
        Log::Warning(fmt::format("[MP][Launcher] Refused connection requested by {0}: {1}", account, reason));
        return false;
    }
    if (!MultiplayerModeration::instance || MultiplayerModeration::instance->MayEnter(account)) return true;
    Log::Warning("[MP][ModGate] Refused banned/cooled-down join: " + account);
    return false;
}

void FusionLauncher::OnPlayerJoined(NetworkSession&, PlayerRef player) { onPlayerJoinedAction.Raise(player); }

void FusionLauncher::OnPlayerLeft(NetworkSession& runner, PlayerRef player) {
    using namespace NetworkAuthorityService;
    if (!runner.Connected()) return;
    onPlayerLeftAction.Raise(player);
    for (NetworkTruck* truck : NetworkEntity::GetTrucks())
        if (IsDrivenBy(truck, player)) truck->RequestClearDriver();
    if (!runner.IsMaster()) return;
    for (const NetworkPlayer* left : NetworkEntity::Players()) {
        if (left->InputAuth() != player) continue;
        RequestStateAuthorityIfNeeded(left->Network());
        RequestStateAuthorityIfNeeded(runner.Find(left->truckObject));
    }
}

void FusionLauncher::OnPlayerAbsent(NetworkSession&, PlayerRef player, bool absent) {
    Log::Info(fmt::format("[MP][Launcher] Player {} {}", player.number, absent ? "has fallen silent" : "is back"));
}

void FusionLauncher::OnMasterChanged(NetworkSession& runner) {
    Log::Info(fmt::format("[MP][Launcher] Player {} leads the session now", runner.Master().number));
}

// ---- Large records

void FusionLauncher::SendReliableDataSet(PlayerRef to, Span set, ReliableDataType type) const {
    if (set.empty())
        return Log::Warning(
            fmt::format("[MP][FusionLauncher][SendReliableDataSet] Ignored empty reliable payload for {0}", to));
    if (!networkRunner || !to) return;
    for (const Bytes& block : ReliableDataBlock::Cut(networkRunner->Local(), type, set)) networkRunner->Send(to, block);
}

void FusionLauncher::SendReliableDataSetToAll(Span set, ReliableDataType type) const {
    if (set.empty() || !networkRunner) return;
    for (const Bytes& block : ReliableDataBlock::Cut(networkRunner->Local(), type, set))
        networkRunner->Send({}, block);  // the relay passes one block on to all others
}

void FusionLauncher::OnData(NetworkSession&, PlayerRef from, Span message) {
    if (const auto set = reassembly_.ReceiveReliableDataBlock(from, message, Time::Unscaled()))
        onDataSetReceivedAction.Raise(*set);
}

void FusionLauncher::EvictStaleReassemblyBuffers() {
    reliableDataReassemblyEvictionsThisSession += reassembly_.EvictStaleReassemblyBuffers(Time::Unscaled());
}

void FusionLauncher::Describe(Type<FusionLauncher>& t) {
    t.Name("MultiplayerFusion.FusionLauncher").Base<Behaviour>();
    t.Field("fussionSessionInfoPrefab", &FusionLauncher::fussionSessionInfoPrefab);
    t.Field("sceneManagerPrefab", &FusionLauncher::sceneManagerPrefab);
}

}  // namespace game
