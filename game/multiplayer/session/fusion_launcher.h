#pragma once

#include <limits>
#include <optional>
#include <string>

#include "engine/core/event.h"
#include "engine/net/session/session.h"
#include "game/multiplayer/session/reliable_data.h"

namespace game {

enum class FusionConnectionStatus { Disconnected, Connecting, Failed, Connected, Reconnecting };
const char* NameOf(FusionConnectionStatus);

// The only way in which the game joins and leaves sessions. FusionUtility holds it.
// Source files: fusion_launcher.cpp (events, large records), starting.cpp, ending.cpp (leaving, rejoining, switching).
class FusionLauncher final : public engine::Behaviour, public engine::SessionEvents {
public:
    template <class T = void> using Task = engine::Task<T>;
    using NetworkSession = engine::NetworkSession;
    using PlayerRef = engine::PlayerRef;

    static constexpr int MaxPlayers = 16;

    enum class SessionKind { Joined, HostedLobby, Matchmaking };
    struct LobbyCreateArgs {
        std::string sessionName = {};
        int roomCapacity = 0, maxPlayers = 0;  // 16, if they are out of range
        std::string visibility = {}, gamemodeKey = {}, levelName = {}, levelID = {}, regionKey = {}, runMode = {};
    };
    struct JoinOptions {
        bool preserveSessionKind = false, reclaimMemory = true;
        bool quietGameNotFound = false;  // doesn't tell the player that there is no such session
        bool quietRefusal = false;       // doesn't tell the player of other failures
        std::string joinCode = {};       // code of a private session. The code alone is enough to find it
    };

    static inline FusionConnectionStatus connectionStatus = FusionConnectionStatus::Disconnected;
    static inline SessionKind sessionKind = SessionKind::Joined;
    static inline constinit engine::Event<PlayerRef> onPlayerJoinedAction, onPlayerLeftAction;
    // Raised when the session is over, and no other follows
    static inline constinit engine::Event<> onReturnToMultiplayerMenu;

    enum class MenuBegins { ByPlayer, WithRandomMatch, WithOwnLobby };
    static inline MenuBegins menuBegins = MenuBegins::ByPlayer;  // what the multiplayer menu does when it opens next

    engine::Ref<NetworkSession> networkRunner;
    engine::Ref<engine::SceneObject> fussionSessionInfoPrefab, sceneManagerPrefab;

    // ---- Starting. connectionStatus tells how it went ----
    void SetupNetworkRunner();  // call it before each session but the first: a runner starts only once
    Task<> CreateSession(LobbyCreateArgs, bool useExactSessionName = false, engine::Cancel cancelBeforeStart = {});
    // True if joining quietly has failed, and a fresh runner is ready. LastJoinFailure says why it failed.
    Task<bool> JoinSession(std::string sessionName, std::string regionKey, JoinOptions,
                           engine::Cancel cancelBeforeStart = {});
    Task<> RandomSession(std::string multiplayerGamemodeKey, std::string regionKey, int maxPlayers);
    Task<> RecreateStoredLobby();
    engine::EndReason LastJoinFailure() const { return lastJoinFailure_; }

    static std::string DeriveJoinCode(std::string_view deviceId);
    static int ClampPlayerCount(int count) { return count >= 1 && count < MaxPlayers ? count : MaxPlayers; }
    static bool IsSessionJoinAllowed(const NetworkSession&, std::string& reason);
    static const std::string& NetworkVersion() { return NetworkSession::gameVersion; }

    // ---- Ending ----
    void LeaveSession();
    void ShutdownForModeExit();                                                // shows neither a menu nor a message
    Task<bool> SwitchSession(std::string sessionName, std::string regionKey);  // true: the player is in that session now
    const std::string& CurrentRegion() const { return reconnectRegion_; }
    bool IsReconnecting() const { return isReconnecting_; }
    bool IsLeavingIntentionally() const { return intentionalLeave_; }
    bool IsRunnerStartingOrRunning() const { return startGameRunner_ || (networkRunner && networkRunner->Running()); }

    // ---- Records of up to 256,000 bytes ----
    void SendReliableDataSet(PlayerRef to, engine::Span, ReliableDataType) const;
    void SendReliableDataSetToAll(engine::Span, ReliableDataType) const;  // to all players except this one
    static inline constinit engine::Event<const ReliableDataSet&> onDataSetReceivedAction;
    static inline int reliableDataReassemblyEvictionsThisSession = 0;

    void OnAwake() override;
    void OnApplicationPause(bool paused) override;
    void OnApplicationQuit() override;  // leaves as usual: others play on, and a world is saved
    void OnDestroy() override;

    void OnPlayerJoined(NetworkSession&, PlayerRef) override;
    void OnPlayerLeft(NetworkSession&, PlayerRef) override;
    void OnPlayerAbsent(NetworkSession&, PlayerRef, bool absent) override;
    void OnMasterChanged(NetworkSession&) override;
    void OnConnected(NetworkSession&) override;
    void OnDisconnected(NetworkSession&) override;
    void OnEnded(NetworkSession&, engine::EndReason) override;
    void OnData(NetworkSession&, PlayerRef from, engine::Span) override;
    bool OnNewcomer(NetworkSession&, engine::Span token) override;

    static void Describe(engine::Type<FusionLauncher>&);

private:
    static void SetConnectionStatus(FusionConnectionStatus);
    bool IsQuiet(engine::EndReason reason) const {
        return reason == engine::EndReason::NotFound ? quietGameNotFound_ : quietRefusal_;
    }
    void EvictStaleReassemblyBuffers();

    // Returns nothing if the player has left in the meantime, or if another start has taken over.
    Task<std::optional<engine::StartResult>> StartGameTracked(engine::StartArgs, bool reclaimMemory, engine::Cancel);
    void CaptureReconnectTarget(std::string regionKey);
    bool SpawnSessionObjects();

    Task<> CompleteShutdownCallbackAsync(engine::EndReason, bool backgroundInducedTimeout);
    Task<bool> EnterAnew(std::string sessionName, std::string regionKey, bool reclaimMemory);
    Task<> AttemptReconnect();
    Task<> CheckAfterResume();

    static inline std::optional<LobbyCreateArgs> hostedLobbyArgs_;

    engine::Ref<NetworkSession> startGameRunner_;
    std::string reconnectSessionName_, reconnectRegion_;
    engine::EndReason lastJoinFailure_ = engine::EndReason::Normal;
    bool intentionalLeave_ = false, isReconnecting_ = false, suppressShutdownMenu_ = false;
    bool quietGameNotFound_ = false, quietRefusal_ = false, isPaused_ = false;
    double lastResumeRealtime_ = -std::numeric_limits<double>::infinity();
    Reassembly reassembly_;
};

}  // namespace game
